// A form's booking step: open times, ten-minute holds, and the booking that a submission confirms.
import { randomUUID } from 'node:crypto'

import { toE164Number } from '#shared/clients/phone.ts'
import { capacityOf, schedulingConfigFrom } from '#shared/schedule/booking.ts'
import { addDay, dayOf, isDay, MINUTE_MS } from '#shared/time/day.ts'
import { listOf, recordOf, textOf } from '#shared/values/read.ts'
import { hostedForms, publishedForm } from '#standin/forms/formRecords.ts'
import { lineRecords } from '#standin/lines.ts'
import { ok, refuse, type Answer, type Request, type Routes } from '#standin/router.ts'
import { bookOnPage } from '#standin/schedule/bookingPages.ts'
import { bookableSettings } from '#standin/schedule/calendars.ts'
import { openTimesOn } from '#standin/schedule/openTimes.ts'
import { book, bookedTimes, joinWaitlist } from '#standin/schedule/records.ts'
import type { World } from '#standin/world.ts'

import type { BookingRequest } from './contract.ts'

const HOLD_MS = 10 * MINUTE_MS
const MAX_RANGE_DAYS = 30

/**
 * A time kept for one client while the form is filled in. calendarId is a line's id or, for a
 * calendar without a line, the form's id. Lapsed holds may stay in the list, so readers must
 * compare expires_at with the world's clock.
 */
interface Hold {
  hold_id: string
  calendarId: string
  start: string
  expires_at: string
}

const holds = (world: World) => world.feature<Hold[]>('slotHolds', () => [])

function dropHold(world: World, holdId: unknown) {
  const index = holds(world).findIndex(({ hold_id }) => hold_id === holdId)
  // An unknown or missing id must stop here: splice with -1 would remove the last hold in the
  // list, which belongs to someone else.
  if (index >= 0) holds(world).splice(index, 1)
}

/** A step books into the line's calendar that it names, or else keeps a calendar of its own under the form's id. */
function calendarOf(world: World, formId: string, elementId: unknown) {
  // Form, step and line are looked up afresh on each call. A form that isn't published has no
  // steps here and so no calendar.
  const form = publishedForm(world, formId)
  const step = listOf(recordOf(form?.form_spec).elements)
    .map(recordOf)
    .find(({ id, type }) => id === elementId && type === 'scheduling')
  const own = schedulingConfigFrom(recordOf(step?.scheduling_config))
  // The line must belong to the form's practice, so a step that names another practice's line
  // doesn't reach that calendar.
  const line = lineRecords(world).find(
    ({ id, practiceId }) => practiceId === form?.practiceId && id === own.calendar_line_id,
  )
  if (!step) return null
  // A line without bookable settings falls back to the form's own calendar. Steps of one form that
  // end up there share an id, and with it their holds and bookings.
  const ofLine = bookableSettings(world, line)
  return line && ofLine
    ? { id: line.id, lineId: line.id, settings: ofLine, isOn: line.fields?.booking_enabled === true }
    : { id: formId, lineId: null, settings: own, isOn: true }
}

type Calendar = NonNullable<ReturnType<typeof calendarOf>>

/** `day` is the practice's. Someone else's hold takes a place as a booking does. */
function slotsOn(world: World, { id, settings, isOn }: Calendar, day: string, ownHold?: unknown) {
  if (!isOn) return []
  const capacity = capacityOf(settings)
  const held = holds(world).filter(
    (one) => one.calendarId === id && one.hold_id !== ownHold && Date.parse(one.expires_at) > world.now(),
  )
  const booked = bookedTimes(world, id)
  // Repeated times must stay in this list, because each entry takes one place. Parsing them lets
  // two spellings of the same moment match.
  const taken = [...held.map(({ start }) => start), ...booked.map(({ starts_at }) => starts_at)].map(Date.parse)
  return openTimesOn(world, id, settings, day).slots.map(({ start, end, available }) => {
    // With a capacity of 3, one hold and one booking at 10:00 leave 1 place. A second booking
    // leaves 0, and the time is no longer available.
    const slots_remaining = capacity - taken.filter((at) => at === Date.parse(start)).length
    return { start, end, capacity, slots_remaining, available: available && slots_remaining > 0 }
  })
}

