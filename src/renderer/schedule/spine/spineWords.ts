/*
 * Words the titles, empty lines and subtitles of the spine layout, and works out the facts they
 * rest on, such as week distance, failed reminders and the week's counts. The functions take `now`
 * as an argument and keep no state. Where single visits matter, a group time is first opened with
 * `expandItems`, and `isLive` keeps cancelled members from counting.
 */
import { isLive, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { daysOfWeek, expandItems } from '#renderer/schedule/model/gridGeometry.ts'
import { rangeTitle, visitSpan, visitTime } from '#renderer/schedule/model/scheduleWords.ts'
import { dayOffset, formatDate, sameYear, startOfWeek } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'

/**
 * Looked up by `weekOffset`. Any other distance gives undefined, and the title falls back to "Week
 * of" and a date.
 */
const NEAR_WEEKS: Record<number, string> = { [-1]: 'Last week', 0: 'This week', 1: 'Next week' }
/**
 * Yesterday has no entry, so it is named by its weekday, like days further away.
 */
const NEAR_DAYS: Record<number, string> = { 0: 'today', 1: 'tomorrow' }

/**
 * Both sides are week starts, so their distance in days is a multiple of 7 and the result is
 * whole: last week is -7 / 7 = -1.
 */
export const weekOffset = (at: number, now: number): number => dayOffset(startOfWeek(at), startOfWeek(now)) / 7

export function spineTitle(view: 'day' | 'week', anchor: number, now: number): { title: string; sub: string } {
  if (view === 'day')
    return {
      title: formatDate(anchor, 'weekday'),
      sub: formatDate(anchor, sameYear(anchor, now) ? 'longMonthDay' : 'longDate'),
    }
  const start = startOfWeek(anchor)
  return {
    title: NEAR_WEEKS[weekOffset(anchor, now)] ?? `Week of ${formatDate(start, 'monthDay')}`,
    sub: rangeTitle(daysOfWeek(start), 'monthDay'),
  }
}

/** Only owners and admins see the visits on every line. A chosen calendar is named above. */
export function emptyLine(view: 'day' | 'week', anchor: number, now: number, seesAll: boolean): string {
  const day = () => NEAR_DAYS[dayOffset(anchor, now)] ?? `on ${formatDate(anchor, 'weekday')}`
  const when = view === 'day' ? day() : weekOffset(anchor, now) === 0 ? 'this week' : 'that week'
  return `Nothing booked ${seesAll ? '' : 'on your lines '}${when}.`
}

/** A group time counts when any of its members replied. */
export const repliedCancel = (item: ScheduleItem, replies: ReadonlyMap<string | null, number>): boolean =>
  expandItems([item]).some(({ id, status }) => isLive(status) && replies.has(id))

/**
 * A failed reminder for a visit that has since been cancelled no longer matters, so it is skipped.
 */
const reminderFailed = (item: ScheduleItem) =>
  expandItems([item]).some((one) => one.reminderFailed && isLive(one.status))

/**
 * A cancel reply outranks a failed reminder, in the same order as in `visitSubtitle`, so dot and
 * text speak of the same problem.
 */
export const visitDot = (item: ScheduleItem, flagged: boolean) =>
  flagged ? 'cancel' : reminderFailed(item) ? 'reminder' : undefined

/**
 * The first state that applies wins: cancelled, replied Cancel, reminder not sent, then the
 * ordinary line. The two problem lines leave out calendar, form and places to keep the warning
 * short, but every line keeps the time span.
 */
export function visitSubtitle(
  item: ScheduleItem,
  zone: string | null,
  { flagged = false, calendarName = '', waiting = 0, leaverNote = '' as string | null },
): string {
  const span = visitSpan(item, zone)
  if (!isLive(item.status)) return dots('Cancelled', calendarName, span)
  if (flagged) return dots('Replied Cancel · check this visit', span)
  if (reminderFailed(item)) return dots('Reminder didn’t send', span)
  return dots(
    leaverNote,
    !item.group && (item.isVideo ? 'Video visit' : item.kind === 'booking' && item.formName),
    item.places !== undefined && `1 of ${item.places}`,
    calendarName,
    span,
    waiting > 0 && `${waiting} waiting`,
  )
}

export const visitWeekSubtitle = (item: ScheduleItem, zone: string | null, flagged: boolean): string =>
  dots(visitTime(item, zone), flagged ? 'Replied Cancel' : !isLive(item.status) && 'Cancelled')

/**
 * The loaded items include a day on either side of the week, so each start is checked against the
 * week again. Members count singly: a group time with three live members and one cancelled adds 3
 * visits.
 */
export function weekNumbers(items: readonly ScheduleItem[], anchor: number): { visits: number; byKivo: number } {
  const week = startOfWeek(anchor)
  const visits = expandItems(items).filter(({ start, status }) => isLive(status) && startOfWeek(start) === week)
  return { visits: visits.length, byKivo: visits.filter(({ source }) => source === 'ai_receptionist').length }
}
