/*
 * Decides how the waitlist is sorted, counted and put into words, from the entries it is given and
 * without changing them. Only the status "waiting" counts as waiting. The counts and the filter
 * place an entry by the same function, so a calendar's number agrees with the waiting entries
 * listed for it.
 */
import { FORMS_CALENDAR } from '#renderer/data/visits/scheduleItems.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { eitherName } from '#shared/clients/phoneOwners.ts'
import type { WaitlistEntry } from '#shared/schedule/schedule.ts'
import { apptInZone, dayOf, formatDay } from '#shared/time/day.ts'

const NOT_TEXTED = new Map([
  ['no_number', 'There’s no number to text. Contact them another way.'],
  ['no_sms_line', 'This calendar’s line can’t send texts yet, so nothing was sent. Contact them yourself.'],
  ['opted_out', 'They opted out of texts from this line. Contact them another way.'],
  ['sms_not_enabled', 'Texting isn’t set up on this line yet. Contact them yourself.'],
  ['sms_failed', 'The text couldn’t be sent. Try again or contact them yourself.'],
])

const SOURCES = {
  booking_page: 'Joined on the booking page',
  ai_receptionist: 'Asked the AI receptionist',
  hold_expired: 'Their held time ran out',
}

const isWaiting = ({ status }: WaitlistEntry) => status === 'waiting'
/**
 * A missing or unreadable date becomes 0 instead of NaN, which would break the sort. Such an entry
 * comes first among its kind and counts as new only while the waitlist has never been seen.
 */
const joinedAt = ({ created_at }: WaitlistEntry) => Date.parse(created_at ?? '') || 0

/**
 * An entry without a line belongs to the calendar of the forms.
 */
export const waitlistCalendarId = ({ line_id }: WaitlistEntry): string => line_id ?? FORMS_CALENDAR

export function waitlistCounts(entries: readonly WaitlistEntry[]) {
  const byCalendar = new Map<string, number>()
  const calendarIds = entries.filter(isWaiting).map(waitlistCalendarId)
  for (const id of calendarIds) byCalendar.set(id, (byCalendar.get(id) ?? 0) + 1)
  return { total: calendarIds.length, byCalendar }
}

/** The entries of one calendar or of "all": longest waiting first, then those who were already offered a time. */
export const waitlistFor = (entries: readonly WaitlistEntry[], calendarId: string): WaitlistEntry[] =>
  entries
    .filter((entry) => calendarId === 'all' || waitlistCalendarId(entry) === calendarId)
    .sort((a, b) => Number(isWaiting(b)) - Number(isWaiting(a)) || joinedAt(a) - joinedAt(b))

/** How many wait for a calendar on the practice's day of that time. Those who would take any day count. */
export function waitingAt(
  entries: readonly WaitlistEntry[],
  calendarId: string,
  at: number,
  zone: string | null = null,
): number {
  // The asked time and `at` both pass through here, so that days of the same zone are compared:
  // 02:00 UTC is still the day before in New York.
  const dayAt = (time: number) => dayOf(time, zone ?? undefined)
  // An exact time wins over the plain date when an entry has both.
  const askedDay = ({ slot_start, date }: WaitlistEntry) => (slot_start ? dayAt(Date.parse(slot_start)) : date)
  const day = dayAt(at)
  // An entry without a day takes on the day in question and so matches it, whichever it is.
  // `calendarId` may also be "all".
  return waitlistFor(entries, calendarId).filter((entry) => isWaiting(entry) && (askedDay(entry) ?? day) === day).length
}

export const newWaitingCount = (entries: readonly WaitlistEntry[], seenAt: number | null): number =>
  entries.filter((entry) => isWaiting(entry) && (seenAt === null || joinedAt(entry) > seenAt)).length

export function waitlistWhen({ slot_start, date }: WaitlistEntry, zone: string | null): string {
  const at = Date.parse(slot_start ?? '')
  // Given a string, `replace` changes the first comma only. An entry without a time has NaN here
  // and goes on to its date.
  if (at) return apptInZone(at, zone).replace(',', ' ·')
  // `||` also catches an empty text, where `??` would let it through.
  return formatDay(date ?? '', 'weekdayMonthDay').replace(',', '') || 'Any day'
}

export function waitlistWho(entry: WaitlistEntry): {
  name: string
  known: boolean
  hint: string | null
  openForm: boolean
} {
  // The first of name, phone and email that isn't empty. So `known` means that there is something
  // to call them by, not that they gave a name.
  const name = eitherName(entry.client_name) || formatPhone(entry.client_phone) || entry.client_email
  const calledIn = entry.source === 'ai_receptionist'
  // Someone who called in has no form to open, even if the entry carries a submission id.
  const openForm = !calledIn && entry.submission_id !== null
  const unknown = (words: string, hint: string) => ({ name: words, known: false, hint, openForm })
  if (name) return { name, known: true, hint: null, openForm }
  // Has to come before the next case, which would take these entries too and say that the form
  // isn't on this computer.
  if (openForm && entry.form_here)
    return unknown(
      'No name on this form',
      'The form didn’t ask for a name, email or phone. Open it to see the answers.',
    )
  if (openForm) return unknown('Name is in the encrypted form', 'Not on this computer yet. Open it in Inbox.')
  return unknown(
    calledIn ? 'A caller' : 'Someone on the waitlist',
    'Their name and number open on a computer with this line’s key.',
  )
}

export const waitlistSourceLabel = ({ source }: WaitlistEntry): string => SOURCES[source]

/**
 * A reason that is null or not in the map gets the general words, so an unfamiliar code never
 * leaves the note blank.
 */
export const offerNotTextedText = (reason: string | null): string =>
  NOT_TEXTED.get(reason ?? '') ?? 'Marked as offered. Contact them to book the time.'