function isOpen(world: World, calendar: Calendar, start: unknown, ownHold?: unknown): boolean {
  const day = dayOf(Date.parse(textOf(start)), calendar.settings.timezone)
  // The start is compared as text, so the client has to send it back exactly as the slot list gave
  // it. The same moment written with another offset is not found.
  return isDay(day) && slotsOn(world, calendar, day, ownHold).some((slot) => slot.start === start && slot.available)
}

/** A lapsed hold does no harm while the time is still free. */
export function canBook(world: World, formId: string, { element_id, choice }: BookingRequest): boolean {
  const calendar = calendarOf(world, formId, element_id)
  // The client's own hold is left out of the count; otherwise, with a capacity of 1, it would
  // block the very booking it was made for. A waitlist request needs no open time.
  return calendar !== null && (choice.waitlist === true || isOpen(world, calendar, choice.slot_start, choice.hold_id))
}

export function confirmBooking(
  world: World,
  formId: string,
  { element_id, choice, client }: BookingRequest,
  submission_id: string,
): void {
  // Availability isn't checked again here, so canBook must have accepted the booking first. If the
  // calendar or form is gone, nothing is booked and the caller isn't told.
  const calendar = calendarOf(world, formId, element_id)
  const form = hostedForms(world).find(({ form_id }) => form_id === formId)
  if (!calendar || !form) return
  const caller = { name: client.name, from_number: toE164Number(client.phone) ?? '' }
  const origin = { form_id: formId, submission_id, clinician_sub: choice.clinician_sub, modality: choice.modality }
  // The hold goes before the booking is made, so that one client doesn't take two places. A client
  // who joins the waitlist gives up the hold as well.
  dropHold(world, choice.hold_id)
  if (choice.waitlist === true) {
    joinWaitlist(world, calendar.lineId, caller, {
      ...origin,
      source: 'booking_page',
      form_name: form.name,
      client_phone: caller.from_number,
      date: choice.waitlist_date,
    })
  } else if (!calendar.lineId) {
    // A calendar without a line is booked through the form itself, which here plays the part of a
    // booking page.
    bookOnPage(world, form, Date.parse(textOf(choice.slot_start)), { name: client.name, phone: caller.from_number })
  } else {
    const start = textOf(choice.slot_start)
    // A start of 09:00 with slots of 50 minutes ends at 09:50. toISOString throws on an invalid
    // date, which canBook rules out by accepting only a listed start.
    const ends_at = new Date(Date.parse(start) + calendar.settings.slot_duration_minutes * MINUTE_MS).toISOString()
    book(world, calendar.lineId, start, caller, {
      ...origin,
      ends_at,
      booking_page_name: form.name,
      video_link: calendar.settings.video_link,
    })
  }
}

export function formBookingRoutes(world: World): Routes {
  // Finds the step's calendar before the handler runs, so handlers can rely on having one.
  const ofStep = (handler: (calendar: Calendar, request: Request) => Answer) => (request: Request) => {
    const calendar = calendarOf(world, request.params.id ?? '', request.params.step)
    return calendar ? handler(calendar, request) : refuse(404, 'NO_CALENDAR')
  }

  return {
    'GET /client/:id/steps/:step/slots': ofStep((calendar, { query }) => {
      const [from, to, zone] = [query.get('from') ?? '', query.get('to') ?? '', query.get('zone') ?? undefined]
      // Both ends count, so a range holds at most 30 days: from 1 June, 30 June is accepted and 1
      // July refused.
      if (!isDay(from) || !isDay(to) || to >= addDay(from, MAX_RANGE_DAYS)) return refuse(422, 'INVALID_RANGE')
      // The range is in the client's days, which may begin on the practice's day before or end on the day after.
      const slots = []
      // For 2 to 3 June this collects the practice's days from 1 to 4 June, and the filter below
      // cuts them back to the client's days. Days compare correctly as text because the year comes
      // first.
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
      // No hold of the client's own is passed, so an earlier one on the same time still takes a
      // place until it is deleted or lapses.
      if (!isOpen(world, calendar, start)) return refuse(409, 'SLOT_TAKEN')
      const hold = { hold_id: randomUUID(), expires_at: new Date(world.now() + HOLD_MS).toISOString() }
      // Nothing is awaited between the check and this push, so no other request can take the last
      // place in between.
      holds(world).push({ ...hold, calendarId: calendar.id, start })
      return ok(hold)
    }),
    'DELETE /client/:id/holds/:hold': ({ params }) => {
      // An unknown hold is answered as done too, so deleting twice or after a booking does no
      // harm.
      dropHold(world, params.hold)
      return ok()
    },
  }
}
