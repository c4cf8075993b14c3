// How the group-text composer opens for people on the schedule.
import { isLive, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import type { GroupTextPrefill } from '#renderer/messages/group/openGroupText.ts'
import type { ClinicianOption } from '#shared/clients/contacts.ts'
import { isAbsence, type BulkTextAudience, type GroupMoment } from '#shared/messages/bulkTexts.ts'
import type { SchedulingConfig } from '#shared/schedule/booking.ts'
import { dayOf, formatDate, timeInZone, timeLabel } from '#shared/time/day.ts'
import { dots, plural } from '#shared/values/words.ts'

import { expandItems, startingOn } from './gridGeometry.ts'
import { clientLabel } from './scheduleWords.ts'

export type PickMoment = 'running_late' | 'session_update'

const dayWords = (at: number) => formatDate(at, 'weekdayMonthDay')
const liveVisits = (items: readonly ScheduleItem[]) => expandItems(items).filter(({ status }) => isLive(status))
const lineOf = ({ actionLineId, calendarId }: ScheduleItem) => actionLineId ?? calendarId

function theOnly(values: readonly (string | null | undefined)[]): string | undefined {
  const distinct = [...new Set(values.flatMap((value) => value ?? []))]
  return distinct.length === 1 ? distinct[0] : undefined
}

/**
 * The service takes a day for the practice's. On a computer in another time zone, the day on screen may hold other visits
 * than that one, and then each visit has to be named.
 */
const isPracticeDay = (items: readonly ScheduleItem[], day: number, zone: string | null): boolean =>
  !zone || items.every(({ start }) => (dayOf(start) === dayOf(day)) === (dayOf(start, zone) === dayOf(day)))

/** A group text reaches only the appointments of lines' calendars. The composer names the others, so that they are called. */
function chosen(
  visits: readonly ScheduleItem[],
  zone: string | null,
  moment: GroupMoment,
  clinicians: readonly ClinicianOption[] = [],
) {
  const withWhom = ({ clinicianSub }: ScheduleItem) => clinicians.find(({ id }) => id === clinicianSub)?.name
  const isMeant = ({ start }: ScheduleItem) => !isAbsence(moment) || start > Date.now()
  const appointments = visits.filter((visit) => visit.kind === 'appointment' && isMeant(visit))
  // These days are closed for bookings with the visits, so they are the practice's.
  const days = visits.map(({ start }) => dayOf(start, zone ?? undefined)).sort()
  const [from, to] = [days[0], days.at(-1)]
  const audienceOf = (items: readonly ScheduleItem[]): BulkTextAudience | null =>
    items.length > 0 && from && to ? { kind: 'appointment_ids', ids: items.map(({ id }) => id), from, to } : null
  const concerned = audienceOf(visits)
  return {
    audience: audienceOf(appointments),
    ...(concerned && { concerned }),
    people: appointments.map((item) => ({
      name: clientLabel(item),
      detail: dots(timeInZone(item.start, zone), withWhom(item) && `with ${withWhom(item)}`),
    })),
  }
}

/** Nobody may be left to be told on this calendar, but on others. */
const orDay = (day: BulkTextAudience, found: ReturnType<typeof chosen>) => ({
  ...found,
  audience: found.audience ?? day,
})

interface ClinicianCalendar {
  id: string
  name: string
  config: Pick<SchedulingConfig, 'clinician_subs'> | null
}

/**
 * `items` are those of all `calendars`: the clinician may have visits on several. Where several clinicians share the calendar,
 * all its visits are chosen, so each says with whom of the `team` it is.
 */
export function clinicianOutPrefill(
  calendar: ClinicianCalendar,
  day: number,
  items: readonly ScheduleItem[],
  zone: string | null,
  calendars: readonly ClinicianCalendar[] = [],
  team: readonly ClinicianOption[] = [],
): GroupTextPrefill {
  const visits = liveVisits(startingOn(items, day))
  const onCalendar = visits.filter(({ calendarId }) => calendarId === calendar.id)
  const listed = calendar.config?.clinician_subs ?? []
  const clinician_sub = theOnly(listed.length > 0 ? listed : onCalendar.map(({ clinicianSub }) => clinicianSub))
  const own = calendars.filter(({ config }) => clinician_sub && theOnly(config?.clinician_subs ?? []) === clinician_sub)
  // Visits that the practice booked may name no clinician, and the service would leave them out of the clinician's day.
  const theirs = visits.filter((visit) =>
    visit.clinicianSub
      ? visit.clinicianSub === clinician_sub
      : onCalendar.includes(visit) || own.some(({ id }) => id === visit.calendarId),
  )
  const areNamed = theirs.every(({ clinicianSub }) => clinicianSub)
  const days = { from: dayOf(day), to: dayOf(day) }
  const words = {
    moment: 'clinician_out',
    lineId: calendar.id,
    audienceLabel: dots(calendar.name, dayWords(day)),
  } as const
  if (!clinician_sub) {
    // The calendar may still list somebody who has left. Whoever has all its visits is the one who is away.
    const away =
      onCalendar.every(({ clinicianSub }) => clinicianSub) && theOnly(onCalendar.map((one) => one.clinicianSub))
    const concerned = away && ({ kind: 'clinician_day', clinician_sub: away, ...days } as const)
    const unknown: BulkTextAudience = { kind: 'clinician_day', clinician_sub: '', ...days }
    return {
      ...words,
      ...orDay(unknown, chosen(onCalendar, zone, words.moment, team)),
      ...(concerned && { concerned }),
    }
  }
  const concerned: BulkTextAudience = { kind: 'clinician_day', clinician_sub, ...days }
  return areNamed && isPracticeDay(items, day, zone)
    ? { ...words, audience: concerned }
    : { ...words, ...orDay(concerned, chosen(theirs, zone, words.moment)), concerned }
}

export function closedDayPrefill(day: number, items: readonly ScheduleItem[], zone: string | null): GroupTextPrefill {
  if (!isPracticeDay(items, day, zone))
    return selectedPrefill(liveVisits(startingOn(items, day)), 'office_closed', zone)
  return { moment: 'office_closed', audience: { kind: 'appointments', from: dayOf(day), to: dayOf(day) } }
}

export function selectedPrefill(
  selected: readonly ScheduleItem[],
  moment: GroupMoment,
  zone: string | null,
): GroupTextPrefill {
  const visits = expandItems(selected)
  const lineId = theOnly(visits.filter(({ kind }) => kind === 'appointment').map(lineOf))
  const day = theOnly(visits.map(({ start }) => dayWords(start)))
  return {
    moment,
    ...(lineId && { lineId }),
    audienceLabel: `${plural(visits.length, 'appointment')}${day ? `, ${day}` : ''}`,
    ...chosen(visits, zone, moment),
  }
}

export const groupVisitPrefill = (group: ScheduleItem): GroupTextPrefill => ({
  moment: 'session_update',
  audience: { kind: 'group_visit', session_id: group.id, day: dayOf(group.start) },
  lineId: lineOf(group),
  row: 'group_visit',
  audienceLabel: `${dayWords(group.start)}, ${timeLabel(group.start)}`,
  people: expandItems([group]).map((member) => ({ name: clientLabel(member) })),
})
