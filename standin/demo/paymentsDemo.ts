/*
 * Builds a payment history for the practice and offers actions that play the client, the bank and
 * the payout account. A request is made first, then paid or moved to another state, and payouts
 * gather what was paid, so the seed runs these steps in that order with dates going back about
 * forty days. Amounts are whole cents throughout and become dollars only in the text shown.
 * Actions on a request pick it by id and pass its stored row to the same functions the seed uses.
 */
import { PAYMENTS_ACCOUNT_STATUSES, type PaymentRequestItem } from '#shared/practice/payments.ts'
import { DAY_MS, HOUR_MS } from '#shared/time/day.ts'
import { oneOf } from '#shared/values/read.ts'
import { payOut, payOutByHand, payoutsOf, setAccount } from '#standin/payments/payouts.ts'
import {
  addRequest,
  change,
  changeState,
  isOpen,
  pay,
  paymentRequests,
  SERVICES,
  type ServerRequest,
  type StoredRequest,
} from '#standin/payments/requestRecords.ts'
import type { World } from '#standin/world.ts'

import { clientIds } from './contactsDemo.ts'
import type { Demo, DemoField, DemoService } from './demo.ts'
import { clientField, CLIENTS, DAY, DEMO, HOUR, worldAgo } from './demoPractice.ts'

const { practiceId } = DEMO

/**
 * The label does three jobs: it is shown, it finds the service, and it decides whether a tip is
 * allowed. A label that matches no service gets a null id, and any wording other than 'Therapy
 * session' turns tips off.
 */
const itemOf = (label: string, amount_cents: number, qty = 1): PaymentRequestItem => ({
  service_id: SERVICES.find((service) => service.label === label)?.id ?? null,
  label,
  amount_cents,
  qty,
  tip_allowed: label === 'Therapy session',
})

const SESSION = itemOf('Therapy session', 15_000)

/**
 * The phone both finds the contact and serves as the default recipient, with a null person if it
 * is unknown. The extra fields are spread last and win: Theo's request can go to another payer
 * while still belonging to Theo.
 */
function ask(
  world: World,
  phone: string,
  items: PaymentRequestItem[],
  fields: Partial<ServerRequest> = {},
  days?: number,
): StoredRequest {
  const person_id = clientIds(world)[phone] ?? null
  const given = { channel: 'text', created_by_sub: DEMO.owner, recipient: phone, person_id, ...fields }
  return addRequest(world, practiceId, { items, ...given }, days)
}

function seed(world: World): void {
  // Takes minutes, the unit that DAY and HOUR are counted in here; DAY_MS and HOUR_MS belong to
  // sums made directly on the world's clock.
  const ago = (minutes: number) => worldAgo(world, minutes)
  const { maya, jordan, priya, theo, grace, noah } = CLIENTS
  // The account is made active before the first payout in the loop below.
  setAccount(world, practiceId, 'active')
  payoutsOf(world, practiceId).account.setUpBy = DEMO.owner

  // The rounds run from oldest to newest: 40, 33, 26, 19 and 12 days ago. Each request is paid
  // three hours later and paid out a day after it was made. The second round passes 1000 instead
  // of 0, and the third turns its payout into a failed one, if there was a payout at all.
  for (const [weeks, client] of [maya, jordan, grace, maya, theo].entries()) {
    const at = 40 * DAY - weeks * 7 * DAY
    pay(ago(at - 3 * HOUR), ask(ago(at), client.phone, [SESSION]), 'card', weeks === 1 ? 1000 : 0)
    const payout = payOut(ago(at - DAY), practiceId, 'paid')
    if (payout && weeks === 2) Object.assign(payout, { status: 'failed', failure_code: 'account_closed' })
  }
  payOutByHand(ago(6 * DAY), practiceId, 20_000)
  // The inner call creates the request before pay runs, although it is written as an argument. The
  // email address replaces the phone as recipient, but the phone still finds the contact.
  pay(
    ago(30 * HOUR),
    ask(ago(2 * DAY), priya.phone, [itemOf('Intake session', 18_000)], { channel: 'email', recipient: priya.email }),
  )
  // Comes ten hours after the payment above, and names no final status, unlike the payouts in the
  // loop.
  payOut(ago(20 * HOUR), practiceId)

  const cash = ask(ago(9 * DAY), noah.phone, [itemOf('Letter or form', 4500)])
  // Cash does not go through pay; the method, amount and time are written onto the request
  // instead. The 4500 cents match the item, and paid_at is the same moment as the change.
  change(ago(8 * DAY), cash, 'paid another way', {
    status: 'paid_other_way',
    method: 'cash',
    paid_cents: 4500,
    paid_at: new Date(world.now() - 8 * DAY_MS).toISOString(),
  })
  const late = ask(ago(18 * DAY), jordan.phone, [SESSION])
  change(ago(4 * DAY), late, 'expired', { status: 'expired', can_send_again: true })

  // Two items make 15,000 + 4,500 cents, so this request asks for $195.00.
  const opened = ask(ago(3 * DAY), maya.phone, [SESSION, itemOf('Letter or form', 4500)])
  changeState(ago(2 * DAY), opened, 'opened', { opened_at: new Date(world.now() - 2 * DAY_MS).toISOString() })
  ask(ago(13 * DAY), grace.phone, [SESSION], { kind: 'missed_visit_fee' })
  // A quantity of 2 at 15,000 cents comes to $300.00, asked for by the colleague and sent to
  // someone other than the client.
  ask(ago(5 * HOUR), theo.phone, [itemOf('Therapy session', 15_000, 2)], {
    recipient: 'Marisol Alvarez',
    has_payer: true,
    created_by_sub: DEMO.colleague,
  })
  const unopened = ask(ago(2 * DAY), noah.phone, [SESSION], { channel: 'link' })
  // The request is two days old and this is recorded one day ago, hence one day unopened.
  changeState(ago(DAY), unopened, 'not opened', { not_opened_days: 1, shared_by_link: false })
  const tomorrow = new Date(world.now() + 14 * HOUR_MS).toISOString()
  changeState(
    ago(30),
    ask(ago(30), priya.phone, [SESSION]),
    'scheduled',
    { scheduled_for: tomorrow },
    { status: 'scheduled' },
  )
}

