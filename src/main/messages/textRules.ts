import {
  AUTOMATIC_KINDS,
  type AutomaticKind,
  type MessageStatus,
  type TextDirection,
} from '#shared/messages/messages.ts'
import { HOUR_MS, MINUTE_MS } from '#shared/time/day.ts'
import { oneOf } from '#shared/values/read.ts'

export const automaticKind = (value: unknown): AutomaticKind | null => oneOf(AUTOMATIC_KINDS, value)

/** What the carrier refused after the service had taken it. */
const REFUSED = 'failed'
const REPORTED = new Map<unknown, MessageStatus>([
  ['sent', 'sent'],
  ['delivered', 'delivered'],
  ['read', 'delivered'],
  [REFUSED, 'rejected'],
])
const SCHEDULED = new Map<unknown, MessageStatus>([
  ['sent', 'sent'],
  ['delivered', 'delivered'],
  [REFUSED, 'rejected'],
  ['cancelled', 'cancelled'],
])

/** What the service says of a text that it took, and that no carrier has refused. */
const TAKEN: unknown[] = ['scheduled', 'sent', 'delivered']

export interface ArrivedStatus {
  direction: TextDirection
  automatic: AutomaticKind | null
  /** In ms since 1970, for a text that was to go out later. */
  sendAt: number | null
  /** The delivery status from the service. */
  delivery: unknown
  createdAt: number
}

export interface Standing {
  status: MessageStatus
  created_at: number
}

/** A text's status when it is first stored. */
export function initialStatus({ direction, automatic, sendAt, delivery, createdAt }: ArrivedStatus): Standing {
  const at = (status: MessageStatus): Standing => ({ status, created_at: createdAt })
  if (direction === 'inbound') return at('new')
  if (automatic) return at(oneOf(['scheduled', 'cancelled'], delivery) ?? REPORTED.get(delivery) ?? 'sent')
  if (sendAt !== null) return settled(sendAt, delivery, createdAt)
  return at(REPORTED.get(delivery) ?? 'sent')
}

/** A scheduled text moves to the time at which it went out, or failed to. */
function settled(sendAt: number | null, delivery: unknown, createdAt: number): Standing {
  const status = SCHEDULED.get(delivery) ?? 'scheduled'
  const left = status !== 'scheduled' && status !== 'cancelled'
  return { status, created_at: left ? (sendAt ?? createdAt) : createdAt }
}

/** The service reports a moment later what became of a scheduled text. */
const REPORT_MS = 30_000
const LATE_LOOK_MS = 10 * MINUTE_MS

/**
 * How long a scheduled text is left alone until its copy is read again, in case the service's signal was lost. What a person
 * wrote may also be cancelled by a colleague. Reminders are many, and wait until their time has come.
 */
export function untilLook({ send_at, automatic }: Pick<StoredStatus, 'send_at' | 'automatic'>, now: number): number {
  const wait = (send_at ?? now) + REPORT_MS - now
  if (wait <= 0) return LATE_LOOK_MS
  return automatic ? wait : Math.min(wait, HOUR_MS)
}

export interface StoredStatus extends Standing {
  direction: TextDirection
  automatic: AutomaticKind | null
  send_at: number | null
}

const LATE_MS = 5 * MINUTE_MS

/**
 * A stored text's new status after its feed copy was read again; null when nothing has changed. A text that had to wait for
 * the connection moves to the time at which the service took it, since the client didn't have it before.
 */
export function nextStatus(text: StoredStatus, delivery: unknown, takenAt: number): Standing | null {
  const { status, send_at } = text
  if (text.direction === 'inbound') return null
  const created_at = takenAt - text.created_at > LATE_MS ? takenAt : text.created_at
  if (status === 'sent') {
    const next = REPORTED.get(delivery) ?? 'sent'
    return next === 'sent' && created_at === text.created_at ? null : { status: next, created_at }
  }
  if (!text.automatic && delivery === REFUSED)
    return status === 'rejected' ? null : { status: 'rejected', created_at: send_at ?? created_at }
  // It was cancelled here while nobody knew that it had gone out.
  const wasWithdrawn = status === 'cancelled' && send_at === null && !text.automatic && delivery !== 'cancelled'
  // After a lost answer, the repeat may have been refused, for example at the day's limit.
  const wasRefused = status === 'rejected' && !text.automatic && TAKEN.includes(delivery)
  // Sent from this computer, and its answer never came: the copy proves that the service took it.
  if (status === 'pending' || status === 'failed' || wasWithdrawn || wasRefused)
    return send_at === null ? { status: 'sent', created_at } : settled(send_at, delivery, created_at)
  if (status !== 'scheduled') return null
  const next = settled(send_at, delivery, created_at)
  return next.status === 'scheduled' ? null : next
}
