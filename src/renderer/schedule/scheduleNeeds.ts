import { addressesEverOf, isAmong } from '#renderer/data/clients/addresses.ts'
import type { Need, NeedSource } from '#renderer/data/needs/removable.ts'
import { readPracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import type { ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { appointmentPath } from '#renderer/frame/shell/navigation.ts'
import {
  calendarInTurn,
  createBookableReader,
  readCalendarSettings,
  readPracticeHours,
  type CalendarSettings,
} from '#renderer/lines/hours/calendarSettings.ts'
import { besideCalendar } from '#renderer/lines/hours/calendarsOf.ts'
import { addTimeOff, openWhenClosed, opensBeyond, removeTimeOff } from '#renderer/lines/hours/closeDays.ts'
import { unreadDuringTimeOff } from '#renderer/lines/hours/unreadDuringTimeOff.ts'
import { givesNumber, nameOfLine } from '#renderer/lines/lineWords.ts'
import { isClosedDay } from '#shared/lines/lineRouting.ts'
import { withPracticeHours } from '#shared/lines/practiceHours.ts'
import { isOpenOn, isWithinHours, type SchedulingConfig } from '#shared/schedule/booking.ts'
import { apptInZone, dayNames, dayOf, formatDay } from '#shared/time/day.ts'
import { groupBy } from '#shared/values/groupBy.ts'
import { firstName, plural } from '#shared/values/words.ts'

import { namedCalendars, type NamedCalendar } from './calendars.ts'
import { clientLabel } from './model/scheduleWords.ts'
import { visitsAhead } from './visitsAhead.ts'

const PATH = '/schedule'
const WAITLIST = `${PATH}?view=waitlist`

async function needOf(
  [next, ...others]: readonly ScheduleItem[],
  text: (visits: string, when: string) => string,
): Promise<Need[]> {
  if (!next) return []
  const when = apptInZone(next.start, await readPracticeZone().catch(() => null))
  const visits = plural(others.length + 1, 'upcoming visit')
  return [{ text: text(visits, others.length > 0 ? `the next on ${when}` : when), path: PATH }]
}

/** Clients call it to change their visit. */
async function numberInReminders(lineId: string): Promise<Need[]> {
  const { lineControls, messaging } = window.kivo
  const number = (await lineControls.all()).find(({ id }) => id === lineId)?.telnyx_number
  const reminders = (await messaging.get())?.reminders
  if (!number || !reminders?.enabled || !givesNumber(`${reminders.sms_text} ${reminders.email_body}`, number)) return []
  return [{ text: 'Appointment reminders give this number.', path: '/settings?tab=messaging', isWording: true }]
}

/** On a page with hours of its own, so that no line's calendar has the visit. */
const isBookedOn =
  (page: string) =>
  ({ kind, lineId, formName }: ScheduleItem) =>
    kind === 'booking' && !lineId && formName === page

type OpenCalendar = NamedCalendar & CalendarSettings & { config: SchedulingConfig }

const settingsPath = (lineId: string) => `${PATH}?booking=1&calendar=${encodeURIComponent(lineId)}`

async function openCalendars(): Promise<OpenCalendar[]> {
  const calendars = await Promise.all(
    namedCalendars(await window.kivo.lines.list()).map(async (named) => {
      const { config, ...settings } = await readCalendarSettings(named.id)
      return config ? [{ ...named, ...settings, config }] : []
    }),
  )
  return calendars.flat()
}

/** Of the calendars that clients can book, those of which there is something to say. */
async function calendarNeeds(sentence: (calendar: OpenCalendar) => string | false): Promise<Need[]> {
  return (await openCalendars()).flatMap((calendar) => {
    const text = calendar.enabled && sentence(calendar)
    return text ? [{ text, path: settingsPath(calendar.id) }] : []
  })
}

const DAYS_NAMED = 5

/** The visits in time that was open when they were booked, by day: nobody has cancelled them, so the clients come. */
async function bookedOutside(isOutside: (visit: ScheduleItem) => boolean): Promise<Need[]> {
  const [zone, visits] = await Promise.all([readPracticeZone(), visitsAhead()])
  const byDay = groupBy(visits.filter(isOutside), ({ start }) => dayOf(start, zone ?? undefined))

  function needFor([first, ...others]: readonly ScheduleItem[], visit: string, when = ''): Need[] {
    if (!first) return []
    const [are, stay] = others.length > 0 ? ['are', 'stay'] : ['is', 'stays']
    const text = `${plural(others.length + 1, visit)}${when} ${are} outside the open hours, and ${stay} booked.`
    return [{ text, path: appointmentPath(first.id, first.start), isVisit: true }]
  }

  const days = [...byDay]
    .slice(0, DAYS_NAMED)
    .flatMap(([day, booked]) => needFor(booked, 'visit', ` on ${formatDay(day, 'weekdayMonthDay')}`))
  return [...days, ...needFor([...byDay.values()].slice(DAYS_NAMED).flat(), 'later visit')]
}

/** For whoever edits hours that don't follow the practice's. */
async function closedDayNeeds(config: SchedulingConfig, fix?: (days: string[]) => Promise<unknown>): Promise<Need[]> {
  const hours = await readPracticeHours()
  const open = hours ? openWhenClosed(config, hours) : []
  if (open.length === 0) return []
  const text = `The practice is closed on ${dayNames(open)}, and clients can still book here.`
  return [{ text, ...(fix && { fix: { label: 'Add time off', run: () => fix(open) } }) }]
}

/** The lines that are this person's own. Whoever books there comes to them, though the booking may not say so. */
async function ownLines(userId: string): Promise<Set<string>> {
  const lines = await window.kivo.lineControls.all()
  return new Set(
    lines.flatMap(({ id, owner }) => (owner?.kind === 'person' && owner.person_user_id === userId ? [id] : [])),
  )
}

export const scheduleNeeds: NeedSource = async (thing) => {
  switch (thing.kind) {
    case 'colleague': {
      const first = firstName(thing.name)
      const [ahead, own] = await Promise.all([visitsAhead(), ownLines(thing.id)])
      const visits = needOf(
        ahead.filter(({ clinicianSub, calendarId, lineId }) =>
          clinicianSub ? clinicianSub === thing.id : own.has(lineId ?? calendarId),
        ),
        (count, when) => `${first} has ${count} (${when}).`,
      )
      const offered = calendarNeeds(({ id, name, config: { clinician_subs: clinicians = [] } }) =>
        clinicians.includes(thing.id)
          ? `Clients can choose ${first} when they book on ${name}.`
          : clinicians.length === 0 && own.has(id) && `Clients can still book visits with ${first} on ${name}.`,
      )
      return (await Promise.all([visits, offered])).flat()
    }
    case 'line': {
      const alerting = calendarNeeds(
        ({ id, name, notifyLineId }) =>
          id !== thing.id && notifyLineId === thing.id && `It is told of new bookings on ${name}.`,
      )
      const visits = needOf(
        (await visitsAhead()).filter(({ calendarId, lineId }) => calendarId === thing.id || lineId === thing.id),
        (visits, when) =>
          // The service doesn’t promise members the visits of a removed line.
          `Its calendar has ${visits} (${when}). Clients still come, and nobody can book there any more. Colleagues who aren’t owners or admins may no longer see these visits, so tell them.`,
      )
      return (await Promise.all([visits, alerting, numberInReminders(thing.id)])).flat()
    }
    case 'contact': {
      const addresses = addressesEverOf(thing.person)
      const [zone, visits, waitlist] = await Promise.all([
        readPracticeZone().catch(() => null),
        visitsAhead(),
        window.kivo.schedule.waitlist(),
      ])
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
            text: `${client_name ?? 'The client'} is on the waitlist, and may still be offered a time.`,
            path: WAITLIST,
          })),
      ]
    }
    case 'practiceHours': {
      const { hours } = thing
      const calendars = await openCalendars()
      const following = new Map(
        calendars.flatMap(({ id, config, hoursSource }) =>
          hoursSource === 'practice' ? [[id, withPracticeHours(config, hours)]] : [],
        ),
      )
      const booked = bookedOutside((visit) => {
        const config = following.get(visit.lineId ?? visit.calendarId)
        return isClosedDay(hours, visit.start) || (!!config && !isWithinHours(config, visit.start, visit.end))
      })
      const bookable = calendars.flatMap(({ id, name, config, enabled, hoursSource }): Need[] => {
        if (!enabled || hoursSource === 'practice') return []
        const [open, path] = [openWhenClosed(config, hours), settingsPath(id)]
        const closedDays = {
          text: `Clients can still book ${name} on ${dayNames(open)}: it has hours of its own.`,
          path,
          fix: { label: 'Add time off', run: () => addTimeOff({ line_id: id }, open) },
        }
        const beyond = { text: `Clients can also book ${name} outside these hours: it has its own.`, path }
        return [open.length > 0 ? closedDays : [], opensBeyond(config, hours) ? beyond : []].flat()
      })
      return [...(await booked), ...bookable]
    }
    case 'pageHours': {
      const booked = bookedOutside(
        (visit) => isBookedOn(thing.formName)(visit) && !isWithinHours(thing.config, visit.start, visit.end),
      )
      return (await Promise.all([booked, closedDayNeeds(thing.config)])).flat()
    }
    case 'reopenedDays':
      return (await openCalendars()).flatMap(({ id, name, config }): Need[] => {
        const off = thing.days.filter((day) => config.blocked_dates?.includes(day))
        if (off.length === 0) return []
        return [
          {
            text: `${name} still has time off on ${dayNames(off)}, so nobody can book it then.`,
            path: settingsPath(id),
            fix: { label: 'Remove time off', run: () => removeTimeOff({ line_id: id }, off) },
          },
        ]
      })
    case 'calendarHours': {
      const { lineId } = thing
      const readBookable = createBookableReader()
      // The change that asks may still be on its way.
      const { config, enabled } = await calendarInTurn(lineId, () => readBookable(lineId))
      if (!config) return []
      const daysOff = config.blocked_dates?.filter((day) => day >= dayOf(Date.now(), config.timezone)) ?? []
      // Whoever is away may also be booked on a calendar that others share. Without an answer, the visits on this one are
      // still named.
      const beside = daysOff.length > 0 ? await besideCalendar(lineId).catch(() => null) : null
      const booked = bookedOutside((visit) =>
        (visit.lineId ?? visit.calendarId) === lineId
          ? !isWithinHours(config, visit.start, visit.end)
          : !!beside &&
            visit.clinicianSub === beside.clinician.id &&
            daysOff.includes(dayOf(visit.start, config.timezone)),
      )
      const elsewhere = (beside?.lines ?? []).map(async (line): Promise<Need[]> => {
        const { config: other, enabled: isOn } = await readBookable(line.id)
        const open = other && isOn ? daysOff.filter((day) => isOpenOn(other, day)) : []
        const text = `Clients can still book ${firstName(beside?.clinician.name)} on ${nameOfLine(line)} on ${dayNames(open)}.`
        return open.length > 0 ? [{ text, path: settingsPath(line.id) }] : []
      })
      const bookable = enabled ? closedDayNeeds(config, (days) => addTimeOff({ line_id: lineId }, days)) : []
      return (await Promise.all([booked, ...elsewhere, bookable, unreadDuringTimeOff(lineId)])).flat()
    }
    case 'form':
      if (!thing.deletedName) return []
      return needOf(
        (await visitsAhead()).filter(isBookedOn(thing.deletedName)),
        (visits, when) => `Clients booked ${visits} with it (${when}). They still come, but Schedule may lose them.`,
      )
    case 'bookingStep':
    case 'formLink':
    case 'packet':
    case 'formerMobile':
    case 'sender':
      return []
  }
}
