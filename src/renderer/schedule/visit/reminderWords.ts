import { reminderReasonFallback, timingShort } from '#renderer/practice/reminders/reminderWording.ts'
import { dayOffset, formatDate, timeLabel } from '#shared/day.ts'
import { numberOrNull, recordOf, textOf, textOrNull } from '#shared/read.ts'

function when(moment: unknown, now: number): string {
  const at = Date.parse(textOf(moment))
  return at ? `${dayOffset(at, now) === 0 ? 'today' : formatDate(at, 'weekdayMonthDay')} ${timeLabel(at)}` : ''
}

function reminderLine({ status, sent_at, send_at }: Record<string, unknown>, now: number): string {
  if (status === 'sent') return `Sent ${when(sent_at, now)}`.trim()
  if (status === 'failed') return 'Didn’t send'
  if (status === 'skipped' || status === 'cancelled') return 'Not sent'
  return when(send_at, now) ? `Goes out ${when(send_at, now)}` : 'Not sent yet'
}

/** One reminder as the service lists it, in words. */
export function reminderRow(value: unknown, now: number) {
  const reminder = recordOf(value)
  const isText = reminder.channel === 'sms'
  const reason = textOrNull(reminder.reason_text) ?? reminderReasonFallback(textOrNull(reminder.reason))
  return {
    isText,
    /** Nothing is known yet that keeps it from going out. */
    isAhead: !reason && !['sent', 'failed', 'skipped', 'cancelled'].includes(textOf(reminder.status)),
    title: `${isText ? 'Text' : 'Email'}, ${timingShort(numberOrNull(reminder.offset_hours) ?? 0)} before`,
    tone: reminder.status === 'sent' ? 'tint' : reminder.status === 'failed' ? 'attention' : 'muted',
    line: reminderLine(reminder, now),
    reason: reminder.status === 'sent' ? null : reason,
  } as const
}
