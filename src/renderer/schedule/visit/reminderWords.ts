import { dayOffset, formatDate, timeLabel } from '#shared/day.ts'
import { numberOrNull, recordOf, textOf, textOrNull } from '#shared/read.ts'

const REASONS = new Map([
  ['no_client_phone', 'There’s no phone number for this client.'],
  ['no_email', 'There’s no email address for this client.'],
  ['opted_out', 'This person opted out of texts from this number.'],
  ['booked_too_late', 'Booked too close to the appointment for this reminder.'],
  ['quiet_hours', 'Would have landed in quiet hours with no time left before the appointment.'],
  ['quiet_hours_moved', 'Moved to fit quiet hours.'],
])

const reminderReasonFallback = (code: string | null) => code && (REASONS.get(code) ?? 'It couldn’t be sent.')

function timingShort(hours: number): string {
  if (hours === 168) return '1 week'
  return hours >= 48 && hours % 24 === 0 ? `${hours / 24} days` : `${hours} h`
}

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
    title: `${isText ? 'Text' : 'Email'}, ${timingShort(numberOrNull(reminder.offset_hours) ?? 0)} before`,
    tone: reminder.status === 'sent' ? 'tint' : reminder.status === 'failed' ? 'attention' : 'muted',
    line: reminderLine(reminder, now),
    reason: reminder.status === 'sent' ? null : reason,
  } as const
}
