/*
 * Keeps each practice's payout account and list of payouts, and answers the routes that read them
 * or set the account up. payOut turns card payments from the shared request records into a payout
 * and marks those requests, which keeps them out of the next one. The account starts as
 * 'not_started', becomes 'creating' through the POST route and takes later statuses from
 * setAccount, which also moves the state in the practice's payments settings. New payouts go to
 * the front of the list, and both the paging and the choice of the next payout rest on that order.
 */
import { randomBytes } from 'node:crypto'

import type { PayoutAccountWord, PayoutItem, PayoutLines, PayoutSummary } from '#shared/practice/payments.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { isAdmin } from '#standin/lines.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import { fullName, signedIn, type World } from '#standin/world.ts'

import { onceByKey } from './onceByKey.ts'
import { mayIn, paymentSettings, withRight } from './paymentSettings.ts'
import { paymentRequests } from './requestRecords.ts'

const PAGE = 20

interface Account {
  status: PayoutAccountWord | 'creating'
  setUpBy: string | null
  due: number
  /**
   * The UTC day of the last reminder as YYYY-MM-DD, null before the first.
   */
  remindedOn: string | null
  /** How often the processor was asked to make an account. */
  created: number
}

export interface StoredPayout extends PayoutSummary {
  manual: boolean
  /**
   * Null for a payout made by hand, which isn't built from requests and so has no breakdown.
   */
  lines: PayoutLines | null
  items: PayoutItem[]
}

interface Payouts {
  account: Account
  payouts: StoredPayout[]
}

export function payoutsOf(world: World, practiceId: string): Payouts {
  const all = world.feature<Record<string, Payouts>>('payouts', () => ({}))
  return (all[practiceId] ??= {
    account: { status: 'not_started', setUpBy: null, due: 0, remindedOn: null, created: 0 },
    payouts: [],
  })
}

const newId = () => `po_${randomBytes(9).toString('hex')}`
/**
 * Cuts at midnight UTC: 23:30 and 00:10 UTC are forty minutes apart but give two different days.
 */
const dayOf = (at: number) => new Date(at).toISOString().slice(0, 10)

/** The fees of one card payment, in whole cents. */
function itemFor(amount_cents: number, request_id: string, request_number: string | null): PayoutItem {
  // Each fee is rounded to a whole cent on its own and the net is what remains, so the three add
  // up to the amount exactly. For 15,000 cents the fees are 435 + 30 = 465 and 75, which leaves
  // 14,460.
  const stripe_fee_cents = Math.round((amount_cents * 29) / 1000) + 30
  const kivo_fee_cents = Math.round(amount_cents / 200)
  const net_cents = amount_cents - stripe_fee_cents - kivo_fee_cents
  return { kind: 'payment', request_id, request_number, amount_cents, stripe_fee_cents, kivo_fee_cents, net_cents }
}

/** Sends everything that clients have paid by card to the practice's bank. Null when there is nothing. */
export function payOut(world: World, practiceId: string, status: PayoutSummary['status'] = 'in_transit') {
  // A request stays due until it carries a payout's id. The amount taken is paid_cents, so a tip
  // is part of it.
  const due = paymentRequests(world).filter(
    ({ row, payoutId, practiceId: owner }) =>
      owner === practiceId && !payoutId && (row.paid_cents ?? 0) > 0 && row.method === 'card',
  )
  const items = due.map(({ row }) => itemFor(row.paid_cents ?? 0, row.id, row.number))
  if (items.length === 0) return null
  const sum = (key: 'amount_cents' | 'stripe_fee_cents' | 'kivo_fee_cents' | 'net_cents') =>
    items.reduce((total, item) => total + item[key], 0)
  // The amount is the net sum, while the lines start from the gross and carry the fees as negative
  // numbers. That way the lines add up to the amount: 15,000 - 465 - 75 = 14,460.
  const payout: StoredPayout = {
    id: newId(),
    amount_cents: sum('net_cents'),
    arrival_date: dayOf(world.now() + 2 * DAY_MS),
    status,
    automatic: true,
    bank_last4: '6789',
    failure_code: null,
    manual: false,
    lines: {
      payments_cents: sum('amount_cents'),
      refunds_cents: 0,
      stripe_fees_cents: -sum('stripe_fee_cents'),
      kivo_fees_cents: -sum('kivo_fee_cents'),
      disputes_cents: 0,
      other_stripe_payments_cents: 0,
    },
    items,
  }
  // These are the stored records themselves, so the mark lasts. Without it the next call would pay
  // out the same money again.
  for (const one of due) one.payoutId = payout.id
  payoutsOf(world, practiceId).payouts.unshift(payout)
  return payout
}

/** A payout that someone made in the processor's dashboard. */
export function payOutByHand(world: World, practiceId: string, amount_cents: number): void {
  // No request is marked here, so card payments that are still due stay due for payOut.
  payoutsOf(world, practiceId).payouts.unshift({
    id: newId(),
    amount_cents,
    arrival_date: dayOf(world.now() + DAY_MS),
    status: 'paid',
    automatic: false,
    bank_last4: '6789',
    failure_code: null,
    manual: true,
    lines: null,
    items: [],
  })
}

