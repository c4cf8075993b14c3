// How the group-text composer opens for people on the schedule.
import { isLive, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import type { GroupTextPrefill } from '#renderer/messages/group/openGroupText.ts'
import type { SchedulingConfig } from '#shared/booking.ts'
import type { BulkTextAudience, GroupMoment } from '#shared/bulkTexts.ts'
import { dayOf, formatDate, timeLabel } from '#shared/day.ts'
import { dots, plural } from '#shared/words.ts'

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

function chosen(appointments: readonly ScheduleItem[]) {
  const days = appointments.map(({ start }) => dayOf(start)).sort()
  const [from, to] = [days[0], days.at(-1)]
  const ids = appointments.map(({ id }) => id)
  const audience: BulkTextAudience | null = from && to ? { kind: 'appointment_ids', ids, from, to } : null
  return { audience, people: appointments.map((item) => ({ name: clientLabel(item), detail: timeLabel(item.start) })) }
}

/** `items` are those of all calendars: the clinician may have visits on several. */
export function clinicianOutPrefill(
  calendar: { id: string; name: string; config: Pick<SchedulingConfig, 'clinician_subs'> | null },
  day: number,
  items: readonly ScheduleItem[],
  zone: string | null,
): GroupTextPrefill {
  const visits = liveVisits(startingOn(items, day))
  const onCalendar = visits.filter(({ calendarId }) => calendarId === calendar.id)
  const listed = calendar.config?.clinician_subs ?? []
  const clinician_sub = theOnly(listed.length > 0 ? listed : onCalendar.map(({ clinicianSub }) => clinicianSub))
  const theirs = visits.filter((visit) =>
    visit.clinicianSub ? visit.clinicianSub === clinician_sub : onCalendar.includes(visit),
  )
  // Visits that the practice booked may name no clinician, and the service would leave them out of the clinician's day.
  const areNamed = theirs.every(({ clinicianSub }) => clinicianSub)
  return {
    moment: 'clinician_out',
    lineId: calendar.id,
    audienceLabel: dots(calendar.name, dayWords(day)),
    ...(clinician_sub && areNamed && isPracticeDay(items, day, zone)
      ? { audience: { kind: 'clinician_day', clinician_sub, from: dayOf(day), to: dayOf(day) } }
      : chosen(clinician_sub ? theirs : onCalendar)),
  }
}

export function closedDayPrefill(day: number, items: readonly ScheduleItem[], zone: string | null) {
  if (!isPracticeDay(items, day, zone)) return selectedPrefill(liveVisits(startingOn(items, day)), 'office_closed')
  const audience: BulkTextAudience = { kind: 'appointments', from: dayOf(day), to: dayOf(day) }
  const prefill: GroupTextPrefill = { moment: 'office_closed', audience }
  return { prefill, leftOut: 0 }
}

/** `leftOut` counts the bookings of booking pages, which a group text can't reach. */
export function selectedPrefill(selected: readonly ScheduleItem[], moment: GroupMoment) {
  const visits = expandItems(selected)
  const appointments = visits.filter(({ kind }) => kind === 'appointment')
  const lineId = theOnly(appointments.map(lineOf))
  const day = theOnly(appointments.map(({ start }) => dayWords(start)))
  const prefill: GroupTextPrefill = {
    moment,
    ...(lineId && { lineId }),
    audienceLabel: `${plural(appointments.length, 'appointment')}${day ? `, ${day}` : ''}`,
    ...chosen(appointments),
  }
  return { prefill, leftOut: visits.length - appointments.length }
}

export const groupVisitPrefill = (group: ScheduleItem): GroupTextPrefill => ({
  moment: 'session_update',
  audience: { kind: 'group_visit', session_id: group.id, day: dayOf(group.start) },
  lineId: lineOf(group),
  row: 'group_visit',
  audienceLabel: `${dayWords(group.start)}, ${timeLabel(group.start)}`,
  people: expandItems([group]).map((member) => ({ name: clientLabel(member) })),
})