/**
 * A missing amount counts as zero: null gives $0.00, and 4500 gives $45.00.
 */
const dollars = (cents: number | null) => `$${((cents ?? 0) / 100).toFixed(2)}`

export function paymentsDemo({ world, router }: DemoService): Demo {
  // Compares contact ids, so a request with no person, or one whose person is not among the demo
  // clients, reads 'someone'.
  const nameOf = ({ row }: StoredRequest) =>
    Object.values(CLIENTS).find(({ phone }) => clientIds(world)[phone] === row.person_id)?.name ?? 'someone'
  // The choices are gathered when the actions are listed, last stored first. Filtering and
  // toReversed work on copies, so the stored order stays as it was.
  const requestField = (which: (one: StoredRequest) => boolean): DemoField => ({
    name: 'request',
    label: 'Request',
    value: paymentRequests(world)
      .filter((one) => one.practiceId === practiceId && which(one))
      .toReversed()
      .map((one) => ({
        value: one.row.id,
        label: `${one.row.number} · ${nameOf(one)} · ${dollars(one.row.amount_cents)}`,
      })),
  })
  // Looks the request up by id when the action runs, so run receives the live row. With no request
  // to choose, the hint is returned and run is not called.
  const withRequest = (run: (stored: StoredRequest) => string) => (values: Record<string, string>) => {
    const stored = paymentRequests(world).find(({ row }) => row.id === values.request)
    return stored ? run(stored) : 'Request a payment first.'
  }

  return {
    title: 'Payments',
    seed: () => seed(world),
    actions: () => [
      {
        label: 'Request a payment',
        fields: [clientField, { name: 'amount', label: 'Dollars', value: '150' }],
        run: ({ from = '', amount }) => {
          // Rounding is needed because 19.99 * 100 comes out slightly below 1999 in floating
          // point.
          const cents = Math.round(Number(amount) * 100)
          // Written as a negated comparison so that NaN, from text such as 'abc', is refused too.
          // '0.99' gives 99 and is refused, while '1' gives 100 and passes.
          if (!(cents >= 100)) return 'Ask for at least one dollar.'
          return `${ask(world, from, [itemOf('Therapy session', cents)]).row.number} is in Payments.`
        },
      },
      {
        label: 'Let the client pay',
        fields: [requestField(isOpen)],
        run: withRequest((stored) => {
          pay(world, stored)
          return 'Paid. It moves to the Paid tab by itself.'
        }),
      },
      {
        label: 'Let the client open it',
        fields: [requestField(isOpen)],
        run: withRequest((stored) => {
          changeState(world, stored, 'opened', { opened_at: new Date(world.now()).toISOString() }, { status: 'opened' })
          return 'The client is looking at it.'
        }),
      },
      {
        label: 'Have the bank dispute it',
        fields: [requestField(({ row }) => row.status === 'paid')],
        run: withRequest((stored) => {
          const dashboard_url = `https://dashboard.stripe.com/disputes/${stored.row.number}`
          change(world, stored, 'disputed', {
            status: 'disputed',
            dispute: { status: 'needs_response', dashboard_url },
          })
          return 'The payment is disputed.'
        }),
      },
      {
        label: 'Send a payout',
        run: () => {
          // No payout comes back when there is nothing to pay out, and the reply then asks for a
          // payment first.
          const payout = payOut(world, practiceId)
          return payout ? `${dollars(payout.amount_cents)} are on the way to the bank.` : 'Let a client pay first.'
        },
      },
      {
        label: 'Return the latest payout',
        run: () => {
          // Picks the first payout still on its way and fails it in place, so a second press moves
          // on to another one or finds none.
          const payout = payoutsOf(world, practiceId).payouts.find(({ status }) => status === 'in_transit')
          if (!payout) return 'Send a payout first.'
          Object.assign(payout, { status: 'failed', failure_code: 'account_closed' })
          return 'It didn’t reach the bank.'
        },
      },
      {
        label: 'Decide about the payout account',
        fields: [
          {
            name: 'status',
            label: 'Status',
            value: PAYMENTS_ACCOUNT_STATUSES.map((status) => ({ value: status, label: status.replaceAll('_', ' ') })),
          },
        ],
        run: ({ status }) => {
          // A status outside the known list falls back to 'active'.
          setAccount(world, practiceId, oneOf(PAYMENTS_ACCOUNT_STATUSES, status) ?? 'active')
          return 'The payout account has changed.'
        },
      },
      {
        label: 'Lose the answer to the next reminder',
        run: () => {
          router.fail('POST /payments/requests/:id/remind', { kind: 'lost-answer' })
          return 'The client gets it once, even if you try again.'
        },
      },
    ],
  }
}
