/*
 * Answers for two kinds of visits: appointments on the lines' calendars and bookings from the
 * booking page. Both are cancelled by one helper, and the waitlist hears of the opening if the
 * visit was still ahead. Booking by staff checks the calendar, the input and the open slot in that
 * order, before it stores the visit and perhaps texts the client. Reminders are worked out on each
 * read from the visit's start and the practice's messaging settings.
 */
import { addDay, apptLabel, dayOf, HOUR_MS, isDay } from '#shared/time/day.ts'
import { recordOf, textOf, textOrNull } from '#shared/values/read.ts'
import { textsStoppedBy } from '#standin/contacts/reach.ts'
import { isAdmin, lineAnswer, ofLine } from '#standin/lines.ts'
import { sendText } from '#standin/messages.ts'
import { messagingSettingsOf } from '#standin/practice/messagingSettings.ts'
import { ok, refuse, type Answer, type Routes } from '#standin/router.ts'
import { signedIn, timestamp, type World } from '#standin/world.ts'

import { bookableSettings } from './calendars.ts'
import { momentIn, openTimesOn } from './openTimes.ts'
import {
  appointments,
  book,
  FIRST_SETTINGS,
  lineById,
  ofPractice,
  pageBookings,
  settingsOf,
  tellOfWaitlist,
} from './records.ts'

/** Both ends come as days in the calendar's zone, or as moments. */
function isWithin(query: URLSearchParams, startsAt: string, zone = FIRST_SETTINGS.timezone): boolean {
  const [from, to] = [query.get('from') ?? '', query.get('to') ?? '']
  const first = isDay(from) ? momentIn(zone, from, '00:00') : Date.parse(from) || 0
  // A day ends at the next day's midnight in the zone, and the end is excluded, so the same day as
  // both `from` and `to` covers that whole day. A missing or unreadable end sets no limit.
  const end = isDay(to) ? momentIn(zone, addDay(to), '00:00') : Date.parse(to) || Infinity
  return Date.parse(startsAt) >= first && Date.parse(startsAt) < end
}

