/*
 * Fills two calendars with visits around today and lets the user book, join the waitlist or cancel
 * as a client would. Seeding first turns booking on for both lines, then books the visits, one
 * booking through a form's page and a waitlist entry, using clocks set back so that each was made
 * in the past. The actions work on the front desk's calendar at the world's present time.
 */
import type { SchedulingConfig } from '#shared/schedule/booking.ts'
import { addDays, apptLabel, startOfDay } from '#shared/time/day.ts'
import { bookOnPage } from '#standin/schedule/bookingPages.ts'
import { bookableSettings, enableBooking } from '#standin/schedule/calendars.ts'
import { nextOpenTimes } from '#standin/schedule/openTimes.ts'
import { appointments, book, joinWaitlist, lineById, tellOfWaitlist } from '#standin/schedule/records.ts'
import type { World } from '#standin/world.ts'

import type { Demo, DemoService } from './demo.ts'
import { demoForm } from './demoForms.ts'
import { clientField, CLIENTS, DAY, DEMO, worldAgo } from './demoPractice.ts'

const { maya, jordan, priya, theo, grace, noah } = CLIENTS
const VIDEO_LINK = 'https://video.example.com/willow-dana'
const WEEK_MINUTES = 7 * DAY

type Client = { name: string; phone: string }

/** Days from today, the hour, the calendar, the client, and what else is known. */
const VISITS: [days: number, hour: number, lineId: string, client: Client, more?: Record<string, unknown>][] = [
  [-2, 10, DEMO.frontDesk, jordan, { source: 'staff' }],
  [-2, 14, DEMO.ownersLine, theo, { modality: 'virtual', video_link: VIDEO_LINK }],
  [-1, 11, DEMO.frontDesk, grace, { status: 'cancelled' }],
  [0, 9, DEMO.frontDesk, priya, { source: 'ai_receptionist', reminder_summary: { state: 'failed' } }],
  [0, 11, DEMO.ownersLine, theo, { source: 'staff', modality: 'virtual', video_link: VIDEO_LINK }],
  [0, 15, DEMO.frontDesk, noah, { booking_page_name: 'First visit' }],
  [0, 16, DEMO.ownersLine, maya, { source: 'staff' }],
  [3, 14, DEMO.ownersLine, jordan],
  [3, 14, DEMO.ownersLine, grace, { source: 'ai_receptionist' }],
  [3, 14, DEMO.ownersLine, priya, { source: 'staff' }],
  [5, 10, DEMO.frontDesk, theo, { source: 'ai_receptionist' }],
]

/**
 * The booking and waitlist calls expect the phone under from_number, so each client passes through
 * here first.
 */
const caller = ({ name, phone }: Client) => ({ name, from_number: phone })

function seed(world: World): void {
  // Gives milliseconds, since setHours returns a timestamp. The hour counts in the time zone of
  // the running process, and the calendars below get that same zone, so hour 14 is shown as two in
  // the afternoon.
  const at = (days: number, hour: number) => new Date(addDays(startOfDay(world.now()), days)).setHours(hour)
  const { timeZone: timezone } = Intl.DateTimeFormat().resolvedOptions()
  // VISITS puts three clients on the owner's line at 14:00 three days from now, which is why that
  // calendar takes three in a slot.
  const calendars: [string, Partial<SchedulingConfig>][] = [
    [DEMO.frontDesk, {}],
    [DEMO.ownersLine, { max_per_slot: 3, video_link: VIDEO_LINK, clinician_subs: [DEMO.owner] }],
  ]
  for (const [lineId, settings] of calendars) {
    const line = lineById(world, lineId)
    // The calendar's own settings come last and win over the shared ones. A line that doesn't
    // exist is skipped.
    if (line) enableBooking(line, { timezone, advance_days_min: 0, waitlist_enabled: true, ...settings })
  }

  // Booking from a week ago keeps even the oldest visits ahead of their booking: one held two days
  // ago was booked about five days before it.
  const lastWeek = worldAgo(world, WEEK_MINUTES)
  for (const [days, hour, lineId, client, more] of VISITS) {
    const clinician_sub = lineId === DEMO.ownersLine ? DEMO.owner : DEMO.colleague
    // The row's extras are spread after the clinician, so a row could name another one. A row
    // without extras spreads undefined, which adds nothing.
    book(lastWeek, lineId, new Date(at(days, hour)).toISOString(), caller(client), { clinician_sub, ...more })
  }

  const page = demoForm(world, 'free-consultation')
  // Booked 300 minutes, or five hours, ago for 13:00 today.
  bookOnPage(worldAgo(world, 300), page, at(0, 13), { name: 'Ines Duarte', phone: '+15035550131' })

  joinWaitlist(lastWeek, DEMO.ownersLine, caller(maya), {
    source: 'booking_page',
    client_phone: maya.phone,
    client_email: maya.email,
  })
}

export function scheduleDemo({ world }: DemoService): Demo {
  // A phone that belongs to no known client still gets a name, so any number typed in can be used.
  const clientAt = (phone = ''): Client =>
    Object.values(CLIENTS).find((one) => one.phone === phone) ?? { name: 'Alex Moreno', phone }

  function bookNextTime(client: Client): string {
    const settings = bookableSettings(world, lineById(world, DEMO.frontDesk))
    // A calendar that can't be booked and one with no open time both leave start undefined, so one
    // message covers both.
    const [start] = settings ? nextOpenTimes(world, DEMO.frontDesk, settings, 1) : []
    if (!start) return 'The front desk’s calendar has no open time.'
    book(world, DEMO.frontDesk, start, caller(client), { source: 'ai_receptionist' })
    return `${client.name} is booked for ${apptLabel(Date.parse(start))}.`
  }

  function join(client: Client): string {
    joinWaitlist(world, DEMO.frontDesk, caller(client), { source: 'booking_page', client_phone: client.phone })
    return `${client.name} is on the front desk’s waitlist.`
  }

  function cancelOnline(): string {
    // Cancelled and past visits are passed over. The first match in the order of the records is
    // taken, which needn't be the soonest.
    const visit = appointments(world).find(
      ({ line_id, status, starts_at }) =>
        line_id === DEMO.frontDesk && status === 'booked' && Date.parse(starts_at) > world.now(),
    )
    if (!visit) return 'The front desk has no visit coming up.'
    // The visit is changed in place before the waitlist is told, so its slot no longer counts as
    // booked when the offer goes out.
    visit.status = 'cancelled'
    tellOfWaitlist(world, visit, 'opening', visit.starts_at)
    return `${apptLabel(Date.parse(visit.starts_at))} has opened up.`
  }

  return {
    title: 'Schedule',
    seed: () => seed(world),
    actions: () => [
      { label: 'Book the next open time', fields: [clientField], run: ({ from }) => bookNextTime(clientAt(from)) },
      { label: 'Join the waitlist', fields: [clientField], run: ({ from }) => join(clientAt(from)) },
      { label: 'Cancel a visit online', run: cancelOnline },
    ],
  }
}
