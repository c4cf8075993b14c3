import { Button, Input } from 'antd'
import { useRef } from 'react'

import { CardBody } from '#renderer/account/settings/SectionLayout.tsx'
import {
  MAX_EMAIL_BODY,
  MAX_EMAIL_SUBJECT,
  MAX_SMS_TEXT,
  PLACEHOLDERS,
  wordingProblem,
  type WordingField,
} from '#renderer/practice/reminders/reminderWording.ts'
import type { ReminderSettings } from '#shared/messagingSettings.ts'
import { Field } from '#ui/Field.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import { type Wording } from './useWording.ts'

interface WordingCardProps {
  wording: Wording
  channels: ReminderSettings['channels']
  canEdit: boolean
  saving: boolean
  onSave: () => void
}

export function WordingCard({ wording, channels, canEdit, saving, onSave }: WordingCardProps) {
  const { words, isChanged, problem, edit } = wording
  const card = useRef<HTMLDivElement>(null)
  const lastField = useRef<WordingField>('sms_text')
  const problemOf = (field: WordingField) => wordingProblem(words[field], field)
  // The field of a channel that is off still shows when its problem keeps the others from being saved.
  const shows = (field: WordingField) => channels[field === 'sms_text' ? 'sms' : 'email'] || problemOf(field) !== null

  const props = (field: WordingField) => ({
    name: field,
    disabled: !canEdit,
    value: words[field],
    onFocus: () => void (lastField.current = field),
    onChange: ({ target }: { target: { value: string } }) => edit({ [field]: target.value }),
  })

  function insert(key: string) {
    // Names never go in a subject line.
    const field = lastField.current === 'email_subject' && key !== 'practice' ? 'email_body' : lastField.current
    const text = words[field]
    const input = card.current?.querySelector<HTMLInputElement | HTMLTextAreaElement>(`[name="${field}"]`)
    const [start, end] = [input?.selectionStart ?? text.length, input?.selectionEnd ?? text.length]
    edit({ [field]: `${text.slice(0, start)}{${key}}${text.slice(end)}` })
    const caret = start + key.length + 2
    requestAnimationFrame(() => {
      input?.focus()
      input?.setSelectionRange(caret, caret)
    })
  }

  return (
    <SettingsSection
      title="Wording"
      description="Only the date, time, first name and clinician can go in. Never the reason for the visit."
    >
      <CardBody>
        <div ref={card} className="kivo-messaging__wording">
          {shows('sms_text') && (
            <Field
              label="Text"
              error={problemOf('sms_text') ?? false}
              hint="Keep “Reply STOP to opt out.” so people can stop texts."
            >
              {(control) => (
                <Input.TextArea
                  {...control}
                  {...props('sms_text')}
                  autoSize={{ minRows: 2, maxRows: 6 }}
                  maxLength={MAX_SMS_TEXT}
                />
              )}
            </Field>
          )}
          {shows('email_subject') && (
            <Field
              label="Email subject"
              error={problemOf('email_subject') ?? false}
              hint="Only {practice} can go in the subject. Names never do."
            >
              {(control) => <Input {...control} {...props('email_subject')} maxLength={MAX_EMAIL_SUBJECT} />}
            </Field>
          )}
          {shows('email_body') && (
            <Field label="Email" error={problemOf('email_body') ?? false}>
              {(control) => (
                <Input.TextArea
                  {...control}
                  {...props('email_body')}
                  autoSize={{ minRows: 3, maxRows: 10 }}
                  maxLength={MAX_EMAIL_BODY}
                />
              )}
            </Field>
          )}
        </div>
        {canEdit && (
          <>
            <div className="kivo-messaging__chips" role="group" aria-label="Insert a placeholder">
              Insert
              {PLACEHOLDERS.map(({ key, label }) => (
                <button
                  key={key}
                  type="button"
                  className="kivo-messaging__placeholder"
                  // The field keeps the focus and its selection.
                  onMouseDown={(event) => event.preventDefault()}
                  onClick={() => insert(key)}
                >
                  {label}
                </button>
              ))}
            </div>
            <div className="kivo-messaging__chips">
              <Button type="primary" disabled={!isChanged || problem !== null || saving} onClick={onSave}>
                {saving && isChanged ? 'Saving…' : 'Save wording'}
              </Button>
              {isChanged && (
                <LinkButton disabled={saving} onClick={wording.revert}>
                  Undo changes
                </LinkButton>
              )}
              <LinkButton onClick={wording.useDefaults}>Use the default wording</LinkButton>
            </div>
          </>
        )}
      </CardBody>
    </SettingsSection>
  )
}
