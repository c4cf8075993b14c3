import './stepFields.css'
import { Input } from 'antd'

import { previewMessage, previewSubject } from '#renderer/automations/replyPreview.ts'
import { formerStatusWord } from '#renderer/automations/stepTypes.ts'
import type { StepProblems } from '#shared/automations/flowProblems.ts'
import type { FlowNode } from '#shared/automations/flowSpec.ts'
import { textOf, textsIn } from '#shared/read.ts'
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
  onChange: (step: FlowNode) => void
}

/** The body of a step's card. */
export function StepFields(props: StepFieldsProps) {
  const { step, readOnly, problems, onChange } = props
  const { data } = step
  const set = (field: string, value: unknown) => onChange({ ...step, data: { ...data, [field]: value } })
  const text = (field: string) => ({
    value: textOf(data[field]),
    disabled: readOnly,
    onChange: ({ target }: { target: { value: string } }) => set(field, target.value),
  })

  switch (step.type) {
    case 'action.email_notify':
      return (
        <>
          <EmailChips
            value={textsIn(data.to)}
            readOnly={readOnly}
            error={problems.to}
            onChange={(addresses) => set('to', addresses)}
          />
          <Hint>Sends their name, email and phone. Open Kivo to read the answers.</Hint>
        </>
      )
    case 'action.email_autoreply':
      return (
        <>
          <Fields>
            <Field label="From name" error={problems.from}>
              {(control) => <Input {...control} {...text('from_name')} maxLength={120} />}
            </Field>
            <Field label="Replies go to (optional)" error={problems.reply_to}>
              {(control) => <Input {...control} {...text('reply_to')} type="email" maxLength={254} />}
            </Field>
            <Field label="Subject" hint="You can use {practice}." error={problems.subject}>
              {(control) => <Input {...control} {...text('subject')} maxLength={200} />}
            </Field>
            <Field label="Message" hint="You can use {first_name} and {practice}." error={problems.body}>
              {(control) => (
                <Input.TextArea
                  {...control}
                  {...text('body_template')}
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
    case 'action.update_status':
      return (
        <>
          <SegmentedControl
            aria-label="Mark it"
            options={[
              { value: 'closed', label: 'Done', disabled: readOnly },
              { value: 'spam', label: 'Spam', disabled: readOnly },
            ]}
            value={data.status === 'spam' ? 'spam' : 'closed'}
            onChange={(status) => set('status', status)}
          />
          {props.formerStatus && (
            <Hint>
              {`This step used to mark it ${formerStatusWord(props.formerStatus)}. That’s no longer offered, so it now marks it Done.`}
            </Hint>
          )}
        </>
      )
    case 'action.tag':
      return (
        <Field label="Tag" error={problems.tag}>
          {(control) => <Input {...control} {...text('tag')} maxLength={60} placeholder="New client" />}
        </Field>
      )
    case 'action.webhook_notify':
      return (
        <>
          <Field label="Web address" error={problems.url}>
            {(control) => <Input {...control} {...text('url')} type="url" maxLength={2000} placeholder="https://" />}
          </Field>
          <Hint>Sends their name, email and phone, signed by Kivo. Never the answers.</Hint>
          {props.secretOf && <WebhookSecretRow flowId={props.secretOf} />}
        </>
      )
    case 'action.create_prospect':
      return <Hint>Saves their name, email and phone as a lead on Kivo’s server. It doesn’t add them to Contacts.</Hint>
    case 'action.sms':
      if (!props.smsSupported)
        return <Hint>Texts from automations aren’t sent yet. This step makes live runs stop, so remove it.</Hint>
      return (
        <>
          <Field label="Message" error={problems.body}>
            {(control) => (
              <Input.TextArea
                {...control}
                {...text('body_template')}
                maxLength={1000}
                autoSize={{ minRows: 3, maxRows: 8 }}
              />
            )}
          </Field>
          <Hint>Texts them from your line. Skipped when they did not give a phone number.</Hint>
        </>
      )
    default:
      return <Hint>This step can’t be changed here yet.</Hint>
  }
}

function ReplyPreview({ step: { data }, practiceName }: StepFieldsProps) {
  const [subject, message] = [textOf(data.subject), textOf(data.body_template)]
  if (!subject.trim() && !message.trim()) return null
  return (
    <figure className="kivo-step-fields__preview">
      <figcaption>Preview</figcaption>
      <strong>{previewSubject(subject, practiceName)}</strong>
      <p>{previewMessage(message, practiceName)}</p>
    </figure>
  )
}

const CARD_FIELDS: Readonly<Record<string, readonly string[]>> = {
  'action.email_notify': ['to'],
  'action.email_autoreply': ['from', 'reply_to', 'subject', 'body'],
  'action.tag': ['tag'],
  'action.webhook_notify': ['url'],
}

/** Problems of what the card has no field for. */
export function hiddenProblems({ type }: FlowNode, problems: StepProblems, smsSupported: boolean): string[] {
  const shown = type === 'action.sms' && smsSupported ? ['body'] : (CARD_FIELDS[type] ?? [])
  return Object.entries(problems).flatMap(([field, problem]) => (shown.includes(field) ? [] : (problem ?? [])))
}
