/*
 * Reads, changes and previews the booking settings kept in a line's fields. Open times follow
 * either the line's own weekly hours or, where hours_source is 'practice', the practice's hours
 * laid over those settings. Requests pass through bookableSettings before times are worked out,
 * while the reading and patching routes show the line's own stored settings. Enabling a calendar
 * gives it a form id and a first set of settings.
 */
import { randomUUID } from 'node:crypto'

import { schedulingConfigFrom, SHORT_DAY, validTz, type SchedulingConfig } from '#shared/schedule/booking.ts'
import { validHours, weeklyHoursLine } from '#shared/schedule/bookingStep.ts'
import { isDay } from '#shared/time/day.ts'
import { listOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'
import { practiceHoursOf } from '#standin/lineControls.ts'
import { ofLine, ofLineAsAdmin, setFields, type Line } from '#standin/lines.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import type { World } from '#standin/world.ts'

import { nextOpenTimes, openTimesOn } from './openTimes.ts'
import { FIRST_SETTINGS, settingsOf } from './records.ts'

function practiceHours(world: World, { practiceId }: Line) {
  const { weekly, timezone, closed_days } = recordOf(practiceHoursOf(world, practiceId))
  if (!weekly) return null
  // The position in SHORT_DAY becomes the day number. A day with two ranges, such as 09:00 to
  // 12:00 and 13:00 to 17:00, gives two entries, and a day without ranges gives none.
  const weekly_hours = SHORT_DAY.flatMap((name, day) =>
    listOf(recordOf(weekly)[name.toLowerCase()])
      .map(recordOf)
      .map(({ start, end }) => ({ day, start_time: textOf(start), end_time: textOf(end) })),
  )
  const closed = listOf(closed_days).map((closedDay) => textOf(recordOf(closedDay).date))
  return { weekly_hours, timezone: textOrNull(timezone) ?? 'America/Chicago', closed }
}

/** The settings that open times follow: with the practice's hours where the calendar keeps those. */
export function bookableSettings(world: World, line: Line | undefined): SchedulingConfig | null {
  const settings = settingsOf(line)
  const practice = line?.fields?.hours_source === 'practice' && practiceHours(world, line)
  // This is falsy both when the calendar keeps its own hours and when the practice has no weekly
  // hours; either way the line's own settings stand.
  if (!settings || !practice) return settings
  const { closed, ...hours } = practice
  // The practice's weekly hours and time zone replace the line's, while slot length, buffer and
  // booking window stay the line's own. Closed days are added to the line's blocked dates, so
  // neither list hides the other.
  return { ...settings, ...hours, blocked_dates: [...closed, ...(settings.blocked_dates ?? [])] }
}

/**
 * Can be called again on an enabled line: an existing form id and stored settings are kept. The
 * settings passed in win over both stored and first ones, so { slot_duration_minutes: 30 } on a
 * new line gives 30-minute slots with the default 15-minute buffer.
 */
export function enableBooking(line: Line, settings: Partial<SchedulingConfig> = {}): string {
  const form_id = textOf(line.fields?.booking_form_id) || randomUUID()
  const scheduling = { ...(settingsOf(line) ?? FIRST_SETTINGS), ...settings }
  setFields(line, { booking_enabled: true, booking_form_id: form_id, scheduling })
  return form_id
}

/** A line's booking calendar: its settings and its open times. */
export function calendarRoutes(world: World): Routes {
  return {
    'GET /lines/:id/scheduling': ofLine(world, (line) => {
      const practice = practiceHours(world, line)
      return ok({
        data: settingsOf(line),
        form_id: line.fields?.booking_form_id,
        enabled: line.fields?.booking_enabled === true,
        notify_line_id: line.fields?.notify_line_id ?? null,
        hours_source: line.fields?.hours_source ?? 'own',
        practice_hours_summary: practice && weeklyHoursLine(practice.weekly_hours),
        booking_pages_link: true,
      })
    }),
    'PATCH /lines/:id/scheduling': ofLineAsAdmin(world, (line, { body }) => {
      // These three are fields of the line itself; what remains is merged into its scheduling
      // settings.
      const { enabled, notify_line_id, hours_source, ...settings } = recordOf(body)
      // Both checks come before the first setFields, so a refused patch changes nothing. An empty
      // list of hours skips the check and can be stored.
      if (listOf(settings.weekly_hours).length > 0 && !validHours(settings.weekly_hours))
        return refuse(422, 'INVALID_HOURS', {}, 'Check the weekly hours.')
      if ('timezone' in settings && !validTz(settings.timezone)) return refuse(422, 'INVALID_TIMEZONE')
      if (enabled !== undefined) setFields(line, { booking_enabled: enabled === true })
      if (notify_line_id !== undefined) setFields(line, { notify_line_id })
      if (hours_source !== undefined) setFields(line, { hours_source })
      if ('video_link' in settings) settings.modality_options = settings.video_link ? ['in_person', 'virtual'] : []
      // The merge is shallow: a patch with weekly_hours replaces the whole week, not single days.
      setFields(line, { scheduling: { ...settingsOf(line), ...settings } })
      return ok({ ok: true, data: settingsOf(line) })
    }),
    'POST /lines/:id/scheduling/enable': ofLineAsAdmin(world, (line) => ok({ ok: true, form_id: enableBooking(line) })),
    'POST /lines/:id/scheduling/preview': ofLine(world, (line, { body }) => {
      // The body is laid over the settings in force, the practice's hours included, and nothing is
      // stored, so unsaved edits can be tried out.
      const draft = schedulingConfigFrom({ ...(bookableSettings(world, line) ?? FIRST_SETTINGS), ...recordOf(body) })
      return ok({ data: { times: nextOpenTimes(world, line.id, draft) } })
    }),
    'GET /lines/:id/scheduling/open-times': ofLine(world, (line, { query }) => {
      const [settings, day] = [bookableSettings(world, line), query.get('date') ?? '']
      if (!settings) return refuse(404, 'NO_CALENDAR')
      return isDay(day) ? ok({ data: openTimesOn(world, line.id, settings, day) }) : refuse(422, 'INVALID_DATE')
    }),
  }
}
