/*
 * Holds what is set in the audience controls and turns it into the audience of a bulk text.
 * initialChoice fills an AudienceChoice from a prefill, and audienceOf reads back the fields of
 * the chosen row, giving null until they name somebody. Filters are strings made of a prefix and
 * an id, written in initialChoice and taken apart by idIn, so both sides must use the same
 * prefixes. No function keeps state, and the current day is handed in as today.
 */
import type { GroupTextPrefill } from '#renderer/messages/group/openGroupText.ts'
import type { TextContact } from '#renderer/messages/texting/useTextContacts.ts'
import { normalizePhone } from '#shared/clients/contacts.ts'
import { E164_RE } from '#shared/clients/phone.ts'
import {
  BULK_MAX_NUMBERS,
  isAbsence,
  type AudienceKind,
  type BulkTextAudience,
  type GroupMoment,
} from '#shared/messages/bulkTexts.ts'
import { momentInfo } from '#shared/messages/moments.ts'
import { addDay, formatDay } from '#shared/time/day.ts'

/**
 * The cards appear in this order. The 12 months in the hint for active clients repeat the number
 * in audienceOf, so the two must change together.
 */
export const TO_GROUPS: { id: AudienceKind; label: string; hint: string }[] = [
  { id: 'appointments', label: 'People with appointments', hint: 'Pick the days, and a clinician if you like' },
  { id: 'waitlist', label: 'Your waitlist', hint: 'Everyone waiting, or one calendar' },
  { id: 'clinician_day', label: 'A clinician’s clients', hint: 'Their appointments on a day or a few days' },
  { id: 'group_visit', label: 'A group visit', hint: 'Everyone booked in it' },
  { id: 'appointment_ids', label: 'Selected appointments', hint: 'Picked in Schedule' },
  { id: 'active_clients', label: 'Active clients', hint: 'Seen in the last 12 months' },
  { id: 'list', label: 'A list’s text subscribers', hint: 'Only people who agreed to texts' },
  { id: 'numbers', label: 'Pick people', hint: 'Choose from Contacts' },
]

/**
 * "pick" has no days of its own: appointmentDays doesn't accept it, and matchAppointmentDays
 * returns it when no other name fits.
 */
export const DAY_CHOICES = [
  { value: 'today', label: 'Today' },
  { value: 'tomorrow', label: 'Tomorrow' },
  { value: 'week', label: 'This week' },
  { value: 'next', label: 'Next week' },
  { value: 'pick', label: 'Pick dates' },
] as const
export type DayChoice = (typeof DAY_CHOICES)[number]['value']

/**
 * The kinds made up of booked appointments; canCancelAppointments asks for one of them besides a
 * moment that is an absence.
 */
const APPOINTMENT_AUDIENCES: AudienceKind[] = ['appointments', 'clinician_day', 'appointment_ids', 'group_visit']
export const isAppointmentAudience = (kind: AudienceKind | null) =>
  kind !== null && APPOINTMENT_AUDIENCES.includes(kind)

export const canCancelAppointments = (moment: GroupMoment | null, kind: AudienceKind | null) =>
  isAbsence(moment) && isAppointmentAudience(kind)

/**
 * Both ends are included, so a single day has the same from and to. They are compared as strings
 * and need the same format as addDay gives.
 */
export interface Days {
  from: string
  to: string
}

/** Weeks run from Monday to Sunday. */
export function appointmentDays(choice: Exclude<DayChoice, 'pick'>, today: string): Days {
  // A plain date is parsed as midnight UTC, so getUTCDay gives its weekday in any time zone.
  // Wednesday is 3 and leaves 4 days to Sunday; Sunday is 0, and the remainder turns 7 into 0.
  const toSunday = (7 - new Date(today).getUTCDay()) % 7
  // Offsets in days from today. On a Wednesday "week" is 0 to 4, starting today and not on Monday,
  // and "next" is 5 to 11, a full Monday to Sunday. On a Sunday they are 0 to 0 and 1 to 7.
  const [first = 0, last = 0] = {
    today: [0, 0],
    tomorrow: [1, 1],
    week: [0, toSunday],
    next: [toSunday + 1, toSunday + 7],
  }[choice]
  return { from: addDay(today, first), to: addDay(today, last) }
}

/** What those days are called today. */
export function matchAppointmentDays({ from, to }: Days, today: string): DayChoice {
  // The first name that fits wins. On a Sunday "today" and "week" cover the same single day, which
  // is then called today.
  const matching = (['today', 'tomorrow', 'week', 'next'] as const).find((choice) => {
    const days = appointmentDays(choice, today)
    return days.from === from && days.to === to
  })
  return matching ?? 'pick'
}

/** "Mon, Dec 28", "Mon, Dec 28 – Sun, Jan 3" */
export const daysLabel = ({ from, to }: Days): string =>
  [...new Set([from, to])].map((day) => formatDay(day, 'weekdayMonthDay')).join(' – ')

/**
 * The chosen row, and what is set in the controls of every row. Days are kept as dates, since "tomorrow" is somebody else's
 * appointment after midnight.
 */
export interface AudienceChoice {
  row: AudienceKind | null
  listId: string | null
  clinicianId: string | null
  /**
   * Belongs to the clinician row; the appointments row reads days, so each keeps its own dates.
   */
  clinicianDays: Days
  days: Days
  /** What `days` were called when they were chosen, on the day `namedOn`. */
  dayChoice: DayChoice
  namedOn: string
  /** "all", "c:" and a clinician's id, or "l:" and a line's. */
  appointmentsFilter: string
  /** "all", "l:" and a line's id, or "f:" and a booking form's. */
  waitlistFilter: string
  people: TextContact[]
}

