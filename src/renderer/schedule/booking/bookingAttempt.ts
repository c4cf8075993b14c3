/*
 * Builds one booking as two steps that share a snapshot. `send` notes which live visits already
 * start at the chosen time and then books; `lookUp` searches for a visit that was not among them,
 * for when a send ended without a clear answer. Both put a note on the visit where the practice
 * has a scope, and both report through `booked`.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { withTimeout } from '#renderer/data/reading/withTimeout.ts'
import { readCalendarVisits } from '#renderer/data/visits/readVisits.ts'
import { isLive, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import type { Attempt } from '#renderer/schedule/useSendOnce.ts'
import { samePhone } from '#shared/clients/phone.ts'
import type { BookingDetails } from '#shared/schedule/schedule.ts'
import { addDays, dayOf } from '#shared/time/day.ts'

export interface BookingClient {
  id: string
  name: string
  /** E.164 */
  phone: string
  status: string
  email: string | null
  fullName: string
}

export interface Booked {
  client: BookingClient
  /** When the visit starts. */
  at: number
  confirmation: 'none' | 'sent' | 'failed' | 'unknown'
}

export function bookingAttempt(calendarId: string, client: BookingClient, body: BookingDetails): Attempt<Booked> {
  // A booking that asked for no text reports 'none', whichever outcome is passed in.
  const booked = (confirmation: Booked['confirmation']): Booked => ({
    client,
    at: Date.parse(body.slot_start),
    confirmation: body.text_confirmation ? confirmation : 'none',
  })
  async function visitsThen(): Promise<ScheduleItem[]> {
    const at = Date.parse(body.slot_start)
    // The range is a day wider on both sides, and the filter then keeps exact starts alone.
    const visits = await readCalendarVisits(calendarId, { from: dayOf(addDays(at, -1)), to: dayOf(addDays(at, 1)) })
    return visits.filter(({ start, status }) => start === at && isLive(status))
  }
  /** The visit carries a number and no name, and families share phones. Without the note, all of them are named. */
  async function noteWhose(visitId: string) {
    // By now the visit exists, so a note that fails or times out is reported and doesn't fail the
    // booking.
    if (kivoConfig.practiceScope) await withTimeout(window.kivo.people.noteVisit(client.id, visitId)).catch(reportError)
  }
  /** A sister may come at the same time, and have the same phone. */
  let before: ScheduleItem[] = []
  return {
    async send() {
      // A failed read must not stop the booking, so it counts as no earlier visits.
      before = await visitsThen().catch(() => [])
      const { appointment_id, texted } = await window.kivo.schedule.book(calendarId, body)
      await noteWhose(appointment_id)
      return booked(texted ? 'sent' : 'failed')
    },
    async lookUp() {
      const atThatTime = (await visitsThen()).filter(({ id }) => before.every((visit) => visit.id !== id))
      const found = atThatTime.find(({ clientPhone }) => samePhone(clientPhone, client.phone))
      if (found) {
        await noteWhose(found.id)
        return booked('unknown')
      }
      // A new staff visit without a number may be this one. Returning undefined would say that
      // nothing was booked.
      if (atThatTime.some(({ clientPhone, source }) => !clientPhone && source === 'staff'))
        throw new Error('A visit at that time can’t be opened on this computer, and may be this booking.')
      return undefined
    },
  }
}
