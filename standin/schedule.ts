/*
 * Keeps a booking calendar for each line: its settings live in the line's fields, while
 * appointments and waitlist entries sit in lists shared by all lines. A client's name and number
 * are sealed to the line before a row is stored, with a hash of the number beside them. Open times
 * are never stored but worked out from the settings and the booked rows. Rows carry only a line
 * id, so a practice's rows are found through its lines.
 */
import { randomUUID } from 'node:crypto'

import { DAY_MS, MINUTE_MS } from '#shared/day.ts'
import { recordOf, textOf } from '#shared/read.ts'

import { phoneHash, sealedToLine } from './envelopes.ts'
import { lineRecords, ofLine, ofLineAsAdmin, setFields, type Line } from './lines.ts'
import { ok, refuse, type Routes } from './router.ts'
import { signedIn, timestamp, type World } from './world.ts'

/** A booked time. Its caller came sealed to the line's key, and stays so. */
interface Appointment extends Record<string, unknown> {
  id: string
  line_id: string
  starts_at: string
  ends_at: string
  status: 'booked' | 'cancelled'
  contact_hash: string
}

interface WaitlistEntry extends Record<string, unknown> {
  line_id: string
  status: 'waiting' | 'offered'
  contact_hash: string
}

interface Client {
  from_number: string
  name: string
}

interface Hours {
  /** 0 is Sunday. */
  day: number
  start_time: string
  end_time: string
}

/**
 * Stored when a calendar is enabled without settings, and also fills the gaps when open times are
 * worked out. The weekly hours run from Monday to Friday.
 */
const FIRST_SETTINGS = {
  timezone: 'America/Los_Angeles',
  slot_duration_minutes: 45,
  buffer_minutes: 15,
  advance_days_min: 1,
  advance_days_max: 30,
  weekly_hours: [1, 2, 3, 4, 5].map((day) => ({ day, start_time: '09:00', end_time: '17:00' })),
}

export const appointments = (world: World) => world.feature<Appointment[]>('appointments', () => [])
export const waitlist = (world: World) => world.feature<WaitlistEntry[]>('waitlist', () => [])

/**
 * The hash comes from the number alone, exactly as given, so the name has no part in it.
 */
function sealedClient(world: World, lineId: string, client: Client) {
  const { ciphertext_b64: contact_sealed_b64, key_version } = sealedToLine(world, lineId, client)
  return { contact_sealed_b64, key_version, contact_hash: phoneHash(client.from_number) }
}

export function joinWaitlist(world: World, line_id: string, client: Client): void {
  waitlist(world).push({ id: randomUUID(), line_id, status: 'waiting', ...sealedClient(world, line_id, client) })
}

/** What a client does on the booking page: whoever books, and under which number, is sealed to the line. */
export function book(world: World, lineId: string, starts_at: string, caller: Client) {
  // Read once, so that a new appointment has equal creation and update times.
  const created_at = timestamp(world)
  const appointment: Appointment = {
    id: randomUUID(),
    line_id: lineId,
    starts_at,
    ends_at: new Date(Date.parse(starts_at) + FIRST_SETTINGS.slot_duration_minutes * MINUTE_MS).toISOString(),
    status: 'booked',
    source: 'booking_page',
    created_at,
    updated_at: created_at,
    ...sealedClient(world, lineId, caller),
  }
  appointments(world).push(appointment)
  return appointment
}

/** The next times that a caller would be offered. */
function openTimes(world: World, lineId: string, settings: Record<string, unknown>, count = 6): string[] {
  const { timezone, slot_duration_minutes, buffer_minutes, advance_days_min, advance_days_max, weekly_hours } = {
    ...FIRST_SETTINGS,
    ...settings,
  }
  // The distance between two starts, not the length of a visit: 45 minutes plus a buffer of 15
  // gives a start every hour.
  const step = (Number(slot_duration_minutes) + Number(buffer_minutes)) * MINUTE_MS
  // Cancelled appointments are left out, which opens their times again.
  const taken = appointments(world).filter((one) => one.line_id === lineId && one.status === 'booked')
  const times: string[] = []
  // Counts days from today, both limits included: a minimum of 1 begins tomorrow. The search ends
  // early once enough times are found.
  for (let day = Number(advance_days_min); day <= Number(advance_days_max) && times.length < count; day += 1) {
    const midnight = midnightIn(String(timezone), world.now() + day * DAY_MS)
    for (const { day: weekday, start_time, end_time } of weekly_hours as Hours[]) {
      if (weekday !== midnight.weekday) continue
      // The latest start that still ends within the hours. The buffer may run past closing: with
      // hours until 17:00 and visits of 45 minutes this is 16:15, so hourly starts from 09:00 end
      // at 16:00.
      const last = midnight.at + minutesOf(end_time) * MINUTE_MS - Number(slot_duration_minutes) * MINUTE_MS
      for (let at = midnight.at + minutesOf(start_time) * MINUTE_MS; at <= last && times.length < count; at += step) {
        // Two spans overlap when each starts before the other ends, and here the offered one
        // includes its buffer. With hourly steps, a visit from 10:30 to 11:15 blocks both 10:00
        // and 11:00, while 12:00 stays free.
        const free = !taken.some((one) => Date.parse(one.starts_at) < at + step && Date.parse(one.ends_at) > at)
        // Matters when the minimum is 0 days, as today's hours may have begun already.
        if (free && at > world.now()) times.push(new Date(at).toISOString())
      }
    }
  }
  return times
}

