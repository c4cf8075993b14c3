/*
 * Keeps a draft of the reminder texts on top of the saved ones. Only edits are held in state, and
 * words is worked out on each render by laying them over the saved texts, so clearing the edits is
 * enough to revert.
 */
import { useState } from 'react'

import { editedSince } from '#renderer/data/saving/editedSince.ts'
import { remindersProblem, type WordingField } from '#renderer/practice/reminders/reminderWording.ts'
import type { ReminderSettings } from '#shared/messages/messagingSettings.ts'

export type Words = Pick<ReminderSettings, WordingField>

const WORDING_FIELDS: readonly WordingField[] = ['sms_text', 'email_subject', 'email_body']

const wordingOf = ({ sms_text, email_subject, email_body }: ReminderSettings): Words => ({
  sms_text,
  email_subject,
  email_body,
})

export type Wording = ReturnType<typeof useWording>

/** The reminders' texts as they are being edited. They are saved with a button, unlike the other settings. */
export function useWording(saved: ReminderSettings, defaults: ReminderSettings) {
  const [edited, setEdited] = useState<Partial<Words>>({})
  const words = { ...wordingOf(saved), ...edited }
  // Times and channels are filled in with valid values, so that problem can only come from the
  // texts.
  const times = saved.hours_before.length > 0 ? saved.hours_before : [24]
  return {
    words,
    isChanged: WORDING_FIELDS.some((field) => words[field] !== saved[field]),
    problem: remindersProblem({ ...saved, ...words, hours_before: times, channels: { sms: true, email: true } }),
    edit: (changes: Partial<Words>) => setEdited((now) => ({ ...now, ...changes })),
    revert: () => setEdited({}),
    // Works on the edits as they are when the save has finished, which may include typing done
    // meanwhile.
    noteSaved: (sent: Words) => setEdited((now) => editedSince(now, sent)),
    useDefaults: () => setEdited(wordingOf(defaults)),
  }
}
