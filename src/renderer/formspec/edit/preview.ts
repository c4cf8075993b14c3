import type { BookingSlot } from '#renderer/formspec/booking/bookingValue.ts'
import type { FormState } from '#renderer/formspec/page/renderForm.ts'
import type { FormSpec } from '#shared/formspec/formSpec.ts'
import type { Device } from '#shared/formspec/spans.ts'
import { rangesFor, type SchedulingConfig } from '#shared/schedule/booking.ts'
import { linkedCalendarId, linkToCalendar, type BookingCalendar } from '#shared/schedule/bookingStep.ts'
import { minutesOfTime } from '#shared/time/day.ts'

import { withHeader } from './builderDocument.ts'
import { mapElements } from './elements.ts'

const SAMPLE_SLOT_MINUTES = 50

/** On a desktop the canvas takes the room that it has. */
export const CANVAS_WIDTH: Record<Device, number | null> = { desktop: null, tablet: 768, mobile: 390 }

/** From the builder's views to the renderer's states. */
export const RENDER_STATE = {
  form: 'default',
  after: 'success',
  errors: 'error',
  send_error: 'submit_error',
} satisfies Record<string, FormState>

type Calendars = readonly BookingCalendar[] | null
type Linkable = Parameters<typeof linkedCalendarId>[0]

const calendarOf = (config: Linkable, calendars: Calendars) =>
  calendars?.find(({ lineId }) => lineId === linkedCalendarId(config))

export const bookingOff = (config: Linkable, calendars: Calendars): boolean =>
  calendarOf(config, calendars)?.enabled === false

/** The form as clients would get it: with its header, and with the current settings of its linked calendars. */
export const previewSpec = (spec: FormSpec, title: string, intro: string, calendars: Calendars): FormSpec =>
  mapElements(withHeader(spec, title, intro), (element) => {
    if (element.type !== 'scheduling') return element
    const calendar = calendarOf(element.scheduling_config, calendars)
    return calendar ? { ...element, scheduling_config: linkToCalendar(element.scheduling_config, calendar) } : element
  })

type SampleHours = Pick<SchedulingConfig, 'weekly_hours' | 'slot_duration_minutes' | 'buffer_minutes'>

/** Made-up free times for the canvas. Every third is left out, so that the day looks partly booked. */
export function sampleSlots(config: SampleHours, day: string, max = 8): BookingSlot[] {
  const noon = new Date(`${day}T12:00:00`)
  const length = config.slot_duration_minutes > 0 ? config.slot_duration_minutes : SAMPLE_SLOT_MINUTES
  const step = length + (config.buffer_minutes > 0 ? config.buffer_minutes : 0)
  const instant = (minutes: number) => new Date(new Date(noon).setHours(0, minutes)).toISOString()

  const starts: number[] = []
  for (const { start_time, end_time } of rangesFor(config, noon.getDay())) {
    for (let start = minutesOfTime(start_time); start + length <= minutesOfTime(end_time); start += step)
      starts.push(start)
  }
  return starts
    .filter((_start, index) => index % 3 !== 1)
    .slice(0, max)
    .map((start) => ({ start: instant(start), end: instant(start + length), available: true }))
}
