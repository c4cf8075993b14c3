import { isClosedDay } from '#shared/lines/lineRouting.ts'
import { isWithinHours, schedulingConfigFrom } from '#shared/schedule/booking.ts'
import { linkedCalendarId } from '#shared/schedule/bookingStep.ts'
import { dayOf, MINUTE_MS } from '#shared/time/day.ts'

import { readBookingForms, type Bookable } from './bookingForms.ts'
import { createBookableReader, readPracticeHours } from './calendarSettings.ts'

/** Whether a client could book that time now: the day may be closed, or the time taken. Whoever offers a time asks first. */
export async function isTimeOpen(on: Bookable, at: number): Promise<boolean> {
  if ('form_id' in on) return isOpenOnPage(on.form_id, at)
  // The calendar of a line that was removed can't be read.
  if (!(await window.kivo.lines.list()).some(({ id }) => id === on.line_id)) return false
  const readBookable = createBookableReader()
  const { config, enabled } = await readBookable(on.line_id)
  const times = config && enabled && (await window.kivo.schedule.openTimes(on.line_id, dayOf(at, config.timezone)))
  return !!times && !times.closed && times.slots.some(({ start, available }) => available && Date.parse(start) === at)
}

/** Of a page with hours of its own, only the service knows what is taken. */
async function isOpenOnPage(formId: string, at: number): Promise<boolean> {
  const page = (await readBookingForms()).find(({ form_id }) => form_id === formId)
  if (!page) return false
  const lineId = linkedCalendarId(page.settings)
  if (lineId) return isTimeOpen({ line_id: lineId }, at)
  const config = schedulingConfigFrom(page.settings)
  const hours = await readPracticeHours()
  return isWithinHours(config, at, at + config.slot_duration_minutes * MINUTE_MS) && !(hours && isClosedDay(hours, at))
}
