/*
 * Shows the three texts of the appointment reminder and lets a person edit them. The fields show
 * the saved settings with the edits from a module-level store laid over them. Each change in a
 * field is compared with the saved texts by editedSince and goes back into that store, so what is
 * shown follows from the two. Saving sends the edits alone through onChange, and the store is
 * emptied once that succeeds.
 */
import { useState } from 'react'

import { createStore, useStore } from '#renderer/data/kept/createStore.ts'
import { editedSince } from '#renderer/data/saving/editedSince.ts'
import { wordingProblem, type WordingField } from '#renderer/practice/reminders/reminderWording.ts'
import { WordingFields, type ReminderWording } from '#renderer/practice/reminders/WordingFields.tsx'
import { ActionButton } from '#ui/ActionButton.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import { channelsOf, type BuiltinPartProps } from './builtinParts.ts'

const FIELDS: readonly WordingField[] = ['sms_text', 'email_subject', 'email_body']

/**
 * Only what was edited, so that saving puts back none of a colleague's words. They survive a lock and a look at another
 * page.
 */
const unsaved = createStore<Partial<ReminderWording>>({})

export function ReminderWordingCard({ builtin, disabled, onChange }: BuiltinPartProps) {
  const { sms_text = '', email_subject = '', email_body = '' } = builtin.settings
  const saved: ReminderWording = { sms_text, email_subject, email_body }
  const edited = useStore(unsaved)
  // Keys count, not values, so a text cleared to '' is still an edit.
  const isChanged = Object.keys(edited).length > 0
  // Read at mount only: edits left from an earlier visit open the card at once, and saving or
  // undoing them later doesn't fold it up again.
  const [open, setOpen] = useState(isChanged)
  const words = { ...saved, ...edited }
  // Checks the merged texts, so a problem in a saved text that nobody edited also blocks saving.
  const isSound = FIELDS.every((field) => wordingProblem(words[field], field) === null)

  async function save() {
    // If onChange resolves to false, the edits stay in the store and in the fields for another
    // try.
    if (await onChange({ key: 'appointment_emails', ...edited })) unsaved.set({})
  }

  if (!open)
    return (
      <p>
        Reminder wording: only the date, time, first name and clinician go in.{' '}
        <LinkButton onClick={() => setOpen(true)}>{disabled ? 'Show wording' : 'Edit wording'}</LinkButton>
      </p>
    )
  return (
    <div role="group" aria-label="Reminder wording" className="kivo-builtin-editor__wording">
      <h3>Reminder wording</h3>
      <WordingFields
        words={words}
        channels={channelsOf(builtin)}
        disabled={disabled}
        onChange={(next) => unsaved.set(editedSince(next, saved))}
      />
      <p className="kivo-text-quiet">
        {'Placeholders: {first_name}, {practice}, {date}, {time}, {clinician}. Never the reason for the visit.'}
      </p>
      {!disabled && (
        <div className="kivo-builtin-editor__chips">
          <ActionButton disabled={!isChanged || !isSound} onClick={() => void save()}>
            Save wording
          </ActionButton>
          {isChanged && <LinkButton onClick={() => unsaved.set({})}>Undo changes</LinkButton>}
        </div>
      )}
    </div>
  )
}
