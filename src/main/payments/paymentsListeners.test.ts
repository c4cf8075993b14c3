/*
 * Tests how a signal frame becomes a change event or is dropped.
 */
import { expect, test } from 'vitest'

import { paymentsChangeOf } from './paymentsListeners.ts'

test('a payments frame with an invalid id sends no event', () => {
  // An invalid request_id isn't replaced by the valid second id.
  expect(paymentsChangeOf({ request_id: '../x', payment_request_id: 'p' })).toBeNull()
  expect(paymentsChangeOf({ payment_request_id: 'p', status: 'paid' })).toEqual({ requestId: 'p', status: 'paid' })
})
