/*
 * Brings the contacts up to date with the service, then applies what appointments on the phone
 * lines and web chats tell about them. The events follow only when the sync is done, bookings
 * before web chats, and both steps end in `people.applyEvent`. A failed event step becomes a
 * boolean instead of an error, and a refusal that asking again wouldn't change counts as an
 * answer.
 */
import { serviceTime } from '#main/core/api/serviceTime.ts'
import { oneRun } from '#main/core/async/oneRun.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import { matchKey } from '#shared/clients/contacts.ts'
import type { LineAppointment } from '#shared/lines/lines.ts'
import { cleanEmail } from '#shared/messages/webChat.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { recordOf, textOrNull, timeOrNull } from '#shared/values/read.ts'

import type { PeopleStore } from './peopleCore.ts'

export interface ReconcileContactsDeps {
  /** False in the line-only build, and until the practice key is open. */
  isOpen: () => boolean
  people: Pick<PeopleStore, 'sync' | 'applyEvent'>
  lineIds: () => string[]
  /**
   * The text of a rejection must end in a colon and the status, such as `:404`, or it counts
   * neither as refused nor as decided.
   */
  appointments: (lineId: string, range: { from: string; to: string }) => Promise<LineAppointment[]>
  chatVisitors: () => Promise<unknown[]>
  now: () => number
  warn: LogEvent
}

function toIso(value: unknown): string | null {
  const at = timeOrNull(serviceTime(value))
  return at === null ? null : new Date(at).toISOString()
}

/** A line that was given up, or that others use, has no visits to tell of. */
const isRefused = (error: unknown) => /:(403|404)$/.test(String(error))
/** Asking again would bring the same answer. */
const isDecided = (error: unknown) => /:4(?!29)\d\d$/.test(String(error))

/**
 * ISO times in UTC sort as text in the order of time, so the last one is the newest. Unreadable
 * times drop out, and undefined is left when none remain.
 */
const latest = (times: unknown[]): string | undefined =>
  times
    .flatMap((time) => toIso(time) ?? [])
    .toSorted()
    .at(-1)

/**
 * Syncs the contacts and applies events from other services. Idempotent: an event that is told again changes nothing.
 * Resolves with whether every service answered.
 */
export function createReconcileContacts({ people, warn, ...deps }: ReconcileContactsDeps) {
  async function bookings(): Promise<boolean> {
    const at = (days: number) => new Date(deps.now() + days * DAY_MS).toISOString()
    // On 31 January 2026 this runs from 1 January 2026 to 31 January 2027.
    const range = { from: at(-30), to: at(365) }
    const byCaller = new Map<string, LineAppointment[]>()
    let isComplete = true
    let isAnswered = true
    for (const lineId of deps.lineIds()) {
      const appointments = await deps.appointments(lineId, range).catch((error: unknown) => {
        // The two flags differ: a 404 clears neither, a 400 clears only `isComplete`, and a 429 or
        // 500 clears both.
        isComplete &&= isRefused(error)
        isAnswered &&= isDecided(error)
        return []
      })
      for (const appointment of appointments) {
        const key = matchKey(appointment.caller_number)
        if (key) byCaller.set(key, [...(byCaller.get(key) ?? []), appointment])
      }
    }
    for (const visits of byCaller.values()) {
      const phone = visits[0]?.caller_number ?? null
      const isAhead = ({ status, starts_at }: LineAppointment) =>
        status !== 'cancelled' && Date.parse(String(starts_at)) > deps.now()
      const ahead = visits.filter(isAhead)
      // Whoever cancelled on one line may have a visit on the line that couldn't be read.
      if (ahead.length === 0 && !isComplete) continue
      const cancelled = visits.filter(({ status }) => status === 'cancelled')
      // Of two visits ahead that were booked on 1 and 3 March, the 3rd counts, and a cancelled
      // visit beside them is ignored. A caller with only past visits that weren't cancelled gets
      // no time, and so no event.
      const when =
        ahead.length > 0
          ? latest(ahead.map((visit) => visit.created_at))
          : latest(cancelled.map((visit) => visit.cancelled_at ?? visit.updated_at))
      const kind = ahead.length > 0 ? 'booked' : 'booking_cancelled'
      if (when) await people.applyEvent({ phone }, { kind, at: when })
    }
    return isAnswered
  }

  async function webchats(): Promise<boolean> {
    for (const visitor of await deps.chatVisitors()) {
      const { phone, email, visitor_name, created_at } = recordOf(visitor)
      const at = toIso(created_at)
      const who = { phone: textOrNull(phone), email: cleanEmail(textOrNull(email)), name: textOrNull(visitor_name) }
      if (at) await people.applyEvent(who, { kind: 'webchat', at }, { kind: 'webchat' })
    }
    return true
  }

  async function isDone(step: () => Promise<boolean>, failed: string): Promise<boolean> {
    try {
      return await step()
    } catch (error) {
      warnOf(warn, failed)(error)
      return isDecided(error)
    }
  }

  const applyEvents = oneRun(async () => {
    const areBooked = await isDone(bookings, 'contacts_bookings_reconcile_failed')
    // Web chats are awaited before `areBooked` is looked at, so a failure with the bookings
    // doesn't hold them back.
    return (await isDone(webchats, 'contacts_webchat_reconcile_failed')) && areBooked
  })

  return async function reconcileContacts(): Promise<boolean> {
    if (!deps.isOpen()) return true
    return (await people.sync()).isDone && applyEvents()
  }
}