/**
 * Expects two digits for the hour, as the cuts are at fixed places: "09:30" gives 9 * 60 + 30 =
 * 570.
 */
const minutesOf = (time: string) => Number(time.slice(0, 2)) * 60 + Number(time.slice(3))

/** The start of a moment's day on the clock of a zone. */
function midnightIn(timeZone: string, moment: number): { at: number; weekday: number } {
  // With `h23` midnight reads as hour 0; read as 24, it would put the start a whole day too early.
  const clock = new Intl.DateTimeFormat('en-US', {
    timeZone,
    hourCycle: 'h23',
    weekday: 'short',
    hour: 'numeric',
    minute: 'numeric',
  })
  const parts = Object.fromEntries(clock.formatToParts(moment).map(({ type, value }) => [type, value]))
  // The clock shows no seconds, so the remainder of the minute is added: at 14:30:20 this is 870
  // minutes and 20 seconds.
  const passed = (Number(parts.hour) * 60 + Number(parts.minute)) * MINUTE_MS + (moment % MINUTE_MS)
  return {
    at: moment - passed,
    weekday: ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'].indexOf(parts.weekday ?? ''),
  }
}

/** Both ends come as days or as moments; a day lasts until its end. */
function appointmentsIn(world: World, query: URLSearchParams): Appointment[] {
  // A missing or unreadable start gives NaN, which becomes 0 and so sets no limit for any time
  // since 1970.
  const from = Date.parse(query.get('from') ?? '') || 0
  const until = query.get('to') ?? ''
  // Ten characters mean a plain day, which parses as its midnight in UTC; adding a day takes in
  // all of it. A moment is used as it is, and a missing end becomes Infinity. The end itself is
  // excluded.
  const to = (Date.parse(until) || Infinity) + (until.length === 10 ? DAY_MS : 0)
  return appointments(world).filter(({ starts_at }) => Date.parse(starts_at) >= from && Date.parse(starts_at) < to)
}

/** A line's booking calendar. */
export function scheduleRoutes(world: World): Routes {
  const settingsOf = (line: Line) => line.fields?.scheduling as Record<string, unknown> | undefined
  // A row whose line is no longer in the list belongs to no practice and drops out.
  const ofPractice = (practiceId: string) => (row: { line_id: string }) =>
    lineRecords(world).some((line) => line.id === row.line_id && line.practiceId === practiceId)

  return {
    'GET /lines/:id/scheduling': ofLine(world, (line) =>
      ok({
        data: settingsOf(line) ?? null,
        form_id: line.fields?.booking_form_id,
        enabled: line.fields?.booking_enabled === true,
        notify_line_id: line.fields?.notify_line_id ?? null,
        hours_source: line.fields?.hours_source ?? 'own',
        practice_hours_summary: null,
      }),
    ),
    'PATCH /lines/:id/scheduling': ofLineAsAdmin(world, (line, { body }) => {
      // Takes out the values that are fields of the line itself; whatever remains is treated as
      // calendar settings.
      const { enabled, notify_line_id, hours_source, ...settings } = recordOf(body)
      if (enabled !== undefined) setFields(line, { booking_enabled: enabled === true })
      // Tests for undefined, not for null, so a null that was sent is passed on while an absent
      // key changes nothing.
      if (notify_line_id !== undefined) setFields(line, { notify_line_id })
      if (hours_source !== undefined) setFields(line, { hours_source })
      // Merges only the top level: new `weekly_hours` replace the whole week, and settings not
      // sent are kept.
      setFields(line, { scheduling: { ...settingsOf(line), ...settings } })
      return ok({ ok: true, data: settingsOf(line) })
    }),
    'POST /lines/:id/scheduling/enable': ofLineAsAdmin(world, (line) => {
      // Enabling again keeps the form id and the settings, so a calendar that was switched off
      // comes back as it was.
      const form_id = textOf(line.fields?.booking_form_id) || randomUUID()
      setFields(line, {
        booking_enabled: true,
        booking_form_id: form_id,
        scheduling: settingsOf(line) ?? FIRST_SETTINGS,
      })
      return ok({ ok: true, form_id })
    }),
    'POST /lines/:id/scheduling/preview': ofLine(world, (line, { body }) =>
      ok({ data: { times: openTimes(world, line.id, { ...settingsOf(line), ...recordOf(body) }) } }),
    ),

    'GET /lines/:id/scheduling/appointments': ofLine(world, (line, { query }) => {
      return ok({ data: appointmentsIn(world, query).filter((one) => one.line_id === line.id) })
    }),
    'GET /scheduling/bookings': signedIn(world, ({ query }, { practiceId }) =>
      ok({ bookings: appointmentsIn(world, query).filter(ofPractice(practiceId)) }),
    ),
    'GET /scheduling/waitlist': signedIn(world, (_request, { practiceId }) =>
      ok({ entries: waitlist(world).filter(ofPractice(practiceId)) }),
    ),
    'POST /scheduling/appointments/:appointment/cancel': signedIn(world, ({ params, body }) => {
      const appointment = appointments(world).find((one) => one.id === params.appointment)
      if (!appointment) return refuse(404, 'APPOINTMENT_NOT_FOUND')
      // A second cancellation is turned away, which keeps the time of the first.
      if (appointment.status === 'cancelled') return refuse(409, 'ALREADY_CANCELLED')
      const cancelled_at = timestamp(world)
      Object.assign(appointment, { status: 'cancelled', cancelled_at, updated_at: cancelled_at, ...recordOf(body) })
      return ok()
    }),
  }
}