export function appointmentRoutes(world: World): Routes {
  const bookingsOf = (practiceId: string) => pageBookings(world).filter(ofPractice(world, practiceId))

  // Changes the visit in place, so callers must pass the stored object and not a copy. `bookedAt`
  // comes apart because the two kinds keep it under different names.
  function cancel(visit: { status: string } | undefined, bookedAt: unknown, details: unknown): Answer {
    if (!visit) return refuse(404, 'APPOINTMENT_NOT_FOUND')
    if (visit.status === 'cancelled') return refuse(409, 'ALREADY_CANCELLED', {}, 'This visit is already cancelled.')
    // Allows one minute of difference between clocks: for a visit booked at 10:00:00, 09:59:00
    // passes and 09:58:59 is refused. A time that doesn't parse gives NaN, which compares as false
    // and passes too.
    if (Date.parse(textOf(recordOf(details).client_asked_at)) < Date.parse(textOf(bookedAt)) - 60_000)
      return refuse(422, 'client_asked_at_invalid', {}, 'The client can’t have asked before the visit was booked.')
    const cancelled_at = timestamp(world)
    // The details come first, so they can't override the status or the two times set here.
    Object.assign(visit, { ...recordOf(details), status: 'cancelled', cancelled_at, updated_at: cancelled_at })
    return ok()
  }

  return {
    'GET /lines/:id/scheduling/appointments': ofLine(world, (line, { query }) => {
      // Undefined for a line without settings, in which case `isWithin` falls back to the zone of
      // the first settings.
      const zone = settingsOf(line)?.timezone
      return ok({
        data: appointments(world).filter((one) => one.line_id === line.id && isWithin(query, one.starts_at, zone)),
      })
    }),
    'POST /lines/:id/scheduling/appointments': ofLine(world, (line, { body }) => {
      const { slot_start, client_number, client_email, text_confirmation, modality, video_link } = recordOf(body)
      const [settings, at, to] = [bookableSettings(world, line), Date.parse(textOf(slot_start)), textOf(client_number)]
      if (!settings) return refuse(404, 'NO_CALENDAR')
      // An unreadable start is NaN and fails here. The number needs a plus and 8 to 15 digits,
      // without spaces.
      if (!at || !/^\+\d{8,15}$/.test(to)) return refuse(422, 'INVALID_BODY')
      // The day must be taken in the calendar's zone, as a late evening there may already be the
      // next day in UTC.
      const { slots } = openTimesOn(world, line.id, settings, dayOf(at, settings.timezone))
      // Compares moments, not texts, so another way to write the same time still matches. A time
      // between two slots matches none and is refused like a taken one.
      const slot = slots.find(({ start }) => Date.parse(start) === at)
      if (!slot?.available) return refuse(409, 'SLOT_TAKEN', {}, 'That time is no longer open.')

      // Only a virtual visit has a link: the one sent, or else the calendar's own. For other
      // visits a link in the body is dropped.
      const link = modality === 'virtual' ? (textOrNull(video_link) ?? settings.video_link) : null
      const details = { source: 'staff', client_email, modality, video_link: link }
      const { id } = book(world, line.id, slot.start, { from_number: to }, details)
      const reachable = lineAnswer(world, line).sms_enabled && !textsStoppedBy(world, line.practiceId, to)
      // The visit is booked either way; `texted` tells the caller whether a confirmation went out.
      const texted = text_confirmation === true && reachable
      const words = `You’re booked for ${apptLabel(at, settings.timezone)}.${link ? ` Join at ${link}` : ''}`
      if (texted) sendText(world, line, { to, body: words })
      return ok({ appointment_id: id, texted })
    }),
    'POST /scheduling/appointments/:id/cancel': signedIn(world, ({ params, body }, { practiceId }) => {
      const visit = appointments(world)
        .filter(ofPractice(world, practiceId))
        .find(({ id }) => id === params.id)
      const answer = cancel(visit, visit?.created_at, body)
      // Nothing is offered for a time that has passed, and a refused second cancellation doesn't
      // announce the opening again.
      if (visit && answer.status === 200 && Date.parse(visit.starts_at) > world.now())
        tellOfWaitlist(world, visit, 'opening', visit.starts_at)
      return answer
    }),

    'GET /scheduling/bookings': signedIn(world, ({ query }, caller) => {
      const { practiceId } = caller
      const withLines = query.get('sources') === 'all'
      if (withLines && !isAdmin(world, caller)) return refuse(403, 'FORBIDDEN')
      // Gives copies the field names and status words of page bookings, so the filter below can
      // treat both kinds alike: `booked` turns into `confirmed` before the status is compared.
      const ofLines = appointments(world)
        .filter(ofPractice(world, practiceId))
        .map((one) => ({
          ...one,
          hold_id: one.id,
          slot_start: one.starts_at,
          slot_end: one.ends_at,
          status: one.status === 'booked' ? 'confirmed' : one.status,
        }))
      // Without a status in the query, each row is compared with its own status and passes.
      const bookings = [...(withLines ? ofLines : []), ...bookingsOf(practiceId)].filter(
        ({ slot_start, status }) => isWithin(query, slot_start) && status === (query.get('status') ?? status),
      )
      return ok({ bookings })
    }),
    'POST /scheduling/bookings/:id/cancel': signedIn(world, ({ params, body }, { practiceId }) => {
      // Page bookings go by `hold_id`, and `held_at` is the time they were booked.
      const booking = bookingsOf(practiceId).find(({ hold_id }) => hold_id === params.id)
      const answer = cancel(booking, booking?.held_at, body)
      if (booking && answer.status === 200 && Date.parse(booking.slot_start) > world.now())
        tellOfWaitlist(world, booking, 'opening', booking.slot_start)
      return answer
    }),
    'GET /scheduling/bookings/:id/reminders': signedIn(world, ({ params }, { practiceId }) => {
      const visit = appointments(world).find(({ id }) => id === params.id)
      if (!visit || lineById(world, visit.line_id)?.practiceId !== practiceId) return refuse(404, 'NOT_FOUND')
      const { enabled, hours_before, channels } = messagingSettingsOf(world, practiceId).reminders
      const failed = recordOf(visit.reminder_summary).state === 'failed'
      // The first rule that fits wins, so an email reminder without an address is skipped even
      // when the summary says failed. A visit booked 10 hours ahead skips its 24-hour reminder,
      // which was due 14 hours before the booking.
      const stateOf = (channel: string, dueAt: number) => {
        if (channel === 'email' && !visit.client_email) return { status: 'skipped', reason: 'no_email' }
        if (failed) return { status: 'failed', reason: 'undelivered' }
        if (dueAt < Date.parse(textOf(visit.created_at))) return { status: 'skipped', reason: 'booked_too_late' }
        const at = new Date(dueAt).toISOString()
        // Whether it was sent follows from the clock alone: a reminder due exactly now counts as
        // sent.
        return dueAt <= world.now() ? { status: 'sent', sent_at: at } : { status: 'scheduled', send_at: at }
      }
      // One entry for each channel and offset: offsets of 24 and 2 hours on both channels give
      // four. With reminders switched off the list is empty.
      const reminders = (['sms', 'email'] as const)
        .filter((channel) => enabled && channels[channel])
        .flatMap((channel) =>
          hours_before.map((offset_hours) => ({
            channel,
            offset_hours,
            ...stateOf(channel, Date.parse(visit.starts_at) - offset_hours * HOUR_MS),
          })),
        )
      return ok({ reminders })
    }),
  }
}
