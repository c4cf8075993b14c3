import { isBookedOnline, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { eitherName } from '#shared/clients/phoneOwners.ts'
import { apptLabel, dayOffset, formatDate, otherClock, timeLabel } from '#shared/time/day.ts'
import { dots, firstName, plural } from '#shared/values/words.ts'

const NEAR_DAYS: Record<number, string> = { [-1]: 'Yesterday', 0: 'Today', 1: 'Tomorrow' }

export const dayShort = (at: number): string => formatDate(at, 'shortWeekday')

export const dayNumber = (at: number): number => new Date(at).getDate()

/** "9 am", for the grid's hour labels. */
export const hourLabel = (hour: number): string => `${hour % 12 || 12} ${hour < 12 ? 'am' : 'pm'}`

/** "9:00 – 9:45 am", "11:30 am – 12:15 pm" */
function spanLabel({ start, end }: Pick<ScheduleItem, 'start' | 'end'>): string {
  const [from, to] = [timeLabel(start), timeLabel(end)]
  return `${from.endsWith(to.slice(-3)) ? from.slice(0, -3) : from} – ${to}`
}

/** The same with the practice's clock, which clients go by, where this computer's differs: "1:00 – 1:45 pm · 10:00 am PST" */
export const visitSpan = (item: Pick<ScheduleItem, 'start' | 'end'>, zone: string | null): string =>
  dots(spanLabel(item), otherClock(item.start, zone))

/** On the practice's clock: "10:00 am PST", and "Tue 10:00 am PST" where the visit stands under another day here. */
export const visitTime = ({ start }: Pick<ScheduleItem, 'start'>, zone: string | null): string =>
  otherClock(start, zone) || timeLabel(start)

export const visitDayLabel = (at: number, now: number): string =>
  NEAR_DAYS[dayOffset(at, now)] ?? formatDate(at, 'weekdayMonthDay')

export const clientLabel = ({ clientName, clientPhone, clientEmail }: ScheduleItem): string =>
  eitherName(clientName) || formatPhone(clientPhone) || clientEmail || 'Client'

/** For the start of a sentence. */
export const clientFirstName = ({ clientName }: ScheduleItem): string =>
  firstName(eitherName(clientName)) ?? 'The client'

export const visitTitle = (item: ScheduleItem): string =>
  item.group ? `Group · ${item.group.members.length} of ${item.group.capacity}` : clientLabel(item)

export function placesLeft({ members, capacity }: NonNullable<ScheduleItem['group']>): string {
  return members.length >= capacity ? 'Full' : `${plural(capacity - members.length, 'place')} left`
}

/** "Mon 9:05 am", with the date once the weekday would be ambiguous; empty when the service didn't say. */
export function bookedLabel({ createdAt }: ScheduleItem, now: number): string {
  const at = Date.parse(createdAt ?? '')
  if (Number.isNaN(at)) return ''
  return dayOffset(at, now) < -6 ? apptLabel(at) : `${dayShort(at)} ${timeLabel(at)}`
}

export function sourceLabel({ kind, source, formName, lineId }: ScheduleItem): string {
  // Of a visit on a removed line, nobody tells who booked it.
  if (kind === 'booking' && lineId && !formName) return 'Booked'
  if (isBookedOnline({ kind, source })) return `Booked on ${formName ?? 'your booking page'}`
  if (source === 'ai_receptionist') return 'Booked by the AI receptionist'
  return source === 'staff' ? 'Booked by your team' : 'Booked'
}

/** "March 2 – 6", "March 30 – April 3" */
export function rangeTitle(days: readonly number[], months: 'longMonthDay' | 'monthDay' = 'longMonthDay'): string {
  const [first, last] = [days[0], days.at(-1)]
  if (first === undefined || last === undefined) return ''
  if (first === last) return formatDate(first, 'longMonthDay')
  return new Date(first).getMonth() === new Date(last).getMonth()
    ? `${formatDate(first, 'longMonthDay')} – ${dayNumber(last)}`
    : `${formatDate(first, months)} – ${formatDate(last, months)}`
}
