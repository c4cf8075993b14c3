import { readIsInNameOf } from '#renderer/data/clients/isInNameOf.ts'
import { addressText, type Need, type NeedSource } from '#renderer/data/needs/removable.ts'
import { readPracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { bookedFor } from '#renderer/data/visits/bookedFor.ts'
import { bookedAt, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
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
import { fullName } from '#shared/clients/contacts.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { wasTheirsOf } from '#shared/clients/phoneOwners.ts'
import { hadEmail, sameEmail } from '#shared/clients/sameEmail.ts'
import { isClosedDay } from '#shared/lines/lineRouting.ts'
import { withPracticeHours } from '#shared/lines/practiceHours.ts'
import { isOpenOn, isWithinHours, timezoneName, type SchedulingConfig } from '#shared/schedule/booking.ts'
import { apptInZone, dayNames, dayOf, formatDay } from '#shared/time/day.ts'
import { groupBy } from '#shared/values/groupBy.ts'
import { dots, firstName, plural } from '#shared/values/words.ts'

import { namedCalendars, type NamedCalendar } from './calendars.ts'
import { visitsAhead } from './visitsAhead.ts'

const PATH = '/schedule'
const WAITLIST = `${PATH}?view=waitlist`

/** Visits whose reminders go to one of these addresses. */
async function emailedTo(addresses: readonly string[]): Promise<ScheduleItem[]> {
  const emails = addresses.filter((address) => address.includes('@'))
  if (emails.length === 0) return []
  const reminders = (await window.kivo.messaging.get())?.reminders
  if (!reminders?.enabled || !reminders.channels.email) return []
  return (await visitsAhead()).filter(({ clientEmail }) => emails.some((email) => sameEmail(clientEmail, email)))
}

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

/** Calendars with hours of their own, which clients book in the zone that the practice had. */
const otherZones = (zone: string): Promise<Need[]> =>
  calendarNeeds(
    ({ name, config: { timezone }, hoursSource }) =>
      hoursSource !== 'practice' &&
      timezone !== zone &&
      `The booking hours of ${name} are on ${timezoneName(timezone)}.`,
  )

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
      const isInTheirName = await readIsInNameOf(thing.person)
      // They may have another number or address by now.
      const wasTheirs = wasTheirsOf(thing.person, await window.kivo.people.pastOwners())
      const isTheirs = (name: string | null, phone: string | null, email: string | null, givenAt: number) =>
        isInTheirName(name) && (wasTheirs(phone, givenAt, name) || hadEmail(thing.person, email, givenAt))
      const [visits, waitlist] = await Promise.all([visitsAhead(), window.kivo.schedule.waitlist()])
      const waits = waitlist.some(({ client_name, client_phone, client_email, created_at }) =>
        isTheirs(client_name, client_phone, client_email, Date.parse(created_at ?? '')),
      )
      const theirs = visits.filter((visit) =>
        isTheirs(visit.clientName, visit.clientPhone, visit.clientEmail, bookedAt(visit)),
      )
      const next = theirs[0]
      // Where a family shares a phone, the visit may be for somebody who still comes.
      const forOther = next && bookedFor(next.clientName, fullName(thing.person), thing.person.former_names)
      return [
        ...(await needOf(
          theirs,
          (count, when) => `They have ${count} (${dots(when, forOther && `for ${forOther}`)}), which nobody cancels.`,
        )),
        ...(waits ? [{ text: 'They’re on the waitlist, and may still be offered a time.', path: WAITLIST }] : []),
      ]
    }
    case 'unwantedEmail': {
      const isTheirs = await readIsInNameOf(thing.person)
      return needOf(
        (await emailedTo(thing.person.emails)).filter(({ clientName }) => isTheirs(clientName)),
        (visits, when) => `They may still get email reminders for ${visits} (${when}).`,
      )
    }
    case 'formerAddress': {
      const isTheirs = await readIsInNameOf(thing.person)
      const isThere = (phone: string | null, email: string | null) =>
        samePhone(phone, thing.id) || sameEmail(email, thing.id)
      const [reminded, waitlist] = await Promise.all([emailedTo([thing.id]), window.kivo.schedule.waitlist()])
      const to = addressText(thing.id)
      return [
        ...(await needOf(
          reminded.filter(({ clientName }) => isTheirs(clientName)),
          (visits, when) =>
            `Email reminders for ${visits} (${when}) still go to ${to}. To change that, cancel and book again.`,
        )),
        ...(waitlist.some(
          ({ client_name, client_phone, client_email }) => isTheirs(client_name) && isThere(client_phone, client_email),
        )
          ? [{ text: `They’re on the waitlist with ${to}, and may be offered a time there.`, path: WAITLIST }]
          : []),
      ]
    }
    case 'videoLink': {
      const visits = await visitsAhead()
      const sent = needOf(
        visits.filter(({ videoLink }) => videoLink === thing.id),
        (those, when) => `Clients of ${those} (${when}) have the former link. Text them the new one.`,
      )
      // Visits that were booked on a page come without its link.
      const booked = needOf(
        visits.filter(
          ({ kind, formName, isVideo, videoLink }) =>
            thing.page && formName === thing.page && !videoLink && (isVideo || kind === 'booking'),
        ),
        (those, when) =>
          `Clients of ${those} (${when}) may have the former link from ${thing.page}. Text them the new one.`,
      )
      const offered = calendarNeeds(
        ({ name, config }) => config.video_link === thing.id && `${name} still gives clients the former link.`,
      )
      return (await Promise.all([sent, booked, offered])).flat()
    }
    case 'timeZone':
      return otherZones(thing.id)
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
    case 'pageCalendar':
      return needOf(
        (await visitsAhead()).filter(isBookedOn(thing.formName)),
        (visits, when) =>
          `Clients booked ${visits} here before (${when}). Others may book the same times on this calendar. To change that, cancel and book again.`,
      )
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
    case 'formerPayer':
    case 'practiceName':
    case 'sender':
    case 'visits':
      return []
  }
}
