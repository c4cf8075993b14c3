/*
 * Puts moments and days around a contact into words. Days are counted from the `now` that the
 * caller passes in, so near ones can be named and the others get a formatted date. Where a visit
 * is meant, the practice's zone decides the clock.
 */
import { SOURCE_HOW, sourceKindOf } from '#renderer/contacts/contactsCopy.ts'
import type { PersonRecord } from '#shared/clients/contacts.ts'
import { dayOffset, formatDate, sameYear, shortDate, timeInZone, timeLabel } from '#shared/time/day.ts'
import { capitalize, dots } from '#shared/values/words.ts'

/** "Tue, Mar 3, 9:05 am"; for a visit on the practice's clock, as its client was told. */
export const visitWhen = (at: number, zone: string | null = null): string =>
  `${formatDate(at, 'weekdayMonthDay', zone ?? undefined)}, ${timeInZone(at, zone)}`

export const storyWhen = (at: number, now: number): string =>
  dayOffset(at, now) === 0 ? `today ${timeLabel(at)}` : visitWhen(at)

/**
 * Keyed by the day offset from now. Another offset, such as 2, finds nothing, and `??` then falls
 * through to a formatted date.
 */
const NEAR_DAYS: Record<number, string> = { [-1]: 'Yesterday', 0: 'Today', 1: 'Tomorrow' }

export const storyDayLabel = (at: number, now: number): string =>
  NEAR_DAYS[dayOffset(at, now)] ?? formatDate(at, sameYear(at, now) ? 'weekdayMonthDay' : 'weekdayDate')

export const nextVisitLabel = (start: number, now: number, zone: string | null): string =>
  dots(
    'Next visit',
    NEAR_DAYS[dayOffset(start, now, zone)]?.toLowerCase() ?? formatDate(start, 'weekdayMonthDay', zone ?? undefined),
  )

/** Where the contact came from, and when. */
export function eyebrowText(contact: PersonRecord, now: number): string {
  const at = Date.parse(contact.created_at)
  const date = dayOffset(at, now) === 0 ? 'today' : shortDate(at, now)
  const kind = sourceKindOf(contact)
  if (kind === 'fax') {
    // Both forms bring their own leading space, because the sentence below adds none before it.
    const when = date && (date === 'today' ? ' today' : ` on ${date}`)
    return `New client · from a${contact.referred_by_fax_contact_id ? ' referral' : ''} fax${when}`
  }
  // A contact added by hand, or from a source without wording, falls through to the plain "Added"
  // line.
  const how = kind !== 'manual' && SOURCE_HOW.get(kind)
  if (how) return dots(capitalize(how), date)
  return date ? `Added ${date}` : 'Contact'
}
