// A form's booking step: open times, ten-minute holds, and the booking that a submission confirms.
import { randomUUID } from 'node:crypto'

import { capacityOf, schedulingConfigFrom } from '#shared/booking.ts'
import { addDay, dayOf, isDay, MINUTE_MS } from '#shared/day.ts'
import { toE164Number } from '#shared/phone.ts'
import { listOf, recordOf, textOf } from '#shared/read.ts'
import { publishedForm } from '#standin/forms/formRecords.ts'
import { lineRecords } from '#standin/lines.ts'
import { ok, refuse, type Answer, type Request, type Routes } from '#standin/router.ts'
import { bookableSettings } from '#standin/schedule/calendars.ts'
import { openTimesOn } from '#standin/schedule/openTimes.ts'
import { appointments, book, joinWaitlist } from '#standin/schedule/records.ts'
import type { World } from '#standin/world.ts'

import type { BookingRequest } from './contract.ts'

const HOLD_MS = 10 * MINUTE_MS
const MAX_RANGE_DAYS = 30

interface Hold {
  hold_id: string
  line_id: string
  start: string
  expires_at: string
}

const holds = (world: World) => world.feature<Hold[]>('slotHolds', () => [])

function dropHold(world: World, holdId: unknown) {
  const index = holds(world).findIndex(({ hold_id }) => hold_id === holdId)
  if (index >= 0) holds(world).splice(index, 1)
}

/** A step with hours of its own books into the practice's first line here, which keeps one calendar for both. */
function calendarOf(world: World, formId: string, elementId: unknown) {
  const form = publishedForm(world, formId)
  const step = listOf(recordOf(form?.form_spec).elements)
    .map(recordOf)
    .find(({ id, type }) => id === elementId && type === 'scheduling')
  const own = schedulingConfigFrom(recordOf(step?.scheduling_config))
  const line = lineRecords(world).find(
    ({ id, practiceId }) => practiceId === form?.practiceId && id === (own.calendar_line_id ?? id),
  )
  if (!step || !line) return null
  return { lineId: line.id, settings: (own.calendar_line_id && bookableSettings(world, line)) || own }
}

type Calendar = NonNullable<ReturnType<typeof calendarOf>>

/** `day` is the practice's. Someone else's hold takes a place as a booking does. */
function slotsOn(world: World, { lineId, settings }: Calendar, day: string, ownHold?: unknown) {
  const capacity = capacityOf(settings)
  const held = holds(world).filter(
    (one) => one.line_id === lineId && one.hold_id !== ownHold && Date.parse(one.expires_at) > world.now(),
  )
  const booked = appointments(world).filter((one) => one.line_id === lineId && one.status === 'booked')
  const taken = [...held.map(({ start }) => start), ...booked.map(({ starts_at }) => starts_at)].map(Date.parse)
  return openTimesOn(world, lineId, settings, day).slots.map(({ start, end, available }) => {
    const slots_remaining = capacity - taken.filter((at) => at === Date.parse(start)).length
    return { start, end, capacity, slots_remaining, available: available && slots_remaining > 0 }
  })
}

function isOpen(world: World, calendar: Calendar, start: unknown, ownHold?: unknown): boolean {
  const day = dayOf(Date.parse(textOf(start)), calendar.settings.timezone)
  return isDay(day) && slotsOn(world, calendar, day, ownHold).some((slot) => slot.start === start && slot.available)
}

/** A lapsed hold does no harm while the time is still free. */
export function canBook(world: World, formId: string, { element_id, choice }: BookingRequest): boolean {
  const calendar = calendarOf(world, formId, element_id)
  return calendar !== null && (choice.waitlist === true || isOpen(world, calendar, choice.slot_start, choice.hold_id))
}

export function confirmBooking(
  world: World,
  formId: string,
  { element_id, choice, client }: BookingRequest,
  submission_id: string,
): void {
  const calendar = calendarOf(world, formId, element_id)
  if (!calendar) return
  const caller = { name: client.name, from_number: toE164Number(client.phone) ?? '' }
  const origin = { form_id: formId, submission_id, clinician_sub: choice.clinician_sub, modality: choice.modality }
  dropHold(world, choice.hold_id)
  if (choice.waitlist === true) {
    joinWaitlist(world, calendar.lineId, caller, {
      ...origin,
      source: 'booking_page',
      client_phone: caller.from_number,
      date: choice.waitlist_date,
    })
  } else {
    const start = textOf(choice.slot_start)
    const ends_at = new Date(Date.parse(start) + calendar.settings.slot_duration_minutes * MINUTE_MS).toISOString()
    book(world, calendar.lineId, start, caller, { ...origin, ends_at })
  }
}

export function formBookingRoutes(world: World): Routes {
  const ofStep = (handler: (calendar: Calendar, request: Request) => Answer) => (request: Request) => {
    const calendar = calendarOf(world, request.params.id ?? '', request.params.step)
    return calendar ? handler(calendar, request) : refuse(404, 'NO_CALENDAR')
  }

  return {
    'GET /client/:id/steps/:step/slots': ofStep((calendar, { query }) => {
      const [from, to, zone] = [query.get('from') ?? '', query.get('to') ?? '', query.get('zone') ?? undefined]
      if (!isDay(from) || !isDay(to) || to >= addDay(from, MAX_RANGE_DAYS)) return refuse(422, 'INVALID_RANGE')
      // The range is in the client's days, which may begin on the practice's day before or end on the day after.
      const slots = []
      for (let day = addDay(from, -1); day <= addDay(to); day = addDay(day))
        slots.push(...slotsOn(world, calendar, day))
      return ok(
        slots.filter(({ start }) => dayOf(Date.parse(start), zone) >= from && dayOf(Date.parse(start), zone) <= to),
      )
    }),
    'GET /client/:id/steps/:step/clinicians': ofStep(({ settings }) =>
      ok(
        world.records.people
          .filter(({ sub }) => settings.clinician_subs?.includes(sub))
          .map(({ sub, firstName, lastName }) => ({ sub, name: `${firstName} ${lastName}` })),
      ),
    ),
    'POST /client/:id/steps/:step/holds': ofStep((calendar, { body }) => {
      const start = textOf(recordOf(body).start)
      if (!isOpen(world, calendar, start)) return refuse(409, 'SLOT_TAKEN')
      const hold = { hold_id: randomUUID(), expires_at: new Date(world.now() + HOLD_MS).toISOString() }
      holds(world).push({ ...hold, line_id: calendar.lineId, start })
      return ok(hold)
    }),
    'DELETE /client/:id/holds/:hold': ({ params }) => {
      dropHold(world, params.hold)
      return ok()
    },
  }
}
