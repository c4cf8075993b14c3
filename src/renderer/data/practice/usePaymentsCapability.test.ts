/*
 * Holds each capability read open until the test answers it, so that answers can arrive after the
 * practice has changed. The hook's store outlives single reads, and the later steps build on the
 * capability that the earlier ones left there. The payout role is checked apart from the hook, as
 * a plain function.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { PaymentsCapability, PaymentsResult } from '#shared/practice/payments.ts'

import { markPaymentsCapabilityStale, payoutRoleOf, usePaymentsCapability } from './usePaymentsCapability.ts'

afterEach(() => vi.unstubAllGlobals())

type Answer = PaymentsResult<{ payments: PaymentsCapability }>
const capability = (state: string, actions = {}) => ({ state, actions }) as PaymentsCapability
const ON = capability('on')

test('only a refusal clears a known capability, and an answer for the practice before is dropped', async () => {
  // Answered oldest first: the read for "willow" gets "paused", which is dropped, and the one for
  // "harbor" gets "on".
  const waiting: ((answer: Answer) => void)[] = []
  playKivo({ payments: { capability: () => new Promise((resolve) => waiting.push(resolve)) } })
  const answer = (given: Answer) => act(async () => waiting.shift()?.(given))
  const { result, rerender } = renderHook((id) => usePaymentsCapability(true, id), { initialProps: 'willow' })

  rerender('harbor')
  await answer({ ok: true, payments: capability('paused') })
  expect(result.current).toMatchObject({ capability: null, loaded: false })
  await answer({ ok: true, payments: ON })

  // The order matters: OFFLINE must find a known capability to keep, before NOT_ALLOWED clears it.
  for (const [code, left] of [
    ['OFFLINE', ON],
    ['NOT_ALLOWED', null],
  ] as const) {
    // Starts the read that the next answer settles.
    await act(async () => markPaymentsCapabilityStale())
    await answer({ error: { code } })
    expect(result.current).toMatchObject({ capability: left, loaded: true })
  }
})

// `setup` outranks `settings`, and "read_only" gives no role even with `setup`.
test.each([
  ['available', { setup: true, settings: true }, 'owner'],
  ['on', { settings: true }, 'admin'],
  ['on', { send: true }, null],
  ['read_only', { setup: true }, null],
])('payments that are %s with %j give the payout role %s', (state, actions, role) =>
  expect(payoutRoleOf(capability(state, actions))).toBe(role),
)
