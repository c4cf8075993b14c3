// What the cancel dialog edits. Apart from cancelWho.ts, so that the screens don't load its schema.
import { dayOf, MINUTE_MS } from '#shared/time/day.ts'
import { editedInstant, wallTimeOf } from '#shared/time/wallClock.ts'

/** How far "when they asked" may lie ahead of this computer's clock. */
export const CANCEL_WHO_SKEW_MS = MINUTE_MS

export const CANCEL_WHO_COPY = {
  question: 'Who asked to cancel?',
  client: 'The client',
  practice: 'The practice',
  when: 'When did they ask?',
  rescheduled: 'They booked another time instead',
  prefilled: 'From their “Cancel” text. Change it if they asked another time.',
  needWho: 'Choose who asked to cancel.',
  needTime: 'Enter when the client asked.',
  future: 'When they asked can’t be later than now.',
  beforeBooked: 'When they asked can’t be before the visit was booked.',
  bulk: 'These cancels are recorded as the practice’s, so no fee is offered.',
}

/** Who cancelled an appointment, and when the client asked for it. */
export type CancelWho =
  | { cancel_source: 'practice'; rescheduled: boolean }
  | { cancel_source: 'client'; client_asked_at: string; rescheduled: boolean }

export interface CancelWhoDraft {
  who: CancelWho['cancel_source'] | null
  /** "YYYY-MM-DD" */
  date: string
  /** "HH:MM" */
  time: string
  /** Whose clock that is, the practice's: late cancellations are counted by it. Null for this computer's. */
  zone: string | null
  rescheduled: boolean
  /** Date and time came from a suggestion, not from the clock. */
  prefilled: boolean
  /** The moment that date and time were first filled in from. */
  moment?: number
}

export const maxCancelWhoDate = (now: number, zone: string | null): string => dayOf(now, zone ?? undefined)

export function initialCancelWho(
  now: number,
  suggestedAt?: number | string | null,
  zone: string | null = null,
): CancelWhoDraft {
  const suggested = typeof suggestedAt === 'string' ? Date.parse(suggestedAt) : (suggestedAt ?? 0)
  const prefilled = suggested > 0 && suggested <= now + CANCEL_WHO_SKEW_MS
  const moment = prefilled ? Math.min(suggested, now) : now
  return { who: null, ...wallTimeOf(moment, zone), zone, rescheduled: false, prefilled, moment }
}

export function cancelWhoPayload(
  { who, date, time, zone, rescheduled, moment }: CancelWhoDraft,
  now: number,
  bookedAt?: string | null,
): { ok: true; value: CancelWho } | { ok: false; error: string } {
  if (!who) return { ok: false, error: CANCEL_WHO_COPY.needWho }
  if (who === 'practice') return { ok: true, value: { cancel_source: who, rescheduled } }
  const asked = editedInstant({ date, time }, moment, zone)
  if (Number.isNaN(asked)) return { ok: false, error: CANCEL_WHO_COPY.needTime }
  if (asked > now + CANCEL_WHO_SKEW_MS) return { ok: false, error: CANCEL_WHO_COPY.future }
  const bookedMinute = Math.floor(Date.parse(bookedAt ?? '') / MINUTE_MS) * MINUTE_MS
  if (asked < bookedMinute) return { ok: false, error: CANCEL_WHO_COPY.beforeBooked }
  const client_asked_at = new Date(Math.min(asked, now)).toISOString()
  return { ok: true, value: { cancel_source: who, client_asked_at, rescheduled } }
}
