/*
 * Checks that raising the session epoch cuts off a person's requests, both pending and new.
 */
import { expect, test, vi } from 'vitest'

import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'

import type { KeyRequest } from './keyRequest.ts'
import { signedInAs } from './signedIn.ts'

test('after a sign-out, a response under way is dropped and no further request is sent', async () => {
  const send = vi.fn<KeyRequest>(async () => ({ status: 200, data: {} }))
  const { request } = signedInAs({ practiceId: 'willow', sub: 'dana', deviceId: null, devicePublicKeyB64: null }, send)
  const underWay = request('/lines')
  // Raised before underWay is awaited, so its 200 answer is rejected instead of delivered.
  sessionEpoch.raise()
  await expect(underWay).rejects.toThrow('SESSION_ENDED_MEANWHILE')
  await expect(request('/lines')).rejects.toThrow('SESSION_ENDED_MEANWHILE')
  // The single call is underWay's; the second request rejects before reaching send.
  expect(send).toHaveBeenCalledOnce()
})