/** The row of an audience that was picked in Schedule and can't be edited here. */
export function fixedRowOf(prefill: GroupTextPrefill | null): AudienceKind | null {
  // The prefill's row goes before the audience's kind, so selected appointments can stand under
  // the group visit row. The other kinds give null.
  const kind = prefill?.audience?.kind
  return kind === 'appointment_ids' || kind === 'group_visit' ? (prefill?.row ?? kind) : null
}

/**
 * A stated row comes first, then the kind of the audience, then the first audience of the moment.
 */
const prefillAudienceKind = ({ row, audience, moment }: GroupTextPrefill): AudienceKind =>
  row ?? audience?.kind ?? momentInfo(moment).audiences[0]

export function initialChoice(prefill: GroupTextPrefill | null, today: string): AudienceChoice {
  const audience = prefill?.audience
  const onlyToday = appointmentDays('today', today)
  // Starts with defaults, and each id is taken over only from an audience of its own kind. People
  // from a prefill have a phone and no other field.
  const choice: AudienceChoice = {
    row: prefill && prefillAudienceKind(prefill),
    listId: audience?.kind === 'list' ? audience.list_id : null,
    clinicianId: audience?.kind === 'clinician_day' ? audience.clinician_sub : null,
    clinicianDays: onlyToday,
    days: onlyToday,
    dayChoice: 'today',
    namedOn: today,
    appointmentsFilter: 'all',
    waitlistFilter: 'all',
    people: audience?.kind === 'numbers' ? audience.numbers.map((phone) => ({ phone })) : [],
  }
  if (audience?.kind === 'waitlist') {
    // The filter holds one id, so the line is used when both are given.
    const { line_id, form_id } = audience
    return { ...choice, waitlistFilter: line_id ? `l:${line_id}` : form_id ? `f:${form_id}` : 'all' }
  }
  if (audience?.kind !== 'appointments' && audience?.kind !== 'clinician_day') return choice
  const days = { from: audience.from, to: audience.to }
  // On its own row a clinician's audience sets just clinicianDays, and days stays on today. When
  // the prefill asks for the appointments row, it goes on below and becomes a "c:" filter with
  // those days.
  if (audience.kind === 'clinician_day' && choice.row !== 'appointments') return { ...choice, clinicianDays: days }
  const filter =
    audience.kind === 'clinician_day' ? `c:${audience.clinician_sub}` : audience.line_id && `l:${audience.line_id}`
  return {
    ...choice,
    clinicianDays: days,
    days,
    dayChoice: matchAppointmentDays(days, today),
    appointmentsFilter: filter || 'all',
  }
}

/**
 * The Map keeps the place of the first entry for a phone and the details of the last, so adding
 * someone again updates them where they are. Past BULK_MAX_NUMBERS the end is cut, which drops the
 * newest first. Phones are compared as written here; audienceOf merges different spellings of one
 * number.
 */
export function withPeople(held: TextContact[], added: TextContact[]): TextContact[] {
  return [...new Map([...held, ...added].map((person) => [person.phone, person])).values()].slice(0, BULK_MAX_NUMBERS)
}

/**
 * "all" starts with none of the prefixes and so gives null for each.
 */
const idIn = (filter: string, prefix: string) => (filter.startsWith(prefix) ? filter.slice(prefix.length) : null)

function appointmentsAudience(days: Days, filter: string): BulkTextAudience {
  const [clinician_sub, line_id] = [idIn(filter, 'c:'), idIn(filter, 'l:')]
  if (clinician_sub) return { kind: 'clinician_day', clinician_sub, ...days }
  return { kind: 'appointments', ...days, ...(line_id && { line_id }) }
}

function waitlistAudience(filter: string): BulkTextAudience {
  // At most one id is found, as a filter has one prefix; "all" leaves just the kind, with no
  // narrowing.
  const [line_id, form_id] = [idIn(filter, 'l:'), idIn(filter, 'f:')]
  return { kind: 'waitlist', ...(line_id && { line_id }), ...(form_id && { form_id }) }
}

/** Null while the row's controls don't name anybody yet. */
export function audienceOf(choice: AudienceChoice, prefill: GroupTextPrefill | null): BulkTextAudience | null {
  const { row: kind, listId, clinicianId } = choice
  switch (kind) {
    case null:
      return null
    case 'list':
      return listId ? { kind, list_id: listId } : null
    case 'appointments':
      return appointmentsAudience(choice.days, choice.appointmentsFilter)
    case 'waitlist':
      return waitlistAudience(choice.waitlistFilter)
    case 'clinician_day':
      return clinicianId ? { kind, clinician_sub: clinicianId, ...choice.clinicianDays } : null
    case 'active_clients':
      return { kind, months: 12 }
    case 'appointment_ids':
    case 'group_visit':
      // These audiences can't be built from controls, so the prefill's own is passed on, and only
      // while the chosen row is the fixed one.
      return fixedRowOf(prefill) === kind ? (prefill?.audience ?? null) : null
    case 'numbers': {
      // A phone that can't be brought into E.164 form is dropped, and the Set counts a number once
      // even if two people share it. With none left the result is null, not an empty audience.
      const numbers = new Set(
        choice.people.map(({ phone }) => normalizePhone(phone) ?? '').filter((phone) => E164_RE.test(phone)),
      )
      return numbers.size > 0 ? { kind, numbers: [...numbers] } : null
    }
  }
}
