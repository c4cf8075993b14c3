/*
 * Edits the three reminder texts and inserts placeholders at the caret. The words belong to the
 * caller, and each change passes all three back through onChange. The only state here is which
 * field had the focus last, which decides where a placeholder goes and which ones are offered.
 */
import './wordingFields.css'
import { Input } from 'antd'
import { useRef, useState } from 'react'

import type { ReminderSettings } from '#shared/messages/messagingSettings.ts'
import { Field, Fields } from '#ui/Field.tsx'

import {
  MAX_EMAIL_BODY,
  MAX_EMAIL_SUBJECT,
  MAX_SMS_TEXT,
  PLACEHOLDERS,
  wordingProblem,
  type WordingField,
} from './reminderWording.ts'

export type ReminderWording = Pick<ReminderSettings, WordingField>

interface WordingFieldsProps {
  words: ReminderWording
  channels: ReminderSettings['channels']
  disabled: boolean
  onChange: (words: ReminderWording) => void
}

/** The texts of appointment reminders, with buttons that insert a placeholder where the person types. */
export function WordingFields({ words, channels, disabled, onChange }: WordingFieldsProps) {
  // Lets insert find the input by its name attribute, which control sets to the field's key.
  const fields = useRef<HTMLDivElement>(null)
  const [lastField, setLastField] = useState<WordingField>('sms_text')
  // Turns null into false for the error prop, and lets shows test for a problem.
  const problemOf = (field: WordingField) => wordingProblem(words[field], field) ?? false
  // The field of a channel that is off still shows when its problem keeps the others from being saved.
  const shows = (field: WordingField) => channels[field === 'sms_text' ? 'sms' : 'email'] || !!problemOf(field)

  // These props are spread after the ones from Field, so they win where both set the same name.
  // The maxLength limits typing, but a placeholder inserted by a button can go past it, and then
  // wordingProblem reports the length.
  const control = (field: WordingField, maxLength: number) => ({
    name: field,
    maxLength,
    disabled,
    value: words[field],
    onFocus: () => setLastField(field),
    onChange: ({ target }: { target: { value: string } }) => onChange({ ...words, [field]: target.value }),
  })

  // Replaces the selection in the last focused field, or inserts at the caret if nothing is
  // selected. In “Hi , see you” with the caret at 3, the key date gives “Hi {date}, see you”.
  function insert(key: string) {
    const text = words[lastField]
    const input = fields.current?.querySelector<HTMLInputElement | HTMLTextAreaElement>(`[name="${lastField}"]`)
    // If the field isn't on the page, the placeholder is added at the end of its text.
    const [start, end] = [input?.selectionStart ?? text.length, input?.selectionEnd ?? text.length]
    onChange({ ...words, [lastField]: `${text.slice(0, start)}{${key}}${text.slice(end)}` })
    // The 2 stands for the two braces. In the example above, 3 + 4 + 2 puts the caret at 9, just
    // after the closing brace.
    const caret = start + key.length + 2
    // The new value has to be rendered first. Setting the caret at once would act on the old text,
    // and the update could then move it.
    requestAnimationFrame(() => {
      input?.focus()
      input?.setSelectionRange(caret, caret)
    })
  }

  return (
    <div ref={fields} className="kivo-flow-stack">
      <Fields>
        {shows('sms_text') && (
          <Field
            label="Text"
            error={problemOf('sms_text')}
            hint="Keep “Reply STOP to opt out.” so people can stop texts."
          >
            {(field) => (
              <Input.TextArea {...field} {...control('sms_text', MAX_SMS_TEXT)} autoSize={{ minRows: 2, maxRows: 6 }} />
            )}
          </Field>
        )}
        {shows('email_subject') && (
          <Field
            label="Email subject"
            error={problemOf('email_subject')}
            hint="Only {practice} can go in the subject. Names never do."
          >
            {(field) => <Input {...field} {...control('email_subject', MAX_EMAIL_SUBJECT)} />}
          </Field>
        )}
        {shows('email_body') && (
          <Field
            label="Email"
            error={problemOf('email_body')}
            hint="Kivo doesn’t show clients’ replies, so ask them to call or text you."
          >
            {(field) => (
              <Input.TextArea
                {...field}
                {...control('email_body', MAX_EMAIL_BODY)}
                autoSize={{ minRows: 3, maxRows: 10 }}
              />
            )}
          </Field>
        )}
      </Fields>
      {!disabled && (
        <div className="kivo-text-quiet kivo-wording-fields__insert" role="group" aria-label="Insert a placeholder">
          Insert
          {/* Names never go in a subject line. */}
          {PLACEHOLDERS.filter(({ key }) => lastField !== 'email_subject' || key === 'practice').map(
            ({ key, label }) => (
              <button
                key={key}
                type="button"
                // The field keeps the focus and its selection.
                onMouseDown={(event) => event.preventDefault()}
                onClick={() => insert(key)}
              >
                {label}
              </button>
            ),
          )}
        </div>
      )}
    </div>
  )
}
