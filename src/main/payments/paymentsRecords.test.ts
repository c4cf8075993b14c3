/*
 * Tests the readers and checks behind payments with plain values and no service: how refusals
 * become failures, how payout accounts and payouts are read, which processor addresses are
 * accepted, and what becomes of phone numbers, consent records and send plans.
 */
import { expect, test } from 'vitest'

import { accountRefusalOf, failure, mapApiError } from './paymentsFailures.ts'
import { accountViewOf, payoutDetailOf } from './payoutRecords.ts'
import { createProcessorLinks } from './processorLinks.ts'
import { consentBody, normalisePhone } from './requestBodies.ts'
import { sendPlanOf } from './requestRecords.ts'

/**
 * Builds an error answer in the shape that the failure readers expect.
 */
const body = (code: string, details: object = {}) => ({ error: { code, details } })

// A row names only what differs from the defaults: status 409, no body and the path
// "/payments/requests". Rows without data test the choice by status, rows with data the choice by
// code.
test.each([
  { status: 404, path: '/payments/requests/r_1/cancel', gives: ['NOT_ALLOWED'] },
  { status: 404, path: '/payments/requests', gives: ['PAYMENTS_OFF'] },
  { status: 503, gives: ['STRIPE_SLOW'] },
  {
    data: body('PAYMENTS_NOT_READY', { reason: 'no_permission' }),
    gives: ['NOT_ALLOWED', { reason: 'no_permission' }],
  },
  { data: body('PAYMENTS_NOT_READY', { reason: 'odd' }), gives: ['PAYMENTS_OFF'] },
  {
    data: body('CONSENT_REQUIRED', { allowed_channels: ['email', 'fax'] }),
    gives: ['NO_CONSENT_BASIS', { allowed_channels: ['email'] }],
  },
  { data: body('CONSENT_REQUIRED', { allowed_channels: [] }), gives: ['NO_CONSENT_BASIS', { allowed_channels: [] }] },
  { data: body('CAP_REACHED', { cap: 'hold' }), gives: ['NOT_ALLOWED', { reason: 'cap_hold', lifts_at: null }] },
  { data: body('CAP_REACHED', { lifts_at: 'soon' }), gives: ['NOT_ALLOWED'] },
  { data: body('OUTSIDE_CLIENT_HOURS', { client_local_time: '24:00' }), gives: ['QUIET_HOURS'] },
  { data: body('OPTED_OUT', { reason: 'no_texts' }), gives: ['CHANNEL_BLOCKED', { channel_reason: 'opted_out' }] },
])('a refusal reads $gives', ({ status = 409, data = null, path = '/payments/requests', gives: [code, details] }) => {
  // A row without details also proves that no empty details object is left on the failure.
  expect(mapApiError(status, data, path)).toEqual({ error: { code, ...(details && { details }) } })
})

test('a refusal about the payout account may name who can go on, but no markup', () => {
  // The reason is there to be lost: the last check expects FAILED without it.
  const general = failure('FAILED', { reason: 'x' })
  const named = (owner_first_name: string) =>
    accountRefusalOf(403, body('OWNER_SETS_UP_PAYOUTS', { owner_first_name }), general)
  expect(named('  Dana ')).toEqual(failure('OWNER_SETS_UP_PAYOUTS', { owner_first_name: 'Dana' }))
  // The name is dropped as a whole and not stripped of its tag.
  expect(named('<b>Dana')).toEqual(failure('OWNER_SETS_UP_PAYOUTS'))
  expect(accountRefusalOf(429, null, general)).toEqual(failure('RATE_LIMITED'))
  // Objects inherit toString, so a lookup that doesn't ask for own keys would fail here.
  expect(accountRefusalOf(500, body('toString'), general)).toEqual(failure('FAILED'))
})

test('an account in a state that this build doesn’t know is no failed read', () => {
  // A status in unknown words still gives a view, but a status that is no text gives none.
  expect(accountViewOf({ status: 'frozen', charges_enabled: true })).toMatchObject({ status: 'unknown' })
  expect(accountViewOf({ status: 5 })).toBeNull()
})

