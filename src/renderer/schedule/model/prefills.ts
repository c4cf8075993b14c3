// How the group-text composer opens for people on the schedule.
import { isLive, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import type { GroupTextPrefill } from '#renderer/messages/group/openGroupText.ts'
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

function chosen(visits: readonly ScheduleItem[], zone: string | null): Pick<GroupTextPrefill, 'audience' | 'people'> {
  // These days are closed for bookings with the visits, so they are the practice's.
  const days = visits.map(({ start }) => dayOf(start, zone ?? undefined)).sort()
  const [from, to] = [days[0], days.at(-1)]
  return {
    audience: from && to ? { kind: 'appointment_ids', ids: visits.map(({ id }) => id), from, to } : null,
    people: visits.map((item) => ({ name: clientLabel(item), detail: timeInZone(item.start, zone) })),
  }
}

interface ClinicianCalendar {
  id: string
  name: string
  config: Pick<SchedulingConfig, 'clinician_subs'> | null
}

/** Where the calendar doesn't tell who is out, the composer asks. Whoever works alone has all visits. */
export function clinicianOutPrefill(
  calendar: ClinicianCalendar,
  day: number,
  items: readonly ScheduleItem[],
  zone: string | null,
  isAlone = false,
): GroupTextPrefill {
  const visits = liveVisits(startingOn(items, day)).filter(({ calendarId }) => calendarId === calendar.id)
  const listed = calendar.config?.clinician_subs ?? []
  const clinician_sub = theOnly(listed.length > 0 ? listed : visits.map(({ clinicianSub }) => clinicianSub))
  const words = {
    moment: 'clinician_out',
    lineId: calendar.id,
    audienceLabel: dots(calendar.name, dayWords(day)),
  } as const
  if (isAlone) return { ...closedDayPrefill(day, items, zone), ...words }
  if (clinician_sub && !isPracticeDay(items, day, zone))
    return {
      ...words,
      ...chosen(
        visits.filter((one) => (one.clinicianSub ?? clinician_sub) === clinician_sub),
        zone,
      ),
    }
  const days = { from: dayOf(day), to: dayOf(day) }
  return { ...words, audience: { kind: 'clinician_day', clinician_sub: clinician_sub ?? '', ...days } }
}

export function closedDayPrefill(day: number, items: readonly ScheduleItem[], zone: string | null): GroupTextPrefill {
  const audience = isPracticeDay(items, day, zone)
    ? { audience: { kind: 'appointments', from: dayOf(day), to: dayOf(day) } as const }
    : chosen(liveVisits(startingOn(items, day)), zone)
  return { moment: 'office_closed', ...audience }
}

/** A group text can't go to those who booked on a booking page: `leftOut` counts them. */
export function selectedPrefill(
  selected: readonly ScheduleItem[],
  moment: PickMoment,
  zone: string | null,
): { prefill: GroupTextPrefill; leftOut: number } {
  const visits = expandItems(selected)
  const appointments = visits.filter(({ kind }) => kind === 'appointment')
  const lineId = theOnly(appointments.map(lineOf))
  const day = theOnly(appointments.map(({ start }) => dayWords(start)))
  return {
    prefill: {
      moment,
      ...(lineId && { lineId }),
      audienceLabel: `${plural(appointments.length, 'appointment')}${day ? `, ${day}` : ''}`,
      ...chosen(appointments, zone),
    },
    leftOut: visits.length - appointments.length,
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
