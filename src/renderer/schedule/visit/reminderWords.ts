/*
 * Turns one reminder record of unknown shape into the words, tone and flags of a row. reminderRow
 * reads the fields, asks sendingOf whether something is missing for it to go out, and lets that
 * message take the place of the status line.
 */
import { reminderReasonFallback, timingShort } from '#renderer/practice/reminders/reminderWording.ts'
import { sendingOf, type SendingFacts } from '#renderer/practice/reminders/sending.ts'
import { dayOffset, formatDate, timeLabel } from '#shared/time/day.ts'
import { numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

function when(moment: unknown, now: number): string {
  // An unreadable time parses to NaN, which is falsy, and gives empty text. That is why "Sent " is
  // trimmed below and a missing send_at reads "Not sent yet".
  const at = Date.parse(textOf(moment))
  return at ? `${dayOffset(at, now) === 0 ? 'today' : formatDate(at, 'weekdayMonthDay')} ${timeLabel(at)}` : ''
}

const SETTLED = ['sent', 'failed', 'skipped', 'cancelled']

function reminderLine({ status, sent_at, send_at }: Record<string, unknown>, now: number): string {
  if (status === 'sent') return `Sent ${when(sent_at, now)}`.trim()
  if (status === 'failed') return 'Didn’t send'
  if (status === 'skipped' || status === 'cancelled') return 'Not sent'
  return when(send_at, now) ? `Goes out ${when(send_at, now)}` : 'Not sent yet'
}

/** One reminder as the service lists it, in words. */
export function reminderRow(value: unknown, now: number, facts: SendingFacts = {}) {
  const reminder = recordOf(value)
  const isText = reminder.channel === 'sms'
  const message = { key: 'appointment_emails', on: true, channels: { email: !isText, sms: isText } } as const
  const isSettled = SETTLED.includes(textOf(reminder.status))
  // What the practice lacks today says nothing about a reminder already settled, so the facts are
  // left out for those.
  const missing = isSettled ? null : sendingOf(message, facts).missing
  const reason = textOrNull(reminder.reason_text) ?? reminderReasonFallback(textOrNull(reminder.reason))
  // For example, a pending reminder with something missing gets the tone 'attention', the missing
  // text as its line and isAhead false.
  return {
    isText,
    /** Nothing is known yet that keeps it from going out. */
    isAhead: !isSettled && !missing && !reason,
    title: `${isText ? 'Text' : 'Email'}, ${timingShort(numberOrNull(reminder.offset_hours) ?? 0)} before`,
    tone: reminder.status === 'sent' ? 'tint' : missing || reminder.status === 'failed' ? 'attention' : 'muted',
    line: missing?.text ?? reminderLine(reminder, now),
    reason: reminder.status === 'sent' ? null : reason,
  } as const
}
