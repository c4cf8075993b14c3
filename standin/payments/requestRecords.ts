/*
 * Holds the payment requests of all practices in one list and is where they are made, changed and
 * paid. Each change goes through change, which updates the row in place, raises its version, adds
 * to the timeline and then signals the practice. changeState and pay build on it, and the payout
 * code reads the same records to find card payments that are still due.
 */
import { randomBytes, randomUUID } from 'node:crypto'

import { OPEN_STATUSES, type PaymentRequestRow, type PaymentsMethod } from '#shared/practice/payments.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { timestamp, type World } from '#standin/world.ts'

export const SERVICES = [
  { id: 'svc_session', label: 'Therapy session', amount_cents: 15_000 },
  { id: 'svc_intake', label: 'Intake session', amount_cents: 18_000 },
  { id: 'svc_letter', label: 'Letter or form', amount_cents: 4500 },
]

export type ServerRequest = Omit<PaymentRequestRow, 'person_name' | 'dispute'> & {
  pay_url: string
  refunded_cents: number
  memo_sealed?: unknown
  outbox_id?: string
  dispute?: { status: string; dashboard_url: string }
}

export interface StoredRequest {
  practiceId: string
  row: ServerRequest
  timeline: { at: string; event: string }[]
  /** The payout that brought the money to the bank. */
  payoutId: string | null
}

export const paymentRequests = (world: World) => world.feature<StoredRequest[]>('paymentRequests', () => [])

/** The link is only in the answer that makes the request. */
export function shown({ row }: StoredRequest) {
  // Everything not named here goes out with the answer, so a new field that should stay on the
  // server must be added to this list.
  const { pay_url: _link, outbox_id: _outbox, refunded_cents: _refunded, memo_sealed: _memo, ...told } = row
  return told
}

export const isOpen = ({ row }: StoredRequest) => OPEN_STATUSES.some((status) => status === row.status)

const noState = {
  opened_at: null,
  not_opened_days: null,
  expires_in_days: null,
  scheduled_for: null,
  not_delivered: false,
  shared_by_link: false,
  reminded_at: null,
}

export function addRequest(
  world: World,
  practiceId: string,
  fields: Partial<ServerRequest> & Pick<ServerRequest, 'items' | 'channel'>,
  days = 14,
): StoredRequest {
  const at = timestamp(world)
  const token = randomBytes(12).toString('base64url')
  // The number counts the requests of all practices, so the first is R-1001, and it must be worked
  // out before the push below. Two items of 15,000 and one of 4500 make 34,500; a missing quantity
  // counts as one and a missing amount as zero. The caller's fields come last and replace any of
  // these defaults.
  const row: ServerRequest = {
    id: randomUUID(),
    number: `R-${1001 + paymentRequests(world).length}`,
    status: 'sent',
    kind: 'payment',
    amount_cents: fields.items.reduce((sum, { amount_cents, qty }) => sum + (amount_cents ?? 0) * (qty ?? 1), 0),
    currency: 'usd',
    tip_cents: 0,
    paid_cents: 0,
    refunded_cents: 0,
    created_at: at,
    updated_at: at,
    expires_at: new Date(world.now() + days * DAY_MS).toISOString(),
    paid_at: null,
    person_id: null,
    created_by_sub: null,
    tip_for_sub: null,
    line_id: null,
    appointment_id: null,
    recipient: null,
    method: null,
    method_hint: null,
    version: 1,
    sub_state: { ...noState, shared_by_link: fields.channel === 'link' },
    pay_url: `https://pay.kivo.example/r/${token}`,
    ...fields,
  }
  const stored = { practiceId, row, timeline: [{ at, event: 'created' }], payoutId: null }
  paymentRequests(world).push(stored)
  tell(world, stored)
  return stored
}

function tell(world: World, { practiceId, row }: StoredRequest): void {
  const frame = { type: 'envelope:new', content_type: 'payment_request', request_id: row.id, status: row.status }
  world.signal(frame, { practiceId })
}

/** Changes a request and tells the practice's computers. */
export function change(world: World, stored: StoredRequest, event: string, fields: Partial<ServerRequest> = {}) {
  const at = timestamp(world)
  // The time and version come after the fields, so a caller can't override them. The assignment is
  // shallow: a sub_state among the fields replaces the old one whole.
  Object.assign(stored.row, fields, { updated_at: at, version: (stored.row.version ?? 0) + 1 })
  stored.timeline.push({ at, event })
  tell(world, stored)
}

export function changeState(
  world: World,
  stored: StoredRequest,
  event: string,
  state: Partial<typeof noState> | Record<string, unknown>,
  fields: Partial<ServerRequest> = {},
) {
  // Merges the new state over the current one, so flags that aren't mentioned keep their values.
  change(world, stored, event, { ...fields, sub_state: { ...noState, ...stored.row.sub_state, ...state } })
}

/** Plays the paying client. */
export function pay(world: World, stored: StoredRequest, method: PaymentsMethod = 'card', tip_cents = 0): void {
  // Read before change, which overwrites the same row.
  const { status, amount_cents, paid_cents } = stored.row
  // An expired request that gets paid counts as a first payment. A second one adds to what was
  // paid: 15,000 and again 15,000 without tips give 30,000, and paid_twice is set.
  const isSecond = !isOpen(stored) && status !== 'expired'
  change(world, stored, 'paid', {
    status: 'paid',
    method,
    method_hint: method === 'card' ? 'Visa 4242' : null,
    tip_cents,
    paid_cents: (isSecond ? (paid_cents ?? 0) : 0) + (amount_cents ?? 0) + tip_cents,
    paid_at: timestamp(world),
    ...(isSecond && { paid_twice: true }),
  })
}
