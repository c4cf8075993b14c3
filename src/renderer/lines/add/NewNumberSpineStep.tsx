/*
 * Draws the body of the current step of adding a line, chosen by form.step. Each step arranges
 * shared inputs that read and write the same form, so entries survive moving back and forth. The
 * last step lists the draft's display texts, and its Change buttons set form.step to return to an
 * earlier one. Placing the order is left to the form's add, which isn't called here.
 */
import { usePracticeCallerId } from '#renderer/frame/practice/usePractice.ts'
import { ownerWords } from '#renderer/lines/lineWords.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'

import { HOW_CHOICES, type StepKey } from './addLineSteps.ts'
import { E911Row, NameField, NumberFields, OwnerChoice, RingsWhen, WhoAnswers } from './NewLineFields.tsx'
import { tollFreeNote } from './tollFree.ts'
import type { NewLine } from './useNewLine.ts'

/**
 * The cases cover every StepKey, so there is no default. A key added to NEW_LINE_STEPS needs a
 * case here too, or its step has no body.
 */
export function NewNumberSpineStep({ form }: { form: NewLine }) {
  switch (form.step) {
    case 'for':
      return (
        <>
          <NameField form={form} autoFocus />
          <OwnerChoice form={form} />
          <Labelled label="Your number">
            <RadioCardGroup
              aria-label="Your number"
              options={HOW_CHOICES}
              value={form.how}
              onChange={(how) => form.change({ how })}
            />
          </Labelled>
        </>
      )
    case 'number':
      // A refusal that concerns the number sends the form back to this step, so its error has to
      // show here. Other errors wait for the review.
      return (
        <>
          <ErrorLine>{form.draft.problem === 'number' && form.error}</ErrorLine>
          <NumberFields form={form} />
        </>
      )
    case 'e911':
      return <E911Row form={form} />
    case 'who':
      return (
        <>
          <WhoAnswers form={form} />
          <RingsWhen form={form} />
        </>
      )
    case 'review':
      return <Review form={form} />
  }
}

/**
 * Reads the draft rather than the raw entries, so names and numbers are already formatted.
 */
function Review({ form }: { form: NewLine }) {
  const { draft, via } = form
  const { name: callerId } = usePracticeCallerId()
  const forward = draft.how === 'forward'
  // The two empty values differ: undefined means that the addresses aren't known, null that they
  // were read and none is set. A plain ?? on its own would merge them.
  const address = draft.e911 === undefined ? 'Practice default' : (draft.e911 ?? 'Not set yet')
  // Uses || so that an empty name shows a dash, as null does. The button is disabled while the
  // form is locked, because changing the number after an order of unknown outcome could buy two.
  const row = (step: StepKey, label: string, value: string | null) => (
    <SettingsRow
      label={label}
      value={value || '—'}
      control={
        <LinkButton label={`Change: ${label}`} disabled={form.locked} onClick={() => form.change({ step })}>
          Change
        </LinkButton>
      }
    />
  )
  return (
    <>
      <SettingsSection>
        {row('for', 'Name', draft.name)}
        {row('for', 'Whose line', ownerWords(draft.owner))}
        {forward && row('number', 'Your number', draft.forwardedFrom)}
        {row('number', forward ? 'New Kivo number' : 'Number', draft.number)}
        {row('e911', '911 address', via ? tollFreeNote(via) : address)}
        {row('who', 'Who answers', draft.who)}
        {form.hours !== null &&
          row('who', 'When it rings', form.rings === 'open' ? 'In your open hours' : 'Day and night')}
        {draft.tollFree ? (
          <SettingsRow label="Caller ID" value="Not shown on toll-free numbers" />
        ) : (
          callerId && (
            <SettingsRow
              label="Caller ID"
              description="Practice name · set it for this line later in Details"
              value={callerId}
            />
          )
        )}
      </SettingsSection>
      <Hint>{form.carrierNote}</Hint>
      <ErrorLine>{form.error}</ErrorLine>
    </>
  )
}
