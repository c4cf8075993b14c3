/*
 * Lets the practice say how its clients agree to texts and gather what proves it to the carriers:
 * the consent wording, a hosted page, a blank form and links of its own. The whole section works
 * on one TollFreeSetup, which is passed down to its parts. Its form is the draft, changed through
 * edit and checked through leave and errorOf, while record supplies the wording, the page's
 * address and the stored consent form. Little state lives here beyond the confirmation that a form
 * is blank.
 */
import { Button, Checkbox, Input } from 'antd'

import './optInSection.css'
import { useRef, useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { Section } from '#renderer/textingRegistration/RegistrationParts.tsx'
import type { OptInMethod } from '#shared/lines/textingRegistration.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Field } from '#ui/Field.tsx'
import { FileChooser } from '#ui/FileChooser.tsx'
import { Hint } from '#ui/Hint.tsx'
import { CheckIcon, LinkIcon, XIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useToast } from '#ui/useToast.ts'

import { CONSENT_FORM_TYPES, OPT_IN_METHOD_OPTIONS } from './tollFreeRules.ts'
import type { TollFreeSetup } from './useTollFree.ts'

interface SetupProps {
  setup: TollFreeSetup
}

/**
 * At three links the "Add a link" button disappears; removing one brings it back.
 */
const MOST_LINKS = 3

/** How clients agree to texts, and the public page that shows it to the carriers. */
export function OptInSection({ setup }: SetupProps) {
  const { record, form, edit, errorOf, preview } = setup
  const error = errorOf('opt_in_methods')
  // Ticks or unticks one method. Taking it out first means it can't end up in the list twice. The
  // order is that of ticking: with methods A and B chosen, unticking A and ticking it again gives
  // B, A.
  const choose = (value: OptInMethod, on: boolean) => {
    const others = form.opt_in_methods.filter((method) => method !== value)
    edit({ opt_in_methods: on ? [...others, value] : others })
  }
  // The preview needs at least one chosen method, so its button is disabled while the list is
  // empty. The address beside it comes from the record and doesn't change with the draft.
  return (
    <Section
      id="tf-optin"
      title="How clients agree to texts"
      note="Carriers approve texting only when they can see how clients agree. We host a public page for your practice that shows it."
    >
      {OPT_IN_METHOD_OPTIONS.map(({ value, title, hint }) => (
        <Checkbox
          key={value}
          checked={form.opt_in_methods.includes(value)}
          onChange={({ target }) => choose(value, target.checked)}
        >
          {title}
          <Hint>{hint}</Hint>
        </Checkbox>
      ))}
      <ErrorLine>{error}</ErrorLine>
      <ConsentWording text={record.consent_text} />
      <div className="kivo-opt-in-section__row">
        <Button disabled={form.opt_in_methods.length === 0} loading={preview.busy} onClick={preview.run}>
          Preview your opt-in page
        </Button>
        <span className="kivo-text-quiet kivo-opt-in-section__url">{record.opt_in_page_url}</span>
      </div>
      <BlankForm setup={setup} />
      <OwnLinks setup={setup} />
    </Section>
  )
}

function ConsentWording({ text }: { text: string }) {
  const toast = useToast()
  // Goes through the bridge to reach the clipboard. useAction supplies run and takes the failure
  // text, so the toast is needed for success alone.
  const copy = useAction(() => window.kivo.system.copyToClipboard(text), {
    failure: 'Couldn’t copy. Try again.',
    onDone: () => toast.success('Consent wording copied'),
  })
  // The box is a sample of what belongs on the practice's form: disabled and always unticked, with
  // a label that says so to screen readers. It isn't part of the draft.
  return (
    <div className="kivo-opt-in-section__consent">
      <div className="kivo-opt-in-section__row">
        <strong>The consent your clients see</strong>
        <LinkButton label="Copy the consent wording" onClick={copy.run}>
          Copy
        </LinkButton>
      </div>
      <div className="kivo-opt-in-section__row">
        <Checkbox disabled checked={false} aria-label="Texting consent box (unchecked on your form)" />
        <span>{text}</span>
      </div>
      <Hint>
        Put this wording, with an unchecked box, on your intake consent form (and online forms, if you use them). Texts
        go only to clients who tick it.
      </Hint>
    </div>
  )
}

function BlankForm({ setup }: SetupProps) {
  const { record, removeConsent } = setup
  // Decides which half is drawn: a stored form with its size and a Remove link, or the upload. A
  // PDF of 350,000 bytes reads "Added (342 KB, PDF)", since 350,000 / 1024 is about 341.8; any
  // other type is called an image.
  const file = record.consent_form
  return (
    <div role="group" aria-label="Your blank consent form" className="kivo-opt-in-section__form">
      <strong>Your blank consent form</strong>
      <Hint>
        Optional, recommended. A blank template only: it's public, so it must not contain any client's information. PDF,
        PNG or JPEG, up to 700 KB.
      </Hint>
      {file ? (
        <div className="kivo-opt-in-section__row">
          <CheckIcon size={16} />
          {`Added (${Math.round(file.bytes / 1024)} KB, ${file.content_type === 'application/pdf' ? 'PDF' : 'image'})`}
          <LinkButton disabled={removeConsent.busy} onClick={removeConsent.run}>
            Remove
          </LinkButton>
        </div>
      ) : (
        <UploadBlankForm setup={setup} />
      )}
    </div>
  )
}

/** Mounted for one file, since each has to be confirmed as blank. */
function UploadBlankForm({ setup: { uploading, upload } }: SetupProps) {
  // Starts unticked and is forgotten on unmount. Once record.consent_form is set, BlankForm swaps
  // this component out, so after a removal the box has to be ticked afresh for the next file.
  const [blank, setBlank] = useState(false)
  // Lets the visible button open the file chooser by clicking its input. The tick gates that
  // button, so the chooser isn't opened from here before the form is confirmed as blank.
  const chooser = useRef<HTMLInputElement>(null)
  return (
    <>
      <Checkbox checked={blank} onChange={({ target }) => setBlank(target.checked)}>
        This form is blank: it has no client names, signatures or other client information.
      </Checkbox>
      <div>
        <Button disabled={!blank} loading={uploading} onClick={() => chooser.current?.click()}>
          Upload blank form
        </Button>
      </div>
      <FileChooser ref={chooser} accept={CONSENT_FORM_TYPES.join()} onChoose={upload} />
    </>
  )
}

function OwnLinks({ setup: { form, edit, leave, errorOf } }: SetupProps) {
  const links = form.opt_in_image_urls
  // One message covers the whole list, so while it is set all the link inputs are marked, not just
  // the wrong one.
  const error = errorOf('opt_in_image_urls')
  // Replaces the whole list in the draft. The callers build it with with, toSpliced or a spread,
  // which copy, so the array in the form isn't changed in place.
  const set = (next: string[]) => edit({ opt_in_image_urls: next })
  // An error in either field opens the block, or its message would sit out of sight. Without
  // errors the prop stays undefined, and rendering again leaves the block as the person toggled
  // it. The rows are keyed by index because a key made from the link's text would change while
  // typing, remounting the input and losing the focus. Validation is asked for on blur through
  // leave, so a half-typed address isn't checked by these handlers at each keystroke.
  return (
    <details open={!!error || !!errorOf('privacy_policy_url') || undefined}>
      <summary>Your own links (optional)</summary>
      <div className="kivo-opt-in-section__form">
        <strong>Extra opt-in links</strong>
        <Hint>Your website's intake or booking page, if it shows the consent box. Must start with https://.</Hint>
        {links.map((link, index) => (
          <div key={index} className="kivo-opt-in-section__row">
            <Input
              aria-label={`Opt-in link ${index + 1}`}
              prefix={<LinkIcon size={14} />}
              placeholder="https://www.example.com/intake"
              status={error ? 'error' : ''}
              value={link}
              onChange={({ target }) => set(links.with(index, target.value))}
              onBlur={() => leave('opt_in_image_urls')}
            />
            <ActionButton
              look="icon"
              aria-label={`Remove link ${index + 1}`}
              onClick={() => set(links.toSpliced(index, 1))}
            >
              <XIcon size={16} />
            </ActionButton>
          </div>
        ))}
        <ErrorLine>{error}</ErrorLine>
        {links.length < MOST_LINKS && (
          <div>
            <LinkButton onClick={() => set([...links, ''])}>Add a link</LinkButton>
          </div>
        )}
        <Field
          label="Your privacy policy link"
          hint="Shown on your opt-in page. Without one, it links to Kivo's privacy policy as your texting provider."
          error={errorOf('privacy_policy_url')}
        >
          {(control) => (
            <Input
              {...control}
              placeholder="https://www.example.com/privacy"
              value={form.privacy_policy_url}
              onChange={({ target }) => edit({ privacy_policy_url: target.value })}
              onBlur={() => leave('privacy_policy_url')}
            />
          )}
        </Field>
      </div>
    </details>
  )
}
