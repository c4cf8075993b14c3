import type { AutomaticKind, MessageStatus, OptOutHint } from '#shared/messages/messages.ts'
import { apptInZone } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'

export const STATUS_WORD: Partial<Record<MessageStatus, string>> = {
  pending: 'Sending',
  sent: 'Sent',
  delivered: 'Delivered',
  read: 'Read',
}

export const TICKS: Partial<Record<MessageStatus, 'sent' | 'delivered'>> = {
  sent: 'sent',
  delivered: 'delivered',
  read: 'delivered',
}

export const isNotSent = (status: MessageStatus): boolean => status === 'failed' || status === 'rejected'

/** The words of a body in square brackets, which stands for a text that can't be read; null for any other body. */
export const placeholderWords = (body: string): string | null =>
  body.startsWith('[') && body.endsWith(']') ? body.slice(1, -1) : null

/** A failed text may have gone out with only its answer lost; sending it again never sends it twice. */
export const failedText = (status: MessageStatus): string => (status === 'rejected' ? 'Not sent.' : 'Not sent yet.')

/** Without a saved contact, the heading is the number already. */
export const threadSubtitle = (saved: boolean, number: string, lineName: string): string =>
  dots(saved && number, lineName)

const AUTOMATIC_WORDS = {
  missed_call_text: { label: 'Kivo answered', detail: 'Sent automatically after a missed call' },
  appointment_reminder: { label: 'Kivo sent a reminder', detail: 'Automatic reminder' },
}

/** The caption under a text that Kivo sent by itself. */
export function kivoTextLabel(automatic: AutomaticKind, status: MessageStatus) {
  const { label, detail } = AUTOMATIC_WORDS[automatic]
  const failed = isNotSent(status)
  const tick = TICKS[status]
  return { label, detail: dots(detail, failed ? 'Not delivered' : tick && STATUS_WORD[tick]), failed }
}

/** The caption under a client's reply that opted out. `actions`: it may concern an appointment, so someone should look. */
export function optOutCaption(
  hint: OptOutHint,
  now: number,
  zone: string | null = null,
): { text: string; actions: boolean } {
  const more = hint.appointment_hint ? appointmentSentence(hint, now, zone) : null
  return { text: more ? `Opted out of texts. ${more}` : 'Opted out of texts.', actions: more !== null }
}

function appointmentSentence(
  { keyword, starts_at, appointment_status }: OptOutHint,
  now: number,
  zone: string | null,
): string | null {
  const appointment = starts_at === null ? 'appointment' : `appointment on ${apptInZone(starts_at, zone)}`
  const isPast = starts_at !== null && starts_at < now
  if (appointment_status === 'cancelled') return `Their ${appointment} is already cancelled.`
  if (keyword === 'cancel')
    return isPast ? `They may have meant their ${appointment}.` : `They may want to cancel their ${appointment}.`
  return starts_at === null || isPast ? null : `Their ${appointment} is still booked.`
}
