/*
 * Pins down how an account is turned into a state and into words, and how often it is polled. The
 * first two tests call pure functions with small made-up accounts; the last runs the poller on a
 * fake clock, so an hour passes at once.
 */
import { afterEach, expect, test, vi } from 'vitest'

import type { PayoutAccountView } from '#shared/practice/payments.ts'

import { continueSetupWords, needsInfoWords, payoutErrorText, payoutStateOf, type PayoutRole } from './payoutState.ts'
import { pollAccount } from './pollAccount.ts'

// Puts the real clock back even when the polling test fails halfway.
afterEach(() => void vi.useRealTimers())

/**
 * Holds just the fields these tests need, hence the cast. The changes are spread last, so they
 * replace the defaults, including the whole of requirements_due.
 */
const account = (status: string, count = 0, change: Partial<PayoutAccountView> = {}) =>
  ({
    status,
    charges_enabled: false,
    payouts_enabled: false,
    disabled_reason: null,
    requirements_due: { count, earliest_deadline: null, past_due_count: null },
    ...change,
  }) as PayoutAccountView

// Neighbouring rows often share an account and vary the role or the open form, which shows that
// 'waiting' is for owners only. The restricted pair shows that enabled charges turn unfinished
// setup into a pause.
test.each<[PayoutAccountView, PayoutRole, boolean, string]>([
  [account('not_started'), 'owner', false, 'not_set_up'],
  [account('not_started'), 'owner', true, 'waiting'],
  [account('onboarding'), 'admin', true, 'not_set_up'],
  [account('onboarding'), 'owner', false, 'continue_setup'],
  [account('review', 1), 'admin', true, 'continue_setup'],
  [account('review', 1), 'owner', true, 'waiting'],
  [account('review', 0, { disabled_reason: 'under_review' }), 'owner', true, 'review'],
  [account('restricted', 2), 'owner', false, 'continue_setup'],
  [account('restricted', 2, { charges_enabled: true }), 'owner', true, 'paused'],
  [account('disabled', 0, { disabled_reason: 'requirements.pending_verification' }), 'owner', false, 'checking'],
  [account('disabled'), 'owner', false, 'paused'],
])('%j, seen by the %s with the form open: %s, is %s', (view, role, opened, state) =>
  expect(payoutStateOf(view, role, opened)).toBe(state),
)

test('what is due is counted, and those who can’t add it learn who can', () => {
  // Month 2 is March, counted from zero, and the date is built in local time.
  const due = account('needs_info', 1, {
    requirements_due: { count: 1, earliest_deadline: new Date(2026, 2, 5).toISOString(), past_due_count: 1 },
  })
  expect(needsInfoWords(due, 'admin', 'Dana')).toEqual({
    title: 'Stripe needs 1 more thing by Mar 5',
    text: 'Only Dana, the owner, can add them in Stripe. Clients can still pay you.',
  })
  expect(continueSetupWords(due, 'admin', 'the owner')).toEqual({
    title: 'Stripe needs 1 thing from the owner',
    text: 'Some were due already, so clients can’t pay yet. Only the owner can add them in Stripe.',
  })
  expect(payoutErrorText('OWNER_SETS_UP_PAYOUTS', {}, 'the owner')).toBe('The owner sets up payouts')
  // 'toString' is inherited by every plain object, so a bare lookup in the table would find a
  // function instead of falling back to the general text.
  expect(payoutErrorText('toString', {}, 'Dana')).toBe('That didn’t work. Try again.')
})

test('the account is read ever less often, for ten minutes at most, and no more once it is ready', async () => {
  vi.useFakeTimers()
  const started = Date.now()
  const reads: number[] = []
  let status = 'onboarding'
  const read = async () => {
    reads.push((Date.now() - started) / 1000)
    return account(status)
  }
  const onEnd = vi.fn<(last: PayoutAccountView | null) => void>()
  pollAccount(read, onEnd)
  await vi.advanceTimersByTimeAsync(3_600_000)
  // The gaps are 2, 4 and 8 seconds, then 15 each time.
  expect(reads.slice(0, 6)).toEqual([0, 2, 6, 14, 29, 44])
  // From 14 on, 39 gaps of 15 seconds lead to 599. The next reading would fall at 614, past the
  // limit of 600, so the run ends there, once.
  expect([reads.at(-1), onEnd.mock.calls.length]).toEqual([599, 1])

  status = 'active'
  pollAccount(read, onEnd)
  // Stopped before its first reading has resolved, so this run never reports. The other ends on
  // its first reading, which makes two calls in total with the earlier run.
  const stop = pollAccount(read, onEnd)
  stop()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(onEnd).toHaveBeenCalledTimes(2)
})
