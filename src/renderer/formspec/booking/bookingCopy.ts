/*
 * Supplies the words that clients read while they choose a time, join the waitlist or have booked,
 * in separate sets for the two looks of the step. Wording that depends on a day, a time or a count
 * is a function, and takes the raw value: days as "YYYY-MM-DD" and slots by their start string.
 * The small formatters at the top turn those into speech, so that the same day reads alike across
 * the sets.
 */
import { validTz, type SchedulingConfig } from '#shared/schedule/booking.ts'
import { linkedCalendarId } from '#shared/schedule/bookingStep.ts'
import { formatDate, formatDay, otherClock, timeLabel } from '#shared/time/day.ts'
import { plural } from '#shared/values/words.ts'

/** "Tuesday, March 4" */
export const longDay = (day: string): string => formatDay(day, 'longWeekdayMonthDay')

/** "Tuesday, Mar 4" */
export const spokenDay = (day: string): string => `${formatDay(day, 'weekday')}, ${formatDay(day, 'monthDay')}`

/**
 * A start without an offset is parsed as local time, so "2026-03-04T09:00:00" reads 9:00 am on any
 * device. One with an offset is shown on the client's clock.
 */
export const slotTime = (start: string): string => timeLabel(Date.parse(start))

/**
 * Whose clock the times are on, for a client in another time zone than the practice: beside the times, and below the one that
 * was booked. Null where both clocks agree. A step with a line's calendar only has an old copy of the practice's zone, so it
 * names the client's.
 */
export function clockNotes(
  at: number,
  config: Pick<SchedulingConfig, 'timezone' | 'calendar_line_id'>,
): { times: string; booked: string } | null {
  // An invalid zone ends here as well as an equal clock, so a practice without a usable zone gets
  // no note.
  const theirs = validTz(config.timezone) && otherClock(at, config.timezone)
  if (!theirs) return null
  if (linkedCalendarId(config) !== null) {
    // Drops the clock up to AM or PM and keeps the zone name: "9:00 AM PST" would leave "PST". The
    // name is taken at the slot's own moment, because daylight saving may change it before the
    // visit.
    const zone = formatDate(at, 'zonedClock').replace(/^.*?[AP]M /, '')
    return { times: `Times are in your time zone, ${zone}.`, booked: `In your time zone, ${zone}` }
  }
  const booked = `${theirs} at the practice`
  return { times: `Times are in your time zone: ${timeLabel(at)} is ${booked}.`, booked }
}

export const BOOKING_COPY = {
  provider: 'Provider',
  anyone: 'Anyone',
  visitType: 'Visit type',
  modalities: { in_person: 'In person', virtual: 'Video', phone: 'Phone' },
  day: 'Day',
  full: 'Full',
  timesOn: (day: string) => `Times on ${longDay(day)}`,
  loading: 'Loading times…',
  // Without a day there is nothing to pick again, so the text relies on the periodic refresh of
  // the booking step.
  loadFailed: (day: string | null) =>
    `Times couldn’t load. ${day ? 'Check your connection and pick the day again.' : 'This page tries again by itself.'}`,
  noDays: 'No times are open for booking right now',
  callThePractice: 'No times are open for booking right now. Please call the practice.',
  noTimesOn: (day: string) => `No times left on ${longDay(day)}`,
  tryAnotherDay: (day: string) => `No times left on ${longDay(day)}. Try another day.`,
  placesLeft: (count: number) => `${plural(count, 'place')} left`,
  holding: 'Holding this time…',
  // The ten minutes are fixed words, not worked out from the hold's expiry. A host with another
  // hold length needs a change here and in the classic copy.
  held: (start: string) => `We hold ${slotTime(start)} for 10 minutes while you finish.`,
  tooManyTries: 'Too many tries. Please wait a minute, then pick a time again.',
  taken: 'That time was just taken. Pick another.',
}

export const WAITLIST_COPY = {
  noneWork: 'None of these work?',
  offer: 'Join the waitlist and the practice will contact you if a time opens up.',
  join: 'Join the waitlist',
  title: (day: string | null) => (day ? `Waitlist for ${longDay(day)}` : 'On the waitlist'),
  note: 'Send this form and the practice will contact you if a time opens up. This isn’t a booking yet.',
  leave: 'Pick a time instead',
  joined: (day: string | null) => `Waitlist chosen${day ? ` for ${longDay(day)}` : ''}. Send this form to join.`,
  left: 'Left the waitlist. Pick a time.',
}

/**
 * The keys shared with the other set must keep their meaning, as both looks show the same
 * statuses.
 */
export const CLASSIC_COPY = {
  modalities: { in_person: 'In-Person', virtual: 'Video', phone: 'Phone' },
  provider: 'Select a provider',
  anyone: 'Any available provider',
  loading: 'Loading available times...',
  noDays: 'No available times for this date.',
  holding: 'Reserving your time...',
  held: (start: string) => `Reserved for ${slotTime(start)} — held for 10 minutes.`,
  selected: (start: string) => `Selected ${slotTime(start)}`,
  taken: 'This time is no longer available. Please choose another.',
  onWaitlist: 'You’ll join the waitlist when you send this form. The practice will contact you if a time opens up.',
}

export const BOOKED_COPY = {
  title: 'You’re booked',
  video: 'Video visit',
  videoNote: 'Open this link at your visit time.',
  join: 'Join',
  joinLabel: 'Join the video visit',
  addToCalendar: 'Add to my calendar',
  // Becomes the title of the event in the client's calendar, where a practice without a name
  // leaves just "Appointment".
  eventTitle: (practice: string | undefined) => (practice ? `Appointment with ${practice}` : 'Appointment'),
  waitlisted: 'You’re on the waitlist',
  waitlistedNote: (day: string | null) =>
    `The practice will contact you if a time opens up${day ? ` around ${longDay(day)}` : ''}. This isn’t a booking yet.`,
}
