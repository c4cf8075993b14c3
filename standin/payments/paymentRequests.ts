/*
 * Plays the service behind payment requests: listing, creating, changing, refunding and printing
 * them. `paymentRequestRoutes` ties each path to a right and a handler. A change to an existing
 * request goes through `write`, which finds the request, lets `onceByKey` guard against repeats
 * and then runs one small `Write`. Such a function either returns a refusal or changes the stored
 * request, and `write` turns the latter into the answer. Requests live in the world's records,
 * shared by all handlers, so each change is in the next list or page that is read.
 */
import { randomUUID } from 'node:crypto'

import { PAID_STATUSES, PAYMENTS_OTHER_WAY_METHODS, type PaymentRequestItem } from '#shared/practice/payments.ts'
import { DAY_MS, MINUTE_MS } from '#shared/time/day.ts'
import { isRecordObject, listOf, numberOrNull, oneOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'
import { pdfOf } from '#standin/fax/faxPdfs.ts'
import { ok, refuse, type Answer, type Handler, type Request, type Routes } from '#standin/router.ts'
import { timestamp, type Caller, type World } from '#standin/world.ts'

import { onceByKey } from './onceByKey.ts'
import { paymentSettings, withRight } from './paymentSettings.ts'
import {
  addRequest,
  change,
  changeState,
  isOpen,
  paymentRequests,
  SERVICES,
  shown,
  type ServerRequest,
  type StoredRequest,
} from './requestRecords.ts'
import { holdBack } from './stepUp.ts'

/**
 * In cents, and still free itself: a refund of 10,000 goes through at once, one of 10,001 is
 * passed to `holdBack`.
 */
const REFUND_THRESHOLD_CENTS = 10_000
/**
 * Used twice, for the time that `create` announces and for the check in `undo`, so the two can't
 * drift apart.
 */
const UNDO_MS = 10_000
const PAGE = 50

/**
 * Returning nothing means success. An answer is returned only to refuse or to hold the change
 * back.
 */
type Write = (stored: StoredRequest, body: Record<string, unknown>, request: Request, caller: Caller) => Answer | void

const isPaid = ({ row }: StoredRequest) => PAID_STATUSES.some((status) => status === row.status)

/**
 * All or nothing: one item without a label, a whole amount or a quantity other than 0 makes the
 * result null, and so does an empty list. Entries that aren't objects are dropped first and don't
 * count against the rest. An amount of 0 is accepted, as it is a whole number.
 */
function itemsFrom(body: Record<string, unknown>): PaymentRequestItem[] | null {
  const items = listOf(body.items)
    .filter(isRecordObject)
    .map((item) => {
      // For a known service the label comes from the service, whatever was sent. The amount works
      // the other way round: the one sent wins, and the service's price only fills a gap.
      const service = SERVICES.find(({ id }) => id === item.service_id)
      return {
        service_id: service?.id ?? null,
        label: service?.label ?? textOrNull(item.label),
        amount_cents: numberOrNull(item.amount_cents) ?? service?.amount_cents ?? null,
        qty: numberOrNull(item.quantity),
        tip_allowed: service?.id === 'svc_session',
      }
    })
  const sound = items.every(({ label, amount_cents, qty }) => label && Number.isInteger(amount_cents) && qty)
  return items.length > 0 && sound ? items : null
}

/** The rows of a list, filtered as asked. */
function matching(all: StoredRequest[], query: URLSearchParams): StoredRequest[] {
  const asked = (name: string) => query.get(name)
  // A filter that is missing from the query lets every row through.
  const is = (name: string, value: unknown) => asked(name) === null || asked(name) === value
  // The first ten characters are the date, and dates in this form sort as text. Both ends are
  // included: `from` and `to` on the same day give the rows of that day. The `~` sorts after all
  // digits, so without `to` the range stays open.
  const day = ({ created_at }: ServerRequest) => textOf(created_at).slice(0, 10)
  return all.filter(
    ({ row }) =>
      is('status', row.status) &&
      is('sender', row.created_by_sub) &&
      is('method', row.method) &&
      is('person_id', row.person_id) &&
      is('appointment_id', row.appointment_id) &&
      (asked('service_id') === null || row.items.some(({ service_id }) => service_id === asked('service_id'))) &&
      (asked('tips_only') === null || (row.tip_cents ?? 0) > 0) &&
      (asked('from') ?? '') <= day(row) &&
      (asked('to') ?? '~') >= day(row),
  )
}

function listPage(world: World, practiceId: string, query: URLSearchParams): Answer {
  // An unknown or missing tab counts as waiting.
  const tab = oneOf(['waiting', 'paid', 'all'], query.get('tab')) ?? 'waiting'
  // Newest first. The order is settled before paging, as the cursor is only a position in this
  // list.
  const all = matching(
    paymentRequests(world)
      .filter((one) => one.practiceId === practiceId)
      .toSorted((one, other) => (textOf(one.row.created_at) < textOf(other.row.created_at) ? 1 : -1)),
    query,
  )
  // Taken from all filtered rows, not from one page, and sent only with the first page of the
  // waiting tab.
  const expired = all.filter(({ row }) => row.status === 'expired')
  const listed = tab === 'all' ? all : all.filter(tab === 'paid' ? isPaid : isOpen)
  // With cursor 50 and no limit the page holds rows 50 to 99, and the next cursor is "100" if
  // there are more than 100. A missing or unreadable number, or a limit of 0, falls back to the
  // default.
  const from = Number(query.get('cursor')) || 0
  const to = from + (Number(query.get('limit')) || PAGE)
  return ok({
    tab,
    order: 'date',
    rows: listed.slice(from, to).map(shown),
    next_cursor: to < listed.length ? String(to) : null,
    ...(tab === 'waiting' && from === 0 && { expired_recent: expired.map(shown) }),
  })
}

export function paymentRequestRoutes(world: World): Routes {
  // Looks for the practice and the id together, so a request of another practice is simply not
  // found.
  const ofPractice = (practiceId: string, id: string | undefined) =>
    paymentRequests(world).find((one) => one.practiceId === practiceId && one.row.id === id)

  const onRequest = (handler: (stored: StoredRequest, request: Request) => Answer | Promise<Answer>): Handler =>
    withRight(world, 'send', (request, { practiceId }) => {
      const stored = ofPractice(practiceId, request.params.id)
      return stored ? handler(stored, request) : refuse(404, 'NOT_FOUND')
    })

  // The right is checked first, then that the request exists, and only then the key. `onceByKey`
  // remembers answers below 300 alone, so after a refusal the same key can be tried again.
  const write = (right: 'send' | 'refund', work: Write): Handler =>
    withRight(world, right, (request, caller) => {
      const stored = ofPractice(caller.practiceId, request.params.id)
      if (!stored) return refuse(404, 'NOT_FOUND')
      return onceByKey(world, request, caller, () => {
        // `shown` runs after the work, so the answer has the request as changed.
        const refused = work(stored, recordOf(request.body), request, caller)
        return refused ?? { ...ok({ request: shown(stored) }), requestId: stored.row.id }
      })
    })

  // Nothing is stored until each check has passed, and the order decides which refusal is seen:
  // items and channel, then the practice's state, then consent for texts, then duplicates.
  function create({ body }: Request, { practiceId, person }: Caller): Answer & { requestId?: string } {
    const asked = recordOf(body)
    const items = itemsFrom(asked)
    const channel = oneOf(['text', 'email', 'qr', 'link'], asked.channel)
    if (!items || !channel) return refuse(422, 'INVALID_REQUEST')
    if (paymentSettings(world, practiceId).state !== 'on')
      return refuse(409, 'PAYMENTS_NOT_READY', { reason: 'not_set_up' })
    if (channel === 'text' && !asked.consent_basis)
      return refuse(409, 'CONSENT_REQUIRED', { allowed_channels: ['email', 'qr', 'link'] })
    const person_id = textOrNull(asked.person_id)
    // The latest request to the same person for the same items within ten minutes. Items are
    // compared as JSON text, so their order counts too. Without a `person_id` nothing is ever
    // alike.
    const alike = paymentRequests(world).findLast(
      ({ row }) =>
        person_id !== null &&
        row.person_id === person_id &&
        JSON.stringify(row.items) === JSON.stringify(items) &&
        world.now() - Date.parse(textOf(row.created_at)) < 10 * MINUTE_MS,
    )
    // Only a literal `true` confirms. The age is rounded down: 9 minutes 59 seconds is reported as
    // 9.
    if (alike && asked.confirm_duplicate !== true) {
      const { id, created_by_sub, created_at } = alike.row
      const minutes_ago = Math.floor((world.now() - Date.parse(textOf(created_at))) / MINUTE_MS)
      return refuse(409, 'DUPLICATE_RECENT', { previous_request_id: id, created_by_sub, minutes_ago })
    }
    // A payer replaces the recipient entirely, even if it has neither phone nor email. The phone
    // goes before the email.
    const payer = isRecordObject(asked.payer) ? asked.payer : null
    const { phone, email } = payer ?? recordOf(asked.recipient)
    const { row } = addRequest(
      world,
      practiceId,
      {
        items,
        channel,
        person_id,
        recipient: textOrNull(phone) ?? textOrNull(email),
        has_payer: payer !== null,
        line_id: textOrNull(asked.line_id),
        appointment_id: textOrNull(asked.appointment_id),
        tip_for_sub: textOrNull(asked.tip_for_sub),
        created_by_sub: person.sub,
        memo_sealed: asked.memo_sealed,
        outbox_id: randomUUID(),
      },
      numberOrNull(asked.expires_in_days) ?? 14,
    )
    const { id, number, status, amount_cents, expires_at, pay_url, outbox_id } = row
    // The caller needs `outbox_id` from this answer to undo the request within that time.
    const undo_until = new Date(world.now() + UNDO_MS).toISOString()
    const head = { id, number, status, amount_cents, expires_at, pay_url, outbox_id }
    return { ...ok({ ...head, undo_until, scheduled_for: null, warnings: [] }), requestId: id }
  }

  const refund: Write = (stored, { amount_cents }, request, caller) => {
    const { row } = stored
    // A missing amount becomes 0 and is refused. With 15,000 paid and 5000 refunded, `left` is
    // 10,000, the most that can still go back.
    const cents = numberOrNull(amount_cents) ?? 0
    const left = (row.paid_cents ?? 0) - row.refunded_cents
    if (!isPaid(stored) || !row.method || cents <= 0 || cents > left) return refuse(409, 'REFUND_NOT_POSSIBLE')
    // When it is held back, that answer is returned before anything changes, so the refunded sum
    // stays as it was.
    const held =
      cents > REFUND_THRESHOLD_CENTS && holdBack(world, request, caller, 'payments_refund_over_threshold', cents)
    if (held) return held
    // The sum of all refunds so far: 5000 + 10,000 equals the 15,000 paid and gives `refunded`,
    // while anything less gives `partly_refunded`.
    const refunded_cents = row.refunded_cents + cents
    change(world, stored, 'refunded', {
      refunded_cents,
      status: refunded_cents === row.paid_cents ? 'refunded' : 'partly_refunded',
    })
  }

  // Both ways of closing end in `canceled`; only the event tells a wrong recipient from a plain
  // cancellation. A payment under way blocks them as well as a finished one.
  const closeAs =
    (event: string): Write =>
    (stored) => {
      if (isPaid(stored)) return refuse(409, 'ALREADY_PAID')
      if (stored.row.status === 'paying') return refuse(409, 'PAYING_NOW')
      change(world, stored, event, { status: 'canceled' })
    }
  // Records an event and leaves the fields of the request to `change`, with no condition on its
  // status.
  const noted =
    (event: string): Write =>
    (stored) =>
      change(world, stored, event)

  // Exactly ten seconds is still in time. The `outbox_id` must match as well, so knowing the
  // request's id isn't enough.
  const undo: Write = (stored, { outbox_id }) => {
    const late = world.now() - Date.parse(textOf(stored.row.created_at)) > UNDO_MS
    if (late || outbox_id !== stored.row.outbox_id) return refuse(409, 'TOO_LATE')
    change(world, stored, 'undone', { status: 'canceled' })
  }

  const remind: Write = (stored) => {
    if (isPaid(stored)) return refuse(409, 'ALREADY_PAID')
    changeState(world, stored, 'reminded', { reminded_at: timestamp(world) })
  }

  const sendNow: Write = (stored) => {
    if (stored.row.status !== 'scheduled') return refuse(409, 'TOO_LATE')
    changeState(world, stored, 'sent', { scheduled_for: null }, { status: 'sent' })
  }

  // The new 14 days count from now, not from the old expiry.
  const sendAgain: Write = (stored) => {
    if (isPaid(stored)) return refuse(409, 'ALREADY_PAID')
    const expires_at = new Date(world.now() + 14 * DAY_MS).toISOString()
    changeState(world, stored, 'sent again', { expires_in_days: null }, { status: 'sent', expires_at })
  }

  // The version has to be the one the caller last read, or an edit made in between would be
  // overwritten unnoticed.
  const edit: Write = (stored, body) => {
    if (body.version !== stored.row.version) return refuse(409, 'VERSION_CHANGED')
    const items = body.items === undefined ? null : itemsFrom(body)
    const days = numberOrNull(body.expires_in_days)
    // Parts that the body leaves out stay as they are. New items bring a new total: two at 15,000
    // and one at 5000 make 35,000. `memo_sealed` is tested by its presence, so a null can clear
    // it.
    change(world, stored, 'edited', {
      ...(items && {
        items,
        amount_cents: items.reduce((sum, { amount_cents, qty }) => sum + (amount_cents ?? 0) * (qty ?? 1), 0),
      }),
      ...(days && { expires_at: new Date(world.now() + days * DAY_MS).toISOString() }),
      ...('memo_sealed' in body && { memo_sealed: body.memo_sealed }),
    })
  }

  const paidOtherWay: Write = (stored, { method, amount_cents }) => {
    if (isPaid(stored)) return refuse(409, 'ALREADY_PAID')
    change(world, stored, 'paid another way', {
      status: 'paid_other_way',
      method: oneOf(PAYMENTS_OTHER_WAY_METHODS, method),
      paid_cents: numberOrNull(amount_cents),
      paid_at: timestamp(world),
    })
  }

  // Receipt and evidence differ in their title alone.
  const pdf = (title: string) =>
    onRequest(async ({ row }) => ({
      status: 200,
      headers: { 'Content-Type': 'application/pdf' },
      body: await pdfOf([[title, `${row.number}`, ...row.items.map(({ label }) => label ?? ''), 'Fictional.']]),
    }))

  // Creating uses `onceByKey` directly, as there is no stored request yet for `write` to find. The
  // `refund` right covers keeping the money and noting a dispute too, not just refunds.
  return {
    'GET /payments/services': withRight(world, 'send', () => ok({ services: SERVICES })),
    'GET /payments/requests': withRight(world, 'send', ({ query }, { practiceId }) =>
      listPage(world, practiceId, query),
    ),
    'GET /payments/requests/:id': onRequest((stored) => ok({ request: shown(stored), timeline: stored.timeline })),
    'POST /payments/requests': withRight(world, 'send', (request, caller) =>
      onceByKey(world, request, caller, () => create(request, caller)),
    ),
    'PATCH /payments/requests/:id': write('send', edit),
    'POST /payments/requests/:id/undo': write('send', undo),
    'POST /payments/requests/:id/send-now': write('send', sendNow),
    'POST /payments/requests/:id/remind': write('send', remind),
    'POST /payments/requests/:id/send-again': write('send', sendAgain),
    'POST /payments/requests/:id/resend-receipt': write('send', noted('receipt sent again')),
    'POST /payments/requests/:id/cancel': write('send', closeAs('canceled')),
    'POST /payments/requests/:id/wrong-recipient': write('send', closeAs('wrong recipient')),
    'POST /payments/requests/:id/paid-other-way': write('send', paidOtherWay),
    'POST /payments/requests/:id/paid-other-way/undo': write('send', (stored) =>
      change(world, stored, 'not paid after all', { status: 'sent', method: null, paid_cents: 0, paid_at: null }),
    ),
    'POST /payments/requests/:id/refunds': write('refund', refund),
    'POST /payments/requests/:id/keep': write('refund', noted('kept')),
    'POST /payments/requests/:id/client-disputed': write('refund', noted('the client disputed it')),
    'GET /payments/requests/:id/receipt.pdf': pdf('Receipt'),
    'GET /payments/requests/:id/evidence.pdf': pdf('Payment evidence'),
    'POST /payments/send-plan': withRight(world, 'send', () =>
      ok({
        can_send_now: true,
        scheduled_for: null,
        default_mode: 'now',
        client_local_time: new Date(world.now()).toTimeString().slice(0, 5),
        reason: 'inside_hours',
      }),
    ),
    'POST /payments/ask-owner': withRight(world, 'send', (request, caller) =>
      onceByKey(world, request, caller, () => ok({ sent: true })),
    ),
  }
}
