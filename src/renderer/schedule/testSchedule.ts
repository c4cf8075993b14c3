/*
 * Builds test data from a few values: appointments and form bookings in the shape the service
 * sends, and schedule items made from such appointments. `more` is spread last, so a test can
 * override any default.
 */
import { fromAppointment, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import type { LineAppointment } from '#shared/lines/lines.ts'
import type { FormsBooking } from '#shared/schedule/schedule.ts'

/** A local time in the week of Monday, March 2, 2026. */
export const march = (day: number, hour = 0, minute = 0): number => new Date(2026, 2, day, hour, minute).getTime()

const iso = (at: number) => new Date(at).toISOString()

export const testAppointment = (id: string, start: number, end: number, more: object = {}): LineAppointment => ({
  id,
  line_id: 'front',
  starts_at: iso(start),
  ends_at: iso(end),
  status: 'booked',
  caller_name: id,
  caller_number: '+15035550142',
  action_line_id: null,
  ...more,
})

/**
 * The slot lasts half an hour, 1,800,000 ms, unless `more` sets another end.
 */
export const testBooking = (hold_id: string, start: number, more: Partial<FormsBooking> = {}): FormsBooking => ({
  hold_id,
  slot_start: iso(start),
  slot_end: iso(start + 1_800_000),
  status: 'confirmed',
  client_name: hold_id,
  client_phone: null,
  client_email: null,
  form_name: 'Intake',
  line_id: null,
  held_at: null,
  ...more,
})

/**
 * Each row is an argument list for `testAppointment`. A row that `fromAppointment` turns into
 * nothing drops out instead of leaving a gap.
 */
export const testVisits = (...rows: Parameters<typeof testAppointment>[]): ScheduleItem[] =>
  rows.flatMap((row) => fromAppointment(testAppointment(...row), 'front') ?? [])
