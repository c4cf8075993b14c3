import { randomUUID } from 'node:crypto'

import { asApiError, bodyOrThrow } from '#main/core/api/bodyOrThrow.ts'
import { createAsk, recordIn, type AskDeps } from '#main/core/api/createAsk.ts'
import { linePath } from '#main/core/api/paths.ts'
import type { OpenSealed } from '#main/lines/feed/openSealed.ts'
import { openSealedCaller } from '#main/lines/feed/sealedCaller.ts'
import type { CancelWho } from '#shared/cancelWho.ts'
import { idOf, isRecordObject, listOf, recordOf, textOrNull } from '#shared/read.ts'
import type { FormsBooking, OpenTimes } from '#shared/schedule.ts'

import { calendarFile } from './calendarFile.ts'
import { bookingFromApi, openTimesFromApi } from './scheduleRecords.ts'
import { cleanBooking, cleanVideoLink, requiredDay, requiredId } from './scheduleRequests.ts'

export interface ScheduleDeps extends AskDeps {
  now: () => number
  openSealedForLine: OpenSealed['openSealedForLine']
  icsUidDomain: string
  /** Rejects when nothing could open the file. */
  openFile: (name: string, bytes: Uint8Array) => Promise<void>
}

/** Open times, bookings and calendar files. A line's settings and appointments belong to the lines service. */
export function createSchedule(deps: ScheduleDeps) {
  const ask = createAsk(deps)

  /** `none` lists the statuses that mean the practice doesn't have the feature. */
  async function read(path: string, tag: string, none: number[]): Promise<unknown> {
    await deps.requireSession()
    const answer = await deps.request(path)
    return none.includes(answer.status) ? null : bodyOrThrow(tag, answer)
  }

  async function openTimes(lineId: string, date: string): Promise<OpenTimes | null> {
    const path = linePath(requiredId(lineId), `/scheduling/open-times?date=${requiredDay(date)}`)
    return openTimesFromApi(recordIn(await read(path, 'schedule_open_times_failed', [404])))
  }

  async function book(lineId: string, details: unknown) {
    const path = linePath(requiredId(lineId), '/scheduling/appointments')
    const call = { method: 'POST', body: cleanBooking(details), usable: isRecordObject }
    const answer = recordOf(await ask(path, 'schedule_book_failed', asApiError, call))
    return { appointment_id: idOf(answer.appointment_id) ?? '', texted: answer.texted === true }
  }

  /** With the visits on calendars of lines, of which a line that was removed has no other record. */
  async function formsBookings(from: string, to: string): Promise<FormsBooking[]> {
    const path = `/scheduling/bookings?sources=all&from=${requiredDay(from)}&to=${requiredDay(to)}&status=confirmed`
    const { bookings } = recordOf(await read(path, 'schedule_bookings_failed', [403, 404]))
    return listOf(bookings).flatMap((value) => {
      const row = recordOf(value)
      const caller = openSealedCaller(deps.openSealedForLine, row.line_id, row.contact_sealed_b64, row.key_version)
      return bookingFromApi(row, caller) ?? []
    })
  }

  async function cancelFormsBooking(holdId: string, who?: CancelWho): Promise<void> {
    const path = `/scheduling/bookings/${requiredId(holdId)}/cancel`
    await ask(path, 'schedule_booking_cancel_failed', asApiError, { method: 'POST', ...(who && { body: who }) })
  }

  async function setPageVideoLink(formId: string, videoLink: unknown) {
    const path = `/forms/${requiredId(formId, 'invalid_form')}/video-link`
    const call = { method: 'PUT', body: { video_link: cleanVideoLink(videoLink) } }
    const answer = recordOf(await ask(path, 'schedule_page_video_link_failed', asApiError, call))
    return { video_link: textOrNull(answer.video_link) }
  }

  async function openIcs(event: unknown): Promise<void> {
    const bytes = Buffer.from(calendarFile(event, deps.icsUidDomain, deps.now()))
    await deps.openFile(`kivo-appointment-${randomUUID()}.ics`, bytes).catch((cause: unknown) => {
      throw new Error('ics_open_failed', { cause })
    })
  }

  return { openTimes, book, formsBookings, cancelFormsBooking, setPageVideoLink, openIcs }
}