function accountBody(world: World, { status, setUpBy, due }: Account) {
  // An account that needs information still takes charges and pays out; what is missing shows only
  // in the requirements.
  const active = status === 'active' || status === 'needs_info'
  // Undefined while nobody has begun the setup, which makes the name and the representative's
  // state null below.
  const owner = world.records.people.find(({ sub }) => sub === setUpBy)
  return {
    status,
    ready: active,
    charges_enabled: active,
    payouts_enabled: active,
    requirements_due: {
      count: due,
      earliest_deadline: due > 0 ? new Date(world.now() + 5 * DAY_MS).toISOString() : null,
      past_due_count: 0,
    },
    disabled_reason: status === 'restricted' ? 'requirements.past_due' : null,
    set_up_by: owner ? { name: fullName(owner) } : null,
    set_up_by_sub: setUpBy,
    representative_state: owner ? 'current' : null,
    representative_notice: null,
    payout_method_hint: active ? 'Cascade Bank •••• 6789' : null,
  }
}

/** The processor's decision about the practice's account. */
export function setAccount(world: World, practiceId: string, status: PayoutAccountWord): void {
  const { account } = payoutsOf(world, practiceId)
  account.status = status
  account.due = ['needs_info', 'restricted'].includes(status) ? 2 : 0
  // The settings have to move together with the account, because the capabilities are answered
  // from the settings alone. Every status but these two, 'restricted' included, gives
  // 'onboarding'.
  paymentSettings(world, practiceId).state = ['active', 'needs_info'].includes(status) ? 'on' : 'onboarding'
}

export function payoutRoutes(world: World): Routes {
  return {
    'GET /payments/payouts': withRight(world, 'view_totals', ({ query }, { practiceId }) => {
      const { payouts } = payoutsOf(world, practiceId)
      // The cursor is the id of the last row already sent. findIndex gives -1 when there is no
      // cursor or no such payout, so the page then starts at 0; a cursor found at index 19 starts
      // it at 20.
      const from = payouts.findIndex(({ id }) => id === query.get('cursor')) + 1
      const rows = payouts.slice(from, from + PAGE)
      // The newest payout comes first, so the last match is the one that has been under way
      // longest.
      const next = payouts.findLast(({ status }) => status === 'pending' || status === 'in_transit')
      return ok({
        balance: { available_cents: 0, pending_cents: next?.amount_cents ?? 0 },
        negative_balance_cents: null,
        next_payout: next ?? null,
        rows,
        next_cursor: from + PAGE < payouts.length ? rows.at(-1)?.id : null,
      })
    }),
    'GET /payments/payouts/:id': withRight(world, 'view_totals', ({ params }, { practiceId }) => {
      const payout = payoutsOf(world, practiceId).payouts.find(({ id }) => id === params.id)
      return payout ? ok({ ...payout, exportable: true, complete: true }) : refuse(404, 'NOT_FOUND')
    }),
    'GET /payments/account': withRight(world, 'settings', (_request, { practiceId }) =>
      ok(accountBody(world, payoutsOf(world, practiceId).account)),
    ),
    'POST /payments/account': signedIn(world, (request, caller) => {
      const { account } = payoutsOf(world, caller.practiceId)
      const owner_first_name = world.records.people.find(({ sub }) => sub === account.setUpBy)?.firstName
      if (!mayIn(world, caller, 'setup')) return refuse(403, 'OWNER_SETS_UP_PAYOUTS', { owner_first_name })
      return onceByKey(world, request, caller, () => {
        // This check belongs inside the callback. Ahead of onceByKey it would refuse a repeat of
        // the very request that set the status to 'creating'.
        if (account.status !== 'not_started') return refuse(409, 'ALREADY_IN_PROGRESS')
        Object.assign(account, { status: 'creating', setUpBy: caller.person.sub, created: account.created + 1 })
        paymentSettings(world, caller.practiceId).state = 'onboarding'
        return ok({ status: 'creating' })
      })
    }),
    'POST /payments/account/onboarding-link': signedIn(world, (request, caller) => {
      const { account } = payoutsOf(world, caller.practiceId)
      if (!mayIn(world, caller, 'setup')) return refuse(403, 'OWNER_CONTINUES_WITH_STRIPE')
      if (account.status === 'not_started') return refuse(409, 'PAYMENTS_ACCOUNT_NOT_SET_UP')
      return onceByKey(world, request, caller, () =>
        ok({ url: `https://connect.stripe.com/setup/s/${randomBytes(9).toString('hex')}` }),
      )
    }),
    'POST /payments/account/remind-owner': signedIn(world, (_request, caller) => {
      const { account } = payoutsOf(world, caller.practiceId)
      if (!isAdmin(world, caller)) return refuse(403, 'PAYMENTS_FORBIDDEN')
      // A reminder is for admins who can't do the setup themselves.
      if (mayIn(world, caller, 'setup')) return refuse(409, 'YOU_SET_UP_PAYOUTS')
      const today = dayOf(world.now())
      // The day is kept on the account, so the limit is one reminder per practice and UTC day,
      // whichever admin asks.
      if (account.remindedOn === today) return refuse(429, 'RATE_LIMITED')
      account.remindedOn = today
      return ok({ sent: true })
    }),
  }
}
