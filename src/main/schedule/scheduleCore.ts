/*
 * Asks the service for open times, bookings and page video links, and turns the answers into the
 * records that the screens use. Ids and days are checked while the path is built, so a bad value
 * throws before a request is made. Visits that were booked by phone carry a sealed contact, which
 * is opened here and given a name the practice knows when it has none of its own. Calendar files
 * need no request: they are built here and handed to the injected opener. Nothing is remembered
 * between calls.
 */
import { randomUUID } from 'node:crypto'

import { asApiError, bodyOrThrow } from '#main/core/api/bodyOrThrow.ts'
import { createAsk, recordIn, type AskDeps } from '#main/core/api/createAsk.ts'
import { linePath } from '#main/core/api/paths.ts'
import { createBreather } from '#main/core/async/createBreather.ts'
import type { OpenSealed } from '#main/lines/feed/openSealed.ts'
import { openSealedCaller } from '#main/lines/feed/sealedCaller.ts'
import type { ClientName } from '#shared/clients/phoneOwners.ts'
import type { CancelWho } from '#shared/schedule/cancelWho.ts'
import type { FormsBooking, OpenTimes } from '#shared/schedule/schedule.ts'
import { idOf, isRecordObject, listOf, recordOf, textOrNull } from '#shared/values/read.ts'

import { calendarFile } from './calendarFile.ts'
import { bookingFromApi, openTimesFromApi } from './scheduleRecords.ts'
import { cleanBooking, cleanVideoLink, requiredDay, requiredId } from './scheduleRequests.ts'

/** The practice's own name for the visit's client, or for whoever had the number at that time. */
export type CallerName = (phone: string | null, at: unknown, email: unknown, visitId?: unknown) => Promise<ClientName>

export interface ScheduleDeps extends AskDeps {
  now: () => number
  openSealedForLine: OpenSealed['openSealedForLine']
  nameFor: CallerName
  icsUidDomain: string
  /** Whether the person is on that line, or this computer keeps what the practice had on it. */
  isOwnOrGone: (lineId: string) => boolean
  /** Rejects when nothing could open the file. */
  openFile: (name: string, bytes: Uint8Array) => Promise<void>
}

/** Open times, bookings and calendar files. A line's settings and appointments belong to the lines service. */
export function createSchedule(deps: ScheduleDeps) {
  const ask = createAsk(deps)

  // A 404 becomes null before bodyOrThrow sees it, so a caller can tell a line without times to
  // read from a request that failed, which throws.
  async function openTimes(lineId: string, date: string): Promise<OpenTimes | null> {
    const path = linePath(requiredId(lineId), `/scheduling/open-times?date=${requiredDay(date)}`)
    await deps.requireSession()
    const answer = await deps.request(path)
    if (answer.status === 404) return null
    return openTimesFromApi(recordIn(bodyOrThrow('schedule_open_times_failed', answer)))
  }

  async function book(lineId: string, details: unknown) {
    const path = linePath(requiredId(lineId), '/scheduling/appointments')
    const call = { method: 'POST', body: cleanBooking(details), usable: isRecordObject }
    const answer = recordOf(await ask(path, 'schedule_book_failed', asApiError, call))
    // A missing appointment id doesn't undo a booking that the service accepted, so it becomes an
    // empty text instead of an error.
    return { appointment_id: idOf(answer.appointment_id) ?? '', texted: answer.texted === true }
  }

  /**
   * With the visits on calendars of lines, of which a line that was removed has no other record. The service may tell of
   * those only to people who run the practice.
   */
  async function formsBookings(from: string, to: string): Promise<FormsBooking[]> {
    const days = `from=${requiredDay(from)}&to=${requiredDay(to)}&status=confirmed`
    await deps.requireSession()
    const all = await deps.request(`/scheduling/bookings?sources=all&${days}`)
    const isRefused = [400, 403, 422].includes(all.status)
    // The second request differs only in leaving out sources=all, so a person who may not see the
    // wider list still gets the narrower one. Other failures, such as a 500, are not repeated and
    // go on to bodyOrThrow.
    const answer = isRefused ? await deps.request(`/scheduling/bookings?${days}`) : all
    // A 403 can only come from the narrower request here, because a 403 to the first one was
    // already asked again. It reads as an empty list, as does a 404 to either.
    if (answer.status === 403 || answer.status === 404) return []
    const rows = listOf(recordOf(bodyOrThrow('schedule_bookings_failed', answer)).bookings).map(recordOf)
    const breathe = createBreather()
    const found: FormsBooking[] = []
    // Rows are handled one after the other, so the result keeps the service's order and the name
    // lookups don't all start at once.
    for (const row of rows) {
      await breathe()
      const { hold_id, line_id, contact_sealed_b64, key_version, held_at, client_email } = row
      // Runs before the contact is opened, so other people's lines cost no lookup. A row without a
      // line_id belongs to no line and passes.
      if (typeof line_id === 'string' && !deps.isOwnOrGone(line_id)) continue
      const caller = openSealedCaller(deps.openSealedForLine, line_id, contact_sealed_b64, key_version)
      // The sealed name wins, and the practice is asked only when there is none. Without an opened
      // contact this stays empty, and bookingFromApi uses the row's own fields.
      const name = caller && (caller.name ?? (await deps.nameFor(caller.number, held_at, client_email, hold_id)))
      const booking = bookingFromApi(row, caller && { ...caller, name })
      if (booking) found.push(booking)
    }
    return found
  }

  async function cancelFormsBooking(holdId: string, who?: CancelWho): Promise<void> {
    const path = `/scheduling/bookings/${requiredId(holdId)}/cancel`
    await ask(path, 'schedule_booking_cancel_failed', asApiError, { method: 'POST', ...(who && { body: who }) })
  }

  async function setPageVideoLink(formId: string, videoLink: unknown) {
    const path = `/forms/${requiredId(formId, 'invalid_form')}/video-link`
    const call = { method: 'PUT', body: { video_link: cleanVideoLink(videoLink) } }
    const answer = recordOf(await ask(path, 'schedule_page_video_link_failed', asApiError, call))
    // Gives back the link from the service's answer, not the one that was sent in.
    return { video_link: textOrNull(answer.video_link) }
  }

  async function openIcs(event: unknown): Promise<void> {
    const bytes = Buffer.from(calendarFile(event, deps.icsUidDomain, deps.now()))
    // The random part keeps two opened files from sharing a name. Only a failed opening gets the
    // code ics_open_failed; an error while the file is built comes through unchanged.
    await deps.openFile(`kivo-appointment-${randomUUID()}.ics`, bytes).catch((cause: unknown) => {
      throw new Error('ics_open_failed', { cause })
    })
  }

  return { openTimes, book, formsBookings, cancelFormsBooking, setPageVideoLink, openIcs }
}
