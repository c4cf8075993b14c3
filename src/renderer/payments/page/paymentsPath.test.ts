/*
 * Checks where paymentsPath leads for good, forbidden and malformed addresses, looking only at the
 * canonical path.
 */
import { expect, test } from 'vitest'

import type { PaymentsCapability } from '#shared/practice/payments.ts'

import { paymentsPath } from './paymentsPath.ts'

/**
 * Fills in just the right that the path code reads; the cast covers the rest.
 */
const who = (view_totals: boolean) => ({ state: 'on', actions: { view_totals } }) as PaymentsCapability

// The 129 characters are one over the limit for a request id, and "%E0%A4%A" is a broken escape
// that makes decodeURIComponent throw.
test.each([
  ['', true, '/payments/requests'],
  ['payouts', false, '/payments/requests'],
  ['payouts/po_1?x=1', true, '/payments/payouts/po_1'],
  ['payouts/1', true, '/payments/payouts'],
  [`requests/${'a'.repeat(129)}`, true, '/payments/requests'],
  ['requests/a%20b', true, '/payments/requests'],
  ['requests/%E0%A4%A', true, '/payments/requests'],
  ['requests/a-b_1/more', true, '/payments/requests/a-b_1'],
  ['refunds/a', true, '/payments/requests'],
])('"%s", with the right to see totals %s, leads to %s', (rest, totals, canonical) =>
  expect(paymentsPath(rest, who(totals)).canonical).toBe(canonical),
)
