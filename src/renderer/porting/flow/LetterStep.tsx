/*
 * Shows the letter of authorization and takes the signature for it. It has three states: loading
 * or failed while there is no preview, signed, and open for signing. The letter's text stays
 * visible in both of the latter. What is typed, drawn or confirmed goes to the flow as a partial
 * letter.
 */
import { Checkbox, Input } from 'antd'

import { formatDate } from '#shared/time/day.ts'
import { Banner } from '#ui/Banner.tsx'
import { Field } from '#ui/Field.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'

import { letterDone, type Letter } from './portFlow.ts'
import { SignaturePad } from './SignaturePad.tsx'
import type { KeepNumberState } from './useKeepNumber.ts'

export function LetterStep({ keep: { flow, send } }: { keep: KeepNumberState }) {
  const { port, letter, errors, error, look } = flow
  const { preview, typedName, style, consent, again } = letter
  // The type leaves out `asked` and `preview`, so this step can't overwrite the loaded text or its
  // marker.
  const change = (fields: Partial<Omit<Letter, 'asked' | 'preview'>>) => send({ type: 'letter', letter: fields })
  // A missing preview means loading until the flow carries an error. After that, going to "loa"
  // again is the way to ask for the letter once more.
  if (!preview) {
    if (!error) return <SkeletonList label="Loading the letter" />
    return <LinkButton onClick={() => send({ type: 'goTo', step: 'loa' })}>Load the letter again</LinkButton>
  }

  const text = (
    <div className="kivo-keep-number__letter" role="document" aria-label="Letter of authorization" tabIndex={0}>
      {preview.paragraphs.map((paragraph, index) => (
        <p key={index}>{paragraph}</p>
      ))}
    </div>
  )
  // `again` reopens the form for a letter that is already signed. The button that sets it is
  // offered in the "lineOnly" look alone.
  if (letterDone(flow) && !again) {
    // The date is left out of the title when formatDate returns an empty text. Without a typed
    // name on the signed letter, the title names the person who must sign.
    const signedOn = formatDate(Date.parse(port?.loa?.signed_at ?? ''), 'monthDay')
    return (
      <>
        <Banner
          tone="info"
          title={`Signed by ${port?.loa?.typed_name ?? preview.must_sign_as}${signedOn && ` on ${signedOn}`}`}
          {...(look === 'lineOnly' && { action: 'Sign again', onAction: () => change({ again: true }) })}
        />
        {text}
      </>
    )
  }
  // Changing the style clears the strokes, because the pad is unmounted and comes back blank; old
  // strokes would otherwise count for a drawing nobody sees. The pad's key is letter.asked, so a
  // new value there also starts a blank pad.
  return (
    <>
      {text}
      <Field
        label="Type the authorized person’s name"
        hint={`${preview.must_sign_as} signs this letter.`}
        error={errors.typed}
        announce
      >
        {(control) => (
          <Input {...control} value={typedName} onChange={({ target }) => change({ typedName: target.value })} />
        )}
      </Field>
      <Field label="Signature" error={errors.signature} announce>
        {() => (
          <>
            <SegmentedControl
              aria-label="Signature"
              options={[
                { value: 'drawn', label: 'Draw it' },
                { value: 'typed', label: 'Use my typed name' },
              ]}
              value={style}
              onChange={(next) => change({ style: next, strokes: [] })}
            />
            {style === 'drawn' ? (
              <SignaturePad key={letter.asked} onChange={(strokes) => change({ strokes })} />
            ) : (
              <div className="kivo-keep-number__typed">{typedName}</div>
            )}
          </>
        )}
      </Field>
      <Field label="Confirmation" error={errors.consent} announce>
        {({ id }) => (
          <Checkbox id={id} checked={consent} onChange={({ target }) => change({ consent: target.checked })}>
            I’m {preview.must_sign_as}. I may move this number, and this is my signature.
          </Checkbox>
        )}
      </Field>
    </>
  )
}
