/*
 * Holds the limits, checks and filling of the reminder texts, and the handling of reminder times.
 * The checks work on the template as typed, with its placeholders still in braces, and give either
 * a sentence to show or null. Filling is separate and doesn't check: fillReminder serves the
 * message texts and fillSubject the subject line, which takes nothing but the practice.
 */
import type { ReminderSettings } from '#shared/messages/messagingSettings.ts'
import { fillPlaceholders } from '#shared/practice/placeholders.ts'

export const MAX_REMINDER_TIMES = 3
/** Hours before the appointment. */
export const REMINDER_PRESETS: readonly number[] = [168, 48, 24, 2, 1]

export const MAX_SMS_TEXT = 480
export const MAX_EMAIL_SUBJECT = 150
export const MAX_EMAIL_BODY = 2000

export const PLACEHOLDERS = [
  { key: 'first_name', label: 'First name' },
  { key: 'practice', label: 'Practice' },
  { key: 'date', label: 'Date' },
  { key: 'time', label: 'Time' },
  { key: 'clinician', label: 'Clinician' },
] as const

const ALLOWED: readonly string[] = PLACEHOLDERS.map(({ key }) => key)
/**
 * Matches a pair of braces with no brace inside, so a lone “{” is plain text, while “{}” counts as
 * an unknown, empty key.
 */
const BRACE_GROUP = /\{([^{}]*)\}/g

export type WordingField = 'sms_text' | 'email_subject' | 'email_body'

const FIELDS: Readonly<Record<WordingField, { most: number; allowed: readonly string[] }>> = {
  sms_text: { most: MAX_SMS_TEXT, allowed: ALLOWED },
  email_subject: { most: MAX_EMAIL_SUBJECT, allowed: ['practice'] },
  email_body: { most: MAX_EMAIL_BODY, allowed: ALLOWED },
}

/** "1 week", "2 days", "24 hours", "1 hour" */
export function hoursWords(hours: number): string {
  // This comes first because 168 would otherwise read as “7 days”.
  if (hours === 168) return '1 week'
  // Days start at 48, so 24 stays “24 hours”. 336 becomes “14 days”, and 36 stays “36 hours”
  // because it isn't a whole number of days.
  if (hours >= 48 && hours % 24 === 0) return `${hours / 24} days`
  return hours === 1 ? '1 hour' : `${hours} hours`
}

export const timingLabel = (hours: number): string => `${hoursWords(hours)} before`

/** "1 week", "2 days", "24 h" */
export const timingShort = (hours: number): string => hoursWords(hours).replace(/hours?$/, 'h')

/**
 * Returns a new list in each case and keeps the longest time first: adding 2 to 24 and 1 gives 24,
 * 2, 1. A duplicate, or a time beyond the third, changes nothing.
 */
export function addTiming(times: readonly number[], hours: number): number[] {
  if (times.includes(hours) || times.length >= MAX_REMINDER_TIMES) return [...times]
  return [...times, hours].toSorted((one, other) => other - one)
}

export const removeTiming = (times: readonly number[], hours: number): number[] =>
  times.filter((time) => time !== hours)

/**
 * Checks for empty text, then length, then placeholders, and reports just the first problem. Space
 * at the ends doesn't count, but braces and keys do, so the limit applies to the template and not
 * to the filled message.
 */
export function wordingProblem(text: string, field: WordingField): string | null {
  const { most, allowed } = FIELDS[field]
  const trimmed = text.trim()
  if (trimmed === '') return 'Write something here.'
  if (trimmed.length > most) return `Keep it to ${most} characters.`
  // Keys must match exactly, including case and spaces, so “{Time}” is refused.
  const unknown = [...trimmed.matchAll(BRACE_GROUP)].map(([, key = '']) => key).find((key) => !allowed.includes(key))
  if (unknown === undefined) return null
  return field === 'email_subject'
    ? 'The subject can only use {practice}. Names never go in a subject line.'
    : `{${unknown}} isn’t a placeholder. Use the buttons below.`
}

/** All three wordings count, whichever channels are on. */
export function remindersProblem(reminders: ReminderSettings): string | null {
  const { hours_before: times, channels } = reminders
  if (times.length === 0) return 'Pick at least one time.'
  if (!channels.sms && !channels.email) return 'Pick text, email or both.'
  return (
    wordingProblem(reminders.sms_text, 'sms_text') ??
    wordingProblem(reminders.email_subject, 'email_subject') ??
    wordingProblem(reminders.email_body, 'email_body')
  )
}

/**
 * The optional values are those that fillReminder can do without: a missing name is cut out of the
 * text, and a missing clinician gets a general phrase.
 */
export interface ReminderValues {
  first_name?: string | undefined
  practice: string
  date: string
  time: string
  clinician?: string | undefined
}

export function fillReminder(template: string, values: ReminderValues): string {
  const name = values.first_name?.trim() ?? ''
  // Uses || and not ??, so that a name of nothing but spaces also gets the fallback.
  const clinician = values.clinician?.trim() || 'your provider'
  // "Hi {first_name}, this is" becomes "Hi, this is".
  const wording = name ? template : template.replace(/[ \t]?\{first_name\}/g, '')
  return fillPlaceholders(wording, { ...values, first_name: name, clinician })
}

/**
 * Any placeholder but the practice is dropped, and the gaps this leaves are closed. The
 * replacement is a function, so a “$&” in the practice's name stays as it is instead of being read
 * as a pattern.
 */
export const fillSubject = (template: string, practice: string): string =>
  template
    .replace(BRACE_GROUP, (_, key: string) => (key === 'practice' ? practice : ''))
    .replace(/\s+/g, ' ')
    .trim()

/**
 * A code that isn't listed here gets a general sentence from the function below, so the service
 * can add codes before they have words.
 */
const REASONS = new Map([
  ['no_client_phone', 'There’s no phone number for this client.'],
  ['no_email', 'There’s no email address for this client.'],
  ['opted_out', 'This person opted out of texts from this number.'],
  ['booked_too_late', 'Booked too close to the appointment for this reminder.'],
  ['quiet_hours', 'Would have landed in quiet hours with no time left before the appointment.'],
  ['quiet_hours_moved', 'Moved to fit quiet hours.'],
])

/** Why a reminder didn't go out, where the service sends a code without a sentence. */
export const reminderReasonFallback = (code: string | null): string | null =>
  code ? (REASONS.get(code) ?? 'It couldn’t be sent.') : null
