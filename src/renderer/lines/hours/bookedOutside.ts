/*
 * Tells how many booked visits a change of weekly hours leaves outside, with a link to the first
 * of them. Each exported function turns its kind of change into pairs of old and new hours, with a
 * test for the visits they apply to, and one shared function compares them. Nothing is saved here;
 * callers pass both the old and the new state.
 */
import { isBookedOn, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { visitsAhead } from '#renderer/data/visits/visitsAhead.ts'
import { appointmentPath } from '#renderer/frame/shell/navigation.ts'
import { withPracticeHours, type PracticeHours } from '#shared/lines/practiceHours.ts'
import { isWithinHours, type HoursSource, type SchedulingConfig } from '#shared/schedule/booking.ts'

import { readCalendarSettings, readPracticeHours } from './calendarSettings.ts'

export interface BookedOutside {
  text: string
  /** Opens the next of these visits. */
  path: string
}

interface Change {
  /** Whether these hours are for the visit's calendar or page. */
  isFor: (visit: ScheduleItem) => boolean
  before: SchedulingConfig
  now: SchedulingConfig
}

/** Time off isn't part of it: whoever adds some reads of its visits by day. */
const weekOf = ({ weekly_hours, timezone }: SchedulingConfig) => ({ weekly_hours, timezone })

/** The visits that lay inside the hours before the change, and don't any more. Nobody has cancelled them. */
async function bookedOutside(changes: readonly Change[]): Promise<BookedOutside | null> {
  // Compared as text, so ranges in another order count as changed too. That costs only a read of
  // the visits, as each is still checked against both weeks.
  const changed = changes.filter(
    ({ before, now }) => JSON.stringify(before.weekly_hours) !== JSON.stringify(now.weekly_hours),
  )
  const isOutside = (visit: ScheduleItem) =>
    changed.some(
      ({ isFor, before, now }) =>
        isFor(visit) &&
        isWithinHours(weekOf(before), visit.start, visit.end) &&
        !isWithinHours(weekOf(now), visit.start, visit.end),
    )
  // Unchanged hours skip reading the visits. The link leads to the next visit because the order of
  // `visitsAhead` is kept.
  const [first, ...others] = changed.length > 0 ? (await visitsAhead()).filter(isOutside) : []
  if (!first) return null
  const visits = others.length > 0 ? `${others.length + 1} visits are` : '1 visit is'
  return { text: `${visits} booked outside these hours`, path: appointmentPath(first.id, first.start) }
}

const isOnCalendar =
  (id: string) =>
  ({ lineId, calendarId }: ScheduleItem): boolean =>
    (lineId ?? calendarId) === id

/** On the calendars that follow the practice's hours. */
export async function outsidePracticeHours(
  before: PracticeHours | null,
  now: PracticeHours,
): Promise<BookedOutside | null> {
  // Calendars without booking or with hours of their own give an empty list, which `flat` drops.
  // If one calendar can't be read, the whole check fails.
  const changes = (await window.kivo.lines.list()).map(async ({ id }) => {
    const { config, hoursSource } = await readCalendarSettings(id)
    if (!config || hoursSource !== 'practice') return []
    return { isFor: isOnCalendar(id), before: withPracticeHours(config, before), now: withPracticeHours(config, now) }
  })
  return bookedOutside((await Promise.all(changes)).flat())
}

/**
 * `config` has the calendar's own hours, even while `hoursSource` is 'practice'.
 */
export interface CalendarHours {
  hoursSource: HoursSource | null
  config: SchedulingConfig
}

export async function outsideCalendarHours(
  id: string,
  before: CalendarHours,
  now: CalendarHours,
): Promise<BookedOutside | null> {
  // Read once for both sides, so that a difference can only come from the calendar's settings.
  const hours = await readPracticeHours()
  const bookable = ({ hoursSource, config }: CalendarHours) =>
    hoursSource === 'practice' ? withPracticeHours(config, hours) : config
  return bookedOutside([{ isFor: isOnCalendar(id), before: bookable(before), now: bookable(now) }])
}

/**
 * `page` is the form's name, such as “Intake”, not its id.
 */
export const outsidePageHours = (
  page: string,
  before: SchedulingConfig,
  now: SchedulingConfig,
): Promise<BookedOutside | null> => bookedOutside([{ isFor: isBookedOn(page), before, now }])
