/*
 * Works out what still stands when something is removed or closed: visits that nobody cancelled,
 * calendars that clients can still book, reminders that still give a number. Each method of
 * scheduleNeeds takes one kind of thing and returns needs, each a sentence with the path that
 * leads to it. needOf sums up a list of visits in one sentence, bookedOn words them day by day,
 * and calendarNeeds asks a question of the open calendars. Nothing is written unless the fix of a
 * need is run.
 */
import { addressesEverOf, isAmong } from '#renderer/data/clients/addresses.ts'
import type { Need, NeedsByKind } from '#renderer/data/needs/removable.ts'
import { readPracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { isBookedOn, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { visitsAhead } from '#renderer/data/visits/visitsAhead.ts'
import { appointmentPath } from '#renderer/frame/shell/navigation.ts'
import {
  createBookableReader,
  readCalendarSettings,
  type CalendarSettings,
} from '#renderer/lines/hours/calendarSettings.ts'
import { besideCalendar } from '#renderer/lines/hours/calendarsOf.ts'
import { addTimeOff } from '#renderer/lines/hours/closeDays.ts'
import { unreadDuringTimeOff } from '#renderer/lines/hours/unreadDuringTimeOff.ts'
import { givesNumber, nameOfLine } from '#renderer/lines/lineWords.ts'
import { eitherName } from '#shared/clients/phoneOwners.ts'
import { isOpenOn, type SchedulingConfig } from '#shared/schedule/booking.ts'
import { apptInZone, dayNames, dayOf, formatDay } from '#shared/time/day.ts'
import { groupBy } from '#shared/values/groupBy.ts'
import { firstName, plural } from '#shared/values/words.ts'

import { namedCalendars, type NamedCalendar } from './calendars.ts'
import { clientLabel } from './model/scheduleWords.ts'

const PATH = '/schedule'
const WAITLIST = `${PATH}?view=waitlist`

/**
 * Here the zone only shapes how a time is worded, so a failed read gives null and the sentence is
 * still made. In bookedOn the zone decides which day a visit belongs to, and there a failed read
 * rejects.
 */
const readZone = () => readPracticeZone().catch(() => null)

/**
 * The first item is taken as the next visit, so the list must come in order of start. Three visits
 * hand the callback “3 upcoming visits” and “the next on …”, while a single one gives “1 upcoming
 * visit” and the bare time. An empty list gives no need and skips the zone read.
 */
async function needOf(
  [next, ...others]: readonly ScheduleItem[],
  text: (visits: string, when: string) => string,
): Promise<Need[]> {
  if (!next) return []
  const when = apptInZone(next.start, await readZone())
  const visits = plural(others.length + 1, 'upcoming visit')
  return [{ text: text(visits, others.length > 0 ? `the next on ${when}` : when), path: PATH }]
}

/** Clients call it to change their visit. */
async function numberInReminders(lineId: string): Promise<Need[]> {
  const { lineControls, messaging } = window.kivo
  const number = (await lineControls.all()).find(({ id }) => id === lineId)?.telnyx_number
  const reminders = (await messaging.get())?.reminders
  // Reminders that are switched off tell nobody to call, so they give no need, and neither does a
  // line without a number. The space between the two texts keeps digits at the end of one from
  // running into the start of the other.
  if (!number || !reminders?.enabled || !givesNumber(`${reminders.sms_text} ${reminders.email_body}`, number)) return []
  return [{ text: 'Appointment reminders give this number.', path: '/settings?tab=messaging', isWording: true }]
}

/**
 * openCalendars drops calendars without a config, so code that takes this type reads config
 * without a null check.
 */
type OpenCalendar = NamedCalendar & CalendarSettings & { config: SchedulingConfig }

const settingsPath = (lineId: string) => `${PATH}?booking=1&calendar=${encodeURIComponent(lineId)}`

/** The calendars that clients can book. */
async function openCalendars(): Promise<OpenCalendar[]> {
  // The settings are read side by side. If one read rejects, the whole call rejects, so a caller
  // doesn’t take a partial list for the full one.
  const calendars = await Promise.all(
    namedCalendars(await window.kivo.lines.list()).map(async (named) => {
      const { config, ...settings } = await readCalendarSettings(named.id)
      // A calendar that isn’t set up or is switched off becomes an empty array, which flat() then
      // removes.
      return config && settings.enabled ? [{ ...named, ...settings, config }] : []
    }),
  )
  return calendars.flat()
}

/**
 * The callback returns false for a calendar that doesn’t matter, and that calendar gives no need.
 * Calendars that clients can’t book don’t reach the callback.
 */
async function calendarNeeds(sentence: (calendar: OpenCalendar) => string | false): Promise<Need[]> {
  return (await openCalendars()).flatMap((calendar) => {
    const text = sentence(calendar)
    return text ? [{ text, path: settingsPath(calendar.id) }] : []
  })
}

/**
 * With visits on seven of the days, the first five get a sentence with their date, and the visits
 * of the other two are added up in one sentence about “later visits”.
 */
const DAYS_NAMED = 5

/** Nobody has cancelled these visits, so the clients come. */
async function bookedOn(
  days: readonly string[],
  isConcerned: (visit: ScheduleItem) => boolean = () => true,
): Promise<Need[]> {
  const [zone, visits] = await Promise.all([readPracticeZone(), visitsAhead()])
  // The practice’s zone sets the day when there is one: 02:00 UTC on 10 March 2026 is still the
  // evening of 9 March in New York.
  const byDay = groupBy(visits.filter(isConcerned), ({ start }) => dayOf(start, zone ?? undefined))
  // Days without a visit have no group and so drop out here, before the limit of DAYS_NAMED is
  // applied. The order is that of byDay, not that of days.
  const booked = [...byDay].filter(([day]) => days.includes(day))

  // The link opens the first visit of the group. Two visits read “2 visits on Mon, Mar 9 stay
  // booked.”, and one takes “stays”.
  function needFor([first, ...others]: readonly ScheduleItem[], visit: string, when = ''): Need[] {
    if (!first) return []
    const text = `${plural(others.length + 1, visit)}${when} ${others.length > 0 ? 'stay' : 'stays'} booked.`
    return [{ text, path: appointmentPath(first.id, first.start), isVisit: true }]
  }

  return [
    ...booked
      .slice(0, DAYS_NAMED)
      .flatMap(([day, those]) => needFor(those, 'visit', ` on ${formatDay(day, 'weekdayMonthDay')}`)),
    ...needFor(
      booked.slice(DAYS_NAMED).flatMap(([, those]) => those),
      'later visit',
    ),
  ]
}

/** The lines that are this person's own. Whoever books there comes to them, though the booking may not say so. */
async function ownLines(userId: string): Promise<Set<string>> {
  // Lines with no owner, or with an owner that isn’t a person, are passed over.
  const lines = await window.kivo.lineControls.all()
  return new Set(
    lines.flatMap(({ id, owner }) => (owner?.kind === 'person' && owner.person_user_id === userId ? [id] : [])),
  )
}

/**
 * The line comes first and the calendar id stands in when there is none, which gives one id to
 * compare with line ids.
 */
const calendarOf = ({ lineId, calendarId }: ScheduleItem) => lineId ?? calendarId

export const scheduleNeeds: NeedsByKind = {
  async colleague(thing) {
    const first = firstName(thing.name)
    const [ahead, own] = await Promise.all([visitsAhead(), ownLines(thing.id)])
    // A named clinician settles whose visit it is, even on this person’s own line. The owner of
    // the line decides only when the visit names nobody. This promise isn’t awaited yet, so the
    // calendars below are read meanwhile.
    const visits = needOf(
      ahead.filter((visit) => (visit.clinicianSub ? visit.clinicianSub === thing.id : own.has(calendarOf(visit)))),
      (count, when) => `${first} has ${count} (${when}).`,
    )
    // A calendar that lists the person offers them by name. An absent list counts as empty, and
    // then the person’s own line still brings clients to them. A list that names only others gives
    // no sentence, even on that line.
    const offered = calendarNeeds(({ id, name, config: { clinician_subs: clinicians = [] } }) =>
      clinicians.includes(thing.id)
        ? `Clients can choose ${first} when they book on ${name}.`
        : clinicians.length === 0 && own.has(id) && `Clients can still book visits with ${first} on ${name}.`,
    )
    return (await Promise.all([visits, offered])).flat()
  },

  async line({ id }) {
    // The line’s own calendar is left out: its alerts end with it, while another calendar would go
    // on pointing at this line.
    const alerting = calendarNeeds(
      (calendar) =>
        calendar.id !== id && calendar.notifyLineId === id && `It is told of new bookings on ${calendar.name}.`,
    )
    // A visit counts when either id is this line, as the two can differ.
    const visits = needOf(
      (await visitsAhead()).filter(({ calendarId, lineId }) => calendarId === id || lineId === id),
      (count, when) =>
        // The service doesn’t promise members the visits of a removed line.
        `Its calendar has ${count} (${when}). Clients still come, and nobody can book there any more. Colleagues who aren’t owners or admins may no longer see these visits, so tell them.`,
    )
    return (await Promise.all([visits, alerting, numberInReminders(id)])).flat()
  },

  /** Families share phones and addresses, so each visit is named as it was booked. */
  async contact({ person }) {
    const addresses = addressesEverOf(person)
    const [zone, visits, waitlist] = await Promise.all([readZone(), visitsAhead(), window.kivo.schedule.waitlist()])
    return [
      ...visits
        .filter(({ clientPhone, clientEmail }) => isAmong(addresses, clientPhone, clientEmail))
        .map((visit) => ({
          text: `${clientLabel(visit)} is booked for ${apptInZone(visit.start, zone)}, and nobody cancels that.`,
          path: appointmentPath(visit.id, visit.start),
        })),
      ...waitlist
        .filter(({ client_phone, client_email }) => isAmong(addresses, client_phone, client_email))
        .map(({ client_name }) => ({
          text: `${eitherName(client_name) || 'The client'} is on the waitlist, and may still be offered a time.`,
          path: WAITLIST,
        })),
    ]
  },

  // Visits are matched by the form’s name, so without one there is nothing to look for and no
  // visits are read.
  async form({ deletedName }) {
    if (!deletedName) return []
    return needOf(
      (await visitsAhead()).filter(isBookedOn(deletedName)),
      (visits, when) => `Clients booked ${visits} with it (${when}). They still come, but Schedule may lose them.`,
    )
  },

  async closedDays({ days }) {
    const bookable = (await openCalendars()).flatMap(({ id, name, config, hoursSource }): Need[] => {
      // Calendars on practice hours are skipped, and the others keep just the days on which they
      // open. Asked about a Monday and a Tuesday, a calendar that opens on Mondays names the
      // Monday alone, and its fix adds time off for that day and no other.
      const open = hoursSource === 'practice' ? [] : days.filter((day) => isOpenOn(config, day))
      if (open.length === 0) return []
      return [
        {
          text: `Clients can still book ${name} on ${dayNames(open)}: it has hours of its own.`,
          path: settingsPath(id),
          fix: { label: 'Add time off', run: () => addTimeOff({ line_id: id }, open) },
        },
      ]
    })
    return [...(await bookedOn(days)), ...bookable]
  },

  async timeOff({ lineId, days }) {
    // Whoever is away may also be booked on a calendar that others share. Without an answer, the visits on this one are
    // still named.
    const beside = await besideCalendar(lineId).catch(() => null)
    // A visit counts if it is on this calendar, or if it names the person who is away, wherever it
    // is booked. The check on beside keeps visits without a clinician from matching when nobody
    // was found.
    const booked = bookedOn(
      days,
      (visit) => calendarOf(visit) === lineId || (!!beside && visit.clinicianSub === beside.clinician.id),
    )
    const readBookable = createBookableReader()
    // When the read of the other calendars failed, the list is empty and nothing is said about
    // them.
    const elsewhere = (beside?.lines ?? []).map(async (line): Promise<Need[]> => {
      const { config, enabled } = await readBookable(line.id)
      // A calendar that is off or not set up has no open days. Its sentence is still put together,
      // but the check below drops it.
      const open = config && enabled ? days.filter((day) => isOpenOn(config, day)) : []
      const text = `Clients can still book ${firstName(beside?.clinician.name)} on ${nameOfLine(line)} on ${dayNames(open)}.`
      return open.length > 0 ? [{ text, path: settingsPath(line.id) }] : []
    })
    return (await Promise.all([booked, ...elsewhere, unreadDuringTimeOff(lineId, days)])).flat()
  },

  // Only visits are named here. Unlike closedDays and timeOff, this looks at no calendars.
  pageTimeOff: ({ formName, days }) => bookedOn(days, isBookedOn(formName)),
}
