// What clients see once a form with a booking step was sent.
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import type { FormValues } from '#renderer/formspec/answers/formValues.ts'
import { button, h, NEW_WINDOW, type Child } from '#renderer/formspec/page/dom.ts'
import { icon, type IconName } from '#renderer/formspec/page/icons.ts'
import type { ElementOf, FormElement } from '#shared/formspec/formSpec.ts'
import { icsFile, icsText, icsTime } from '#shared/schedule/icalendar.ts'
import { dayOf, isDay, MINUTE_MS, timeLabel } from '#shared/time/day.ts'
import { recordOf, textOf, textOrNull } from '#shared/values/read.ts'
import { dots } from '#shared/values/words.ts'

import { BOOKED_COPY, clockNotes, spokenDay } from './bookingCopy.ts'
import { isWaitlistValue, slotIn, videoLinkOf } from './bookingValue.ts'

const DOWNLOAD_MS = 10_000

/**
 * `start` and `end` are epoch milliseconds, so they can be subtracted and formatted without
 * parsing again.
 */
interface BookingSummary {
  start: number
  end: number
  clinician: string | null
  videoLink: string | null
  clockNote: string | undefined
}

/**
 * Gives null when the answer holds no slot, which lets the caller skip the step. An end that can't
 * be parsed, or that isn't after the start, is replaced by the start plus the configured duration,
 * or 50 minutes without one. A slot from 9:00 to 9:00 with a duration of 45 thus ends at 9:45. The
 * comparison covers the unparsable case too, because NaN is never greater than a number.
 */
function bookingFrom({ scheduling_config: config }: ElementOf<'scheduling'>, value: unknown): BookingSummary | null {
  const slot = slotIn(value)
  if (!slot) return null
  const [start, end] = [Date.parse(slot.start), Date.parse(slot.end)]
  const { modality, clinician_name } = recordOf(value)
  return {
    start,
    end: end > start ? end : start + (config.slot_duration_minutes ?? 50) * MINUTE_MS,
    clinician: textOrNull(clinician_name),
    videoLink: modality === 'virtual' ? videoLinkOf(config) : null,
    clockNote: clockNotes(start, config)?.booked,
  }
}

/**
 * The random part of the UID makes every built file a separate event to calendar apps, even for
 * the same start. The link is escaped where the property holds text, but not in URL, which takes a
 * plain URI.
 */
const ics = ({ start, end, videoLink }: BookingSummary, summary: string) =>
  icsFile([
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Kivo//Booking//EN',
    'BEGIN:VEVENT',
    `UID:${icsTime(start)}-${Math.random().toString(36).slice(2)}@${kivoConfig.icsUidDomain}`,
    `DTSTAMP:${icsTime(Date.now())}`,
    `DTSTART:${icsTime(start)}`,
    `DTEND:${icsTime(end)}`,
    `SUMMARY:${icsText(summary)}`,
    ...(videoLink
      ? [
          `LOCATION:${icsText(videoLink)}`,
          `URL:${videoLink}`,
          `DESCRIPTION:${BOOKED_COPY.video}: ${icsText(videoLink)}`,
        ]
      : []),
    'END:VEVENT',
    'END:VCALENDAR',
  ])

function downloadCalendarFile(text: string) {
  const href = URL.createObjectURL(new Blob([text], { type: 'text/calendar' }))
  h('a', { href, download: 'appointment.ics' }).click()
  // Revoking the address right after the click could cut off a download that the browser has yet
  // to read, so the blob is kept for ten more seconds.
  setTimeout(() => URL.revokeObjectURL(href), DOWNLOAD_MS)
}

const view = (title: string, ...children: Child[]) =>
  h(
    'div',
    { class: 'kivo-booked', role: 'status' },
    h('div', 'kivo-booked__icon', icon('check')),
    h('h2', 'kivo-booked__title', title),
    ...children,
  )

const row = (name: IconName, main: string, ...below: Child[]) =>
  h(
    'div',
    'kivo-booked__row',
    h('span', 'kivo-booked__row-icon', icon(name)),
    h('div', {}, h('p', 'kivo-booked__main', main), ...below),
  )

const subLine = (text: string) => h('p', 'kivo-booked__sub', text)

function videoRow(link: string) {
  const shown = h('p', 'kivo-booked__link', link.replace(/^https:\/\/|\/$/gi, ''))
  const node = row('video', BOOKED_COPY.video, shown, subLine(BOOKED_COPY.videoNote))
  node.classList.add('kivo-booked__row--video')
  node.append(
    h(
      'a',
      { class: 'kivo-booked__join', href: link, 'aria-label': BOOKED_COPY.joinLabel, ...NEW_WINDOW },
      BOOKED_COPY.join,
    ),
  )
  return node
}

function renderBookedState(booking: BookingSummary, practiceName: string | undefined, after: Child[]) {
  const { start, end, clinician, videoLink, clockNote } = booking
  const card = h(
    'div',
    'kivo-booked__card',
    row(
      'calendar',
      dots(spokenDay(dayOf(start)), timeLabel(start)),
      subLine(`${Math.round((end - start) / MINUTE_MS)} minutes`),
      clockNote && subLine(clockNote),
    ),
    clinician && row('person', `With ${clinician}`),
    videoLink && videoRow(videoLink),
  )
  // The file is built on the click and not with the view, so its DTSTAMP is the moment of the
  // download.
  const download = () => downloadCalendarFile(ics(booking, BOOKED_COPY.eventTitle(practiceName)))
  return view(BOOKED_COPY.title, card, button('kivo-booked__add', download, BOOKED_COPY.addToCalendar), ...after)
}

/** The booked or the waitlisted view, ending in `after`; null when the answers hold neither. */
export function renderBookingOutcome(
  elements: readonly FormElement[],
  values: FormValues,
  practiceName: string | undefined,
  /** The practice's own words and links expect that the client comes, so whoever only waits doesn't get them. */
  whenBooked: Child[],
  ...after: Child[]
): HTMLElement | null {
  const steps = elements.filter((element) => element.type === 'scheduling')
  // Steps without a slot drop out through the empty array, and the first one left is shown. A
  // booking in any step therefore wins over a waitlist place in another, even an earlier one.
  const [booking] = steps.flatMap((step) => bookingFrom(step, values[step.id]) ?? [])
  if (booking) return renderBookedState(booking, practiceName, [...whenBooked, ...after])
  const waiting = steps.map(({ id }) => values[id]).find(isWaitlistValue)
  if (!waiting) return null
  // The stored date is checked before it is put into words. Anything that isn't a day becomes
  // null, and the note then leaves the date out.
  const day = textOf(recordOf(waiting).waitlist_date)
  return view(
    BOOKED_COPY.waitlisted,
    h('p', 'kivo-state-view__message', BOOKED_COPY.waitlistedNote(isDay(day) ? day : null)),
    ...after,
  )
}
