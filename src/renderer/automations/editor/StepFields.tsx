/*
 * Draws the editing controls for one automation step, with a component for each kind of step. None
 * of these components keeps state: values are read from `step.data`, and an edit leaves through
 * `onChange` as a new step object, which has to come back in the `step` prop before the input
 * shows it. Error texts arrive ready in `problems` under short keys, so a mistake in `from_name`
 * is looked up as `from` and one in `body_template` as `body`. The auto-reply fields also show a
 * preview drawn from the same data.
 */
import './stepFields.css'
import { Input } from 'antd'

import { previewMessage, previewSubject } from '#renderer/automations/replyPreview.ts'
import type { StepProblems } from '#shared/automations/flowProblems.ts'
import type { FlowNode } from '#shared/automations/flowSpec.ts'
import { textOf, textsIn } from '#shared/values/read.ts'
import { Field, Fields } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'

import { EmailChips } from './EmailChips.tsx'
import { WebhookSecretRow } from './WebhookSecretRow.tsx'

export interface StepFieldsProps {
  step: FlowNode
  practiceName: string
  readOnly: boolean
  smsSupported: boolean
  problems: StepProblems
  /** The status that a "Set status" step was saved with, if it is no longer offered. */
  formerStatus: string | undefined
  /** Given where the signing secret may be seen. */
  secretOf: string | undefined
  /**
   * Receives the complete step, not just the changed field.
   */
  onChange: (step: FlowNode) => void
}

/**
 * A former status that isn't listed here is shown by its raw value, so 'archived' would read "used
 * to mark it archived".
 */
const FORMER_STATUSES = new Map([
  ['new', 'New'],
  ['open', 'Open'],
  ['contacted', 'Contacted'],
])

/**
 * Copies the step and its data with one field replaced, so data that no input here edits, such as
 * the `mode` of a team email, survives. The copy starts from the `step` in the given props: two
 * calls from the same render would both start from the same data, and the later one would carry
 * the old value of the other field.
 */
const setter =
  ({ step, onChange }: StepFieldsProps) =>
  (field: string, value: unknown) =>
    onChange({ ...step, data: { ...step.data, [field]: value } })

/** For an input that edits a text of the step. */
const textIn = (props: StepFieldsProps, field: string) => ({
  value: textOf(props.step.data[field]),
  disabled: props.readOnly,
  // The text is passed on untrimmed, because it comes straight back as the input's value and a
  // trim would swallow spaces while someone types.
  onChange: ({ target }: { target: { value: string } }) => setter(props)(field, target.value),
})

/**
 * The chips hand over the complete list, which replaces `to` and isn't added to it.
 */
export const TeamEmailFields = (props: StepFieldsProps) => (
  <>
    <EmailChips
      value={textsIn(props.step.data.to)}
      readOnly={props.readOnly}
      error={props.problems.to}
      onChange={(addresses) => setter(props)('to', addresses)}
    />
    <Hint>Sends their name, email and phone. Open Kivo to read the answers.</Hint>
  </>
)

/**
 * In each input `control` is spread before `textIn`, so the step's own value, disabled state and
 * change handler win wherever both set the same prop.
 */
export const ReplyFields = (props: StepFieldsProps) => (
  <>
    <Fields>
      <Field label="From name" error={props.problems.from}>
        {(control) => <Input {...control} {...textIn(props, 'from_name')} maxLength={120} />}
      </Field>
      <Field
        label="Replies go to (optional)"
        hint="Kivo doesn’t show their replies, so enter an address that you read."
        error={props.problems.reply_to}
      >
        {(control) => <Input {...control} {...textIn(props, 'reply_to')} type="email" maxLength={254} />}
      </Field>
      <Field label="Subject" hint="You can use {practice}." error={props.problems.subject}>
        {(control) => <Input {...control} {...textIn(props, 'subject')} maxLength={200} />}
      </Field>
      <Field label="Message" hint="You can use {first_name} and {practice}." error={props.problems.body}>
        {(control) => (
          <Input.TextArea
            {...control}
            {...textIn(props, 'body_template')}
            maxLength={2000}
            autoSize={{ minRows: 3, maxRows: 10 }}
          />
        )}
      </Field>
    </Fields>
    <ReplyPreview {...props} />
    <Hint>Skipped when they did not give an email.</Hint>
  </>
)

/**
 * Any status but 'spam' is shown as Done, also a missing one. Showing it writes nothing: the data
 * changes when someone picks an option.
 */
export const StatusFields = (props: StepFieldsProps) => (
  <>
    <SegmentedControl
      aria-label="Mark it"
      options={[
        { value: 'closed', label: 'Done', disabled: props.readOnly },
        { value: 'spam', label: 'Spam', disabled: props.readOnly },
      ]}
      value={props.step.data.status === 'spam' ? 'spam' : 'closed'}
      onChange={(status) => setter(props)('status', status)}
    />
    <Hint>What they send then doesn’t show on Today or among new submissions.</Hint>
    {props.formerStatus && (
      <Hint>
        {`This step used to mark it ${FORMER_STATUSES.get(props.formerStatus) ?? props.formerStatus}. That’s no longer offered, so it now marks it Done.`}
      </Hint>
    )}
  </>
)

export const TagFields = (props: StepFieldsProps) => (
  <Field label="Tag" error={props.problems.tag}>
    {(control) => <Input {...control} {...textIn(props, 'tag')} maxLength={60} placeholder="New client" />}
  </Field>
)

/**
 * `secretOf` is also the id of the automation whose secret is read. Without it the row isn't
 * mounted, so nothing here can request the secret.
 */
export const WebAddressFields = (props: StepFieldsProps) => (
  <>
    <Field label="Web address" error={props.problems.url}>
      {(control) => <Input {...control} {...textIn(props, 'url')} type="url" maxLength={2000} placeholder="https://" />}
    </Field>
    <Hint>Sends their name, email and phone, signed by Kivo. Never the answers.</Hint>
    {props.secretOf && <WebhookSecretRow flowId={props.secretOf} />}
  </>
)

export const LeadFields = () => (
  <Hint>Saves their name, email and phone as a lead on Kivo’s server. It doesn’t add them to Contacts.</Hint>
)

/**
 * Where texts aren't supported, the hint replaces the input. A message that the step already has
 * stays in its data, since nothing here changes it.
 */
export function TextFields(props: StepFieldsProps) {
  if (!props.smsSupported)
    return <Hint>Texts from automations aren’t sent yet. This step makes live runs stop, so remove it.</Hint>
  return (
    <>
      <Field label="Message" error={props.problems.body}>
        {(control) => (
          <Input.TextArea
            {...control}
            {...textIn(props, 'body_template')}
            maxLength={1000}
            autoSize={{ minRows: 3, maxRows: 8 }}
          />
        )}
      </Field>
      <Hint>Texts them from your line. Skipped when they did not give a phone number.</Hint>
    </>
  )
}

export const UnknownFields = () => <Hint>This step can’t be changed here yet.</Hint>

function ReplyPreview({ step: { data }, practiceName }: StepFieldsProps) {
  const [subject, message] = [textOf(data.subject), textOf(data.body_template)]
  // Spaces alone count as empty. One of the two texts is enough for a preview, and the other is
  // then previewed as it is.
  if (!subject.trim() && !message.trim()) return null
  return (
    <figure className="kivo-step-fields__preview">
      <figcaption>Preview</figcaption>
      <strong>{previewSubject(subject, practiceName)}</strong>
      <p>{previewMessage(message, practiceName)}</p>
    </figure>
  )
}
