import { isClosedDay, isClosedOn } from '#shared/lines/lineRouting.ts'
import { isOpenOn, isWithinHours, schedulingConfigFrom } from '#shared/schedule/booking.ts'
import { linkedCalendarId } from '#shared/schedule/bookingStep.ts'
import { datesBetween, dayOf, MINUTE_MS } from '#shared/time/day.ts'

import { readBookingForms, type Bookable } from './bookingForms.ts'
import { createBookableReader, readPracticeHours } from './calendarSettings.ts'

/**
 * Whether a client could book that time now, or any up to `until`: the day may be closed, or the time taken. Whoever offers a
 * time asks first. Null if that can't be read, because the line was removed or is hidden from the person.
 */
export async function isTimeOpen(on: Bookable, at: number, until = at): Promise<boolean | null> {
  if ('form_id' in on) return isOpenOnPage(on.form_id, at, until)
  if (!(await window.kivo.lines.list()).some(({ id }) => id === on.line_id)) return null
  const readBookable = createBookableReader()
  const { config, enabled } = await readBookable(on.line_id)
  if (!config || !enabled) return false
  const days = datesBetween({ from: dayOf(at, config.timezone), to: dayOf(until, config.timezone) })
  const times = await Promise.all(days.map((day) => window.kivo.schedule.openTimes(on.line_id, day)))
  const isMeant = (start: number) => start >= at && start <= until
  return times
    .flatMap((day) => (day && !day.closed ? day.slots : []))
    .some(({ start, available }) => available && isMeant(Date.parse(start)))
}

/** Of a page with hours of its own, only the service knows what is taken. */
async function isOpenOnPage(formId: string, at: number, until: number): Promise<boolean | null> {
  const page = (await readBookingForms()).find(({ form_id }) => form_id === formId)
  if (!page) return false
  const lineId = linkedCalendarId(page.settings)
  if (lineId) return isTimeOpen({ line_id: lineId }, at, until)
  const config = schedulingConfigFrom(page.settings)
  const hours = await readPracticeHours()
  if (until > at)
    return datesBetween({ from: dayOf(at, config.timezone), to: dayOf(until, config.timezone) }).some(
      (day) => isOpenOn(config, day) && !(hours && isClosedOn(hours, day)),
    )
  return isWithinHours(config, at, at + config.slot_duration_minutes * MINUTE_MS) && !(hours && isClosedDay(hours, at))
}