test('a payout is complete only if every part of it could be read', () => {
  const lines = {
    payments_cents: 100,
    refunds_cents: 0,
    stripe_fees_cents: -3,
    kivo_fees_cents: 0,
    disputes_cents: 0,
    other_stripe_payments_cents: 0,
  }
  // The item leaves out kivo_fee_cents, which the first check expects to be read as 0. The amounts
  // agree: 100 less a fee of 3 is 97.
  const item = { kind: 'payment', amount_cents: 100, net_cents: 97, stripe_fee_cents: 3 }
  const payout = { id: 'po_1', amount_cents: 97, automatic: true, complete: true, lines, items: [item] }
  expect(payoutDetailOf(payout)).toMatchObject({ complete: true, items: [{ kivo_fee_cents: 0 }] })
  // Each round spoils one field: an unknown kind, a fraction of a cent, a number given as text.
  // The payout is still returned, but no longer as complete.
  for (const odd of [{ kind: 'gift' }, { net_cents: 9.5 }, { stripe_fee_cents: '3' }])
    expect(payoutDetailOf({ ...payout, items: [{ ...item, ...odd }] })).toMatchObject({ complete: false })
  expect(payoutDetailOf({ ...payout, lines: { ...lines, refunds_cents: null } })).toMatchObject({ complete: false })
  // A manual payout drops its lines and items even though they are given, and still counts as
  // complete.
  expect(payoutDetailOf({ ...payout, manual: true })).toMatchObject({ lines: null, items: [], complete: true })
})

test('only the processor’s own addresses are opened', () => {
  const dashboard = 'https://dashboard.pay.example'
  const { stripeDashboardUrl, onboardingUrlOf } = createProcessorLinks({ domain: 'pay.example', dashboard })
  expect(stripeDashboardUrl(`${dashboard}/disputes/1`)).toBe(`${dashboard}/disputes/1`)
  // These begin like the dashboard's address but go on to another host, a backslash, a space or a
  // port; the last value is no text at all.
  for (const url of [`${dashboard}.evil.test/`, `${dashboard}/\\evil.test`, `${dashboard}/ x`, `${dashboard}:8443/`, 5])
    expect(stripeDashboardUrl(url)).toBeNull()
  expect(onboardingUrlOf('https://connect.pay.example/setup')).toBe('https://connect.pay.example/setup')
  // In turn: a host that merely ends in the same letters, a user name, another port and another
  // scheme. The subdomain above is accepted.
  for (const url of ['https://evilpay.example/', 'https://me@pay.example/', 'https://pay.example:444/', 'javascript:1'])
    expect(onboardingUrlOf(url)).toBeNull()
})

test('numbers, consent records and send plans are checked before they are used', () => {
  // Ten digits gain +1, eleven digits beginning with 1 gain only the plus, and a number with 0
  // after the plus is refused.
  expect(['(555) 123-4567', '1 555 123 4567', '+0123456789'].map(normalisePhone)).toEqual([
    '+15551234567',
    '+15551234567',
    null,
  ])
  const entries = (count: number) => Object.fromEntries(Array.from({ length: count }, (_, at) => [`k${at}`, at]))
  // The list is left out and doesn't count towards the limit: sixteen plain entries pass beside
  // it, seventeen are refused.
  expect(consentBody({ ...entries(16), list: [] })).toEqual(entries(16))
  expect(consentBody(entries(17))).toBeNull()
  const plan = { can_send_now: false, default_mode: 'scheduled', reason: 'after_practice_hours' }
  // A scheduled plan needs its time; a missing local time is merely null.
  expect(sendPlanOf({ ...plan, scheduled_for: null })).toBeNull()
  expect(sendPlanOf({ ...plan, scheduled_for: '2026-03-01T10:00:00Z' })).toMatchObject({ client_local_time: null })
})
