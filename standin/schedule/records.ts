/*
 * Holds the bookings and waitlist entries of the world and the lookups that other scheduling code
 * shares. A calendar is named by a line's id or, for a booking page with its own hours, by a
 * form's id, and bookedTimes brings both kinds of booking into one shape. Booking and joining the
 * waitlist seal the client's details to the line where there is one. Joining also signals the
 * practice, after the entry is stored.
 */
import { randomUUID } from 'node:crypto'

import { schedulingConfigFrom, type SchedulingConfig } from '#shared/schedule/booking.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { isRecordObject } from '#shared/values/read.ts'
import { phoneHash, sealedToLine } from '#standin/envelopes.ts'
import { hostedForms } from '#standin/forms/formRecords.ts'
import { lineRecords, linesWithFeed, type Line } from '#standin/lines.ts'
import { timestamp, type World } from '#standin/world.ts'

/** A booked time. Its caller came sealed to the line's key, and stays so. */
export interface Appointment extends Record<string, unknown> {
  id: string
  line_id: string
  starts_at: string
  ends_at: string
  /**
   * A cancelled visit stays in the list but no longer takes up time, since bookedTimes picks
   * 'booked' ones.
   */
  status: 'booked' | 'cancelled'
  contact_hash: string
}

/** A time booked on a booking page that keeps hours of its own. */
interface PageBooking extends Record<string, unknown> {
  hold_id: string
  form_id: string
  slot_start: string
  slot_end: string
  /**
   * Only 'confirmed' takes up time on the page's calendar.
   */
  status: string
}

export interface Waiting extends Record<string, unknown> {
  id: string
  /** Null for someone who waits on a booking page's own calendar. */
  line_id: string | null
  /**
   * Names the calendar when line_id is null; without either, the entry can't be traced to a
   * practice.
   */
  form_id?: string
  /**
   * An offer turns 'waiting' into 'offered' and leaves the entry on the list until it is removed.
   */
  status: 'waiting' | 'offered'
  contact_hash: string
  /** Known to the service only for someone who joined on a booking page. */
  client_phone?: string
  client_email?: string
}

interface Client {
  from_number: string
  name?: string
}

export const FIRST_SETTINGS: SchedulingConfig = {
  timezone: 'America/Los_Angeles',
  slot_duration_minutes: 45,
  buffer_minutes: 15,
  advance_days_min: 1,
  advance_days_max: 30,
  weekly_hours: [1, 2, 3, 4, 5].map((day) => ({ day, start_time: '09:00', end_time: '17:00' })),
}

/**
 * This list and the next two are changed in place by push and splice, so callers need the stored
 * array itself, not a filtered result.
 */
export const appointments = (world: World) => world.feature<Appointment[]>('appointments', () => [])
export const pageBookings = (world: World) => world.feature<PageBooking[]>('pageBookings', () => [])
export const waitlist = (world: World) => world.feature<Waiting[]>('waitlist', () => [])

export const lineById = (world: World, lineId: unknown) => lineRecords(world).find(({ id }) => id === lineId)

/** A calendar belongs to a line, or else to a booking page. */
interface OnCalendar {
  line_id?: unknown
  form_id?: unknown
}

/**
 * The line wins where both ids are set; a null line_id falls through to the form.
 */
export const calendarIdOf = ({ line_id, form_id }: OnCalendar) => line_id ?? form_id

/**
 * Gives undefined when no line or form matches, so ofPractice then rejects the row for any
 * practice.
 */
export function practiceIdOf(world: World, { line_id, form_id }: OnCalendar): string | undefined {
  return (
    line_id
      ? linesWithFeed(world).find(({ id }) => id === line_id)
      : hostedForms(world).find((one) => one.form_id === form_id)
  )?.practiceId
}

export const ofPractice = (world: World, practiceId: string) => (row: OnCalendar) =>
  practiceIdOf(world, row) === practiceId

/** The live visits of a line's or a booking page's calendar. */
export const bookedTimes = (world: World, calendarId: string) => [
  ...appointments(world).filter((one) => one.line_id === calendarId && one.status === 'booked'),
  ...pageBookings(world)
    .filter((one) => one.form_id === calendarId && one.status === 'confirmed')
    .map(({ slot_start, slot_end }) => ({ starts_at: slot_start, ends_at: slot_end })),
]

/**
 * Null means that the line has no stored settings. Callers decide what that means: some refuse the
 * request, others fall back to FIRST_SETTINGS.
 */
export const settingsOf = (line: Line | undefined): SchedulingConfig | null =>
  isRecordObject(line?.fields?.scheduling) ? schedulingConfigFrom(line.fields.scheduling) : null

/**
 * Name and number go into the sealed text; beside it stands only a hash of the number, not the
 * number itself.
 */
function sealedClient(world: World, lineId: string, client: Client) {
  const { ciphertext_b64: contact_sealed_b64, key_version } = sealedToLine(world, lineId, client)
  return { contact_sealed_b64, key_version, contact_hash: phoneHash(client.from_number) }
}

/**
 * Sends nothing when the calendar has no known practice or its list is empty. The count covers
 * entries still waiting, so one waiting and two offered give 1, and a list of offered entries
 * alone still sends a signal, with 0.
 */
export function tellOfWaitlist(world: World, on: OnCalendar, event: 'opening' | 'joined', slot_start?: string): void {
  const [practiceId, line_id] = [practiceIdOf(world, on), on.line_id ?? null]
  const listed = waitlist(world).filter((one) => calendarIdOf(one) === calendarIdOf(on))
  const waiting = listed.filter(({ status }) => status === 'waiting').length
  const frame = { type: 'envelope:new', content_type: 'scheduling_waitlist', line_id, event, slot_start, waiting }
  if (practiceId && listed.length > 0) world.signal({ ...frame, envelope_id: randomUUID() }, { practiceId })
}

/** Without `more`, a caller who asked the AI receptionist. */
export function joinWaitlist(
  world: World,
  line_id: string | null,
  client: Client,
  more: Partial<Waiting> = {},
): Waiting {
  // Without a line there is no key to seal to, so only the hash is kept unless `more` brings
  // contact details. `more` is spread last and can replace any of the defaults, source and status
  // included.
  const entry: Waiting = {
    id: randomUUID(),
    line_id,
    status: 'waiting',
    source: 'ai_receptionist',
    created_at: timestamp(world),
    ...(line_id ? sealedClient(world, line_id, client) : { contact_hash: phoneHash(client.from_number) }),
    ...more,
  }
  // The entry goes in before the signal, so that the count in the signal includes it.
  waitlist(world).push(entry)
  tellOfWaitlist(world, entry, 'joined')
  return entry
}

/** Without `more`, a client on the booking page. Doesn't check that the time is open. */
export function book(world: World, lineId: string, starts_at: string, caller: Client, more: Partial<Appointment> = {}) {
  const created_at = timestamp(world)
  // The end follows the line's own slot length, or 45 minutes where it has no settings: 15:00
  // gives 15:45. bookableSettings isn't needed here, because a practice's hours don't change the
  // slot length.
  const { slot_duration_minutes } = settingsOf(lineById(world, lineId)) ?? FIRST_SETTINGS
  const appointment: Appointment = {
    id: randomUUID(),
    line_id: lineId,
    starts_at,
    ends_at: new Date(Date.parse(starts_at) + slot_duration_minutes * MINUTE_MS).toISOString(),
    status: 'booked',
    source: 'form_submission',
    created_at,
    updated_at: created_at,
    ...sealedClient(world, lineId, caller),
    from_hash: phoneHash(caller.from_number),
    ...more,
  }
  appointments(world).push(appointment)
  return appointment
}
