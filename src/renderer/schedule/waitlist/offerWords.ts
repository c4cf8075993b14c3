/*
 * Turns offers and their results into the targets and wording that the waitlist's offer screens
 * show. One part groups waiting people by what can be offered together; the rest maps each
 * channel's status to a short text with a tone, and sums up a whole result in one sentence. The
 * functions keep no state, and the current time and zone are passed in where wording depends on
 * them.
 */
import { FORMS_CALENDAR } from '#renderer/data/visits/scheduleItems.ts'
import type { ChannelResult, OfferedPerson, OfferOpeningResult, WaitlistEntry } from '#shared/schedule/schedule.ts'
import { dayOffset, formatDate, timeInZone } from '#shared/time/day.ts'
import { peopleCount, plural } from '#shared/values/words.ts'

import { waitlistWho } from './waitlistRules.ts'

export interface OfferTarget {
  label: string
  ids: { line_id: string } | { form_id: string }
  entries: WaitlistEntry[]
}

/** A line's calendar is one target; the booking pages are one for each page on which someone waits. */
export function calendarTargets(calendarId: string, entries: readonly WaitlistEntry[]): OfferTarget[] {
  // A line gives exactly one target even if nobody waits on it, whereas the booking pages give an
  // empty array in that case.
  if (calendarId !== FORMS_CALENDAR)
    return [
      { label: '', ids: { line_id: calendarId }, entries: entries.filter(({ line_id }) => line_id === calendarId) },
    ]
  const targets = new Map<string, OfferTarget>()
  // Entries with a line_id belong to that line's calendar, so only those without one are grouped
  // by form. People on forms F, G, F give two targets, F with two people and G with one, in order
  // of first appearance.
  for (const entry of entries.filter(({ line_id }) => !line_id)) {
    const { form_id, form_name } = entry
    // The first entry seen for a form also settles the label of its target.
    if (!targets.has(form_id))
      targets.set(form_id, { label: form_name ?? 'Booking page', ids: { form_id }, entries: [] })
    targets.get(form_id)?.entries.push(entry)
  }
  return [...targets.values()]
}

export function sendTime(at: number, now: number, zone: string | null): string {
  // The first ordinary space becomes a narrow no-break space, which keeps a time and its AM or PM
  // on one line.
  const time = timeInZone(at, zone).replace(' ', '\u202f')
  const days = dayOffset(at, now, zone)
  // Today needs only the time and the next day says "tomorrow". Any other offset, including a past
  // day, gets the date.
  return days === 0 ? time : `${time} ${days === 1 ? 'tomorrow' : formatDate(at, 'weekdayMonthDay', zone ?? undefined)}`
}

export interface ChannelWords {
  text: string
  tone: 'ok' | 'wait' | 'action' | 'problem' | 'none'
}

export function channelWords(
  { status, reason, message, send_at }: ChannelResult,
  channel: 'sms' | 'email',
  now: number,
  zone: string | null,
): ChannelWords {
  const word = channel === 'sms' ? 'Text' : 'Email'
  // Without a readable send_at this is NaN, which is falsy, so a queued message reads "Text
  // queued" instead of naming a time.
  const at = Date.parse(send_at ?? '')
  switch (status) {
    case 'sent':
      return { text: `${word} sent`, tone: 'ok' }
    case 'ready':
      return { text: `${word} goes now`, tone: 'ok' }
    case 'queued':
      return { text: at ? `${word} goes at ${sendTime(at, now, zone)}` : `${word} queued`, tone: 'wait' }
    case 'unconfirmed':
      return { text: `Kivo can’t tell whether the ${word.toLowerCase()} went out`, tone: 'wait' }
    case 'needs_device_offer':
      return { text: 'Text from this computer', tone: 'action' }
    case 'failed':
      return { text: `${word} not sent. ${message ?? 'Try again or contact them yourself.'}`, tone: 'problem' }
    case 'skipped':
      // A missing email address is an ordinary state and gets the neutral tone; any other skip is
      // a problem. Without a message, trim removes the space left at the end, giving "No text."
      return channel === 'email' && reason === 'no_email'
        ? { text: 'No email address', tone: 'none' }
        : { text: `No ${word.toLowerCase()}. ${message ?? ''}`.trim(), tone: 'problem' }
    default:
      return { text: '', tone: 'none' }
  }
}

/**
 * A status of 'unconfirmed' counts as reached because the message may have gone out. 'ready' and
 * 'needs_device_offer' don't, as nothing has been sent yet.
 */
const REACHED = ['sent', 'queued', 'unconfirmed']

/** Nothing went out to them. */
export const isUntold = (...channels: ChannelResult[]): boolean =>
  channels.every(({ status }) => !REACHED.includes(status))

export function resultSummary({ offered, results }: Pick<OfferOpeningResult, 'offered' | 'results'>): string {
  // A count of zero returns an empty array, which flat() below drops, so the sentence has no "0
  // texts sent".
  const part = (counts: (person: OfferedPerson) => boolean, one: string, many = one) => {
    const count = results.filter(counts).length
    return count > 0 ? plural(count, one, many) : []
  }
  // The parts count separately and can overlap: someone whose text was sent and whose email failed
  // appears under both. Someone with both channels failed counts once as not sent.
  const parts = [
    part(({ sms }) => sms.status === 'sent', 'text sent', 'texts sent'),
    part(({ sms }) => sms.status === 'queued', 'text waits', 'texts wait'),
    part(({ email }) => email.status === 'sent', 'email sent', 'emails sent'),
    part(({ sms }) => sms.status === 'needs_device_offer', 'to text from this computer'),
    part(({ sms, email }) => sms.status === 'failed' || email.status === 'failed', 'not sent'),
  ].flat()
  // If the only person still has to be texted from this computer and their email was skipped,
  // nobody counts as told, and the sentence starts with "Nobody has been told yet". With no
  // results at all there is nothing to judge by, so the offered count is used.
  const isAnyTold = results.some(({ sms, email }) => !isUntold(sms, email))
  const start =
    isAnyTold || results.length === 0 ? `${peopleCount(offered)} offered the time` : 'Nobody has been told yet'
  return `${start}${parts.length > 0 ? `: ${parts.join(', ')}` : ''}.`
}

export function personName(entry: WaitlistEntry | undefined): string {
  if (!entry) return 'Someone on the waitlist'
  const { name, known } = waitlistWho(entry)
  // An unknown name is still shown for people who came through the AI receptionist, since the
  // wording about an encrypted form applies to the other sources.
  return known || entry.source === 'ai_receptionist' ? name : 'Name is in the encrypted form'
}
