/*
 * Checks how long the app may be used without hearing from its service. The first table gives
 * fixed times to the rule itself, the next test follows the two stamps through memory, the
 * database and a restart, and the last covers the check that combines the service's answer with
 * that rule. Times are passed in, so no test waits.
 */
import { afterEach, expect, test, vi } from 'vitest'

import { createMetaStore } from '#main/core/database/metaStore.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { sessionEndReason } from '#main/core/session/sessionEndReason.ts'

import { checkOfflineLimit, readStamps, stampWriter } from './offlineLimit.ts'
import { createOfflineStamps, offlineLimitState, type Stamps } from './offlineStamps.ts'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const NOON = Date.parse('2026-03-02T12:00:00Z')

afterEach(() => {
  sessionEndReason.clear()
  vi.restoreAllMocks()
})

// Both bounds are inclusive: exactly 72 hours and exactly ten minutes back still pass, and one
// millisecond more locks. NaN needs a row of its own because every comparison with it is false, so
// a plain `>` would let it through.
test.each<{ why: string; now: number; seen?: number; limit?: number; is: object }>([
  { why: '72 hours pass', now: NOON + 72 * HOUR, is: { locked: false, hoursSinceCheck: 72 } },
  { why: 'a moment more does not', now: NOON + 72 * HOUR + 1, is: { locked: true, reason: 'past_limit' } },
  { why: 'a limit only shortens', now: NOON + 73 * HOUR, limit: 96 * HOUR, is: { locked: true } },
  { why: 'a shorter limit', now: NOON + 2 * HOUR, limit: HOUR, is: { locked: true } },
  { why: 'ten minutes back pass', now: NOON, seen: NOON + 10 * MINUTE, is: { locked: false, hoursSinceCheck: 0 } },
  { why: 'a clock set back', now: NOON, seen: NOON + 10 * MINUTE + 1, is: { locked: true, reason: 'clock_back' } },
  { why: 'a clock that tells nothing', now: Number.NaN, is: { locked: true, reason: 'clock_back' } },
])('offlineLimitState: $why', ({ now, seen = NOON, limit, is }) => {
  expect(offlineLimitState({ lastServerOkAt: NOON, highestSeenAt: seen }, now, limit)).toMatchObject(is)
})

test('stamps are written at most once a minute, at once when the clock was ahead, and outlive a restart', () => {
  const meta = createMetaStore(createTestDatabase().getDb)
  const written: Stamps[] = []
  const write = stampWriter(meta)
  const stamps = createOfflineStamps()
  stamps.load(readStamps(meta), (both) => {
    written.push(both)
    write(both)
  })
  expect(stamps.state(NOON)).toMatchObject({ locked: true, reason: 'never_checked' })
  stamps.noteClockSeen(NOON + 20_000)
  expect(written).toHaveLength(1)
  stamps.noteServerOk(NOON + 61_000)
  stamps.noteClockSeen(NOON + 2 * HOUR)
  expect(written).toHaveLength(3)

  // The clock was seen at two hours past noon, so one hour past noon is far beyond the ten minutes
  // allowed.
  expect(stamps.state(NOON + HOUR)).toMatchObject({ locked: true, reason: 'clock_back' })
  // An answer from the service outranks the clock: it lowers the highest time seen to its own, and
  // both stamps are stored at once.
  stamps.noteServerOk(NOON + HOUR)
  expect(stamps.state(NOON + HOUR)).toMatchObject({ locked: false })
  expect(readStamps(meta)).toEqual({ lastServerOkAt: NOON + HOUR, highestSeenAt: NOON + HOUR })

  const next = createOfflineStamps()
  next.load(readStamps(meta), null)
  expect(next.state(NOON + 2 * HOUR)).toMatchObject({ locked: false, hoursSinceCheck: 1 })
  meta.set('offline_last_server_ok_at', '-5')
  expect(readStamps(meta).lastServerOkAt).toBeNull()
})

test('the check asks the service first, and waits for a wipe that its answer has begun', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const revoked = vi.fn<() => Promise<void>>(async () => {})
  const answer = { status: 401, data: { error: { code: 'SESSION_REVOKED', details: { reason: 'device_revoked' } } } }
  // With NaN as the time, the offline rule locks with `clock_back`. Any other reason therefore
  // shows that the check decided before it got that far.
  const check = (token: string | null, given: typeof answer | null) =>
    checkOfflineLimit({ token: async () => token, request: async () => given, revoked, now: () => Number.NaN })

  expect(await check(null, null)).toMatchObject({ locked: true, reason: 'signed_out' })
  expect(await check('t', null)).toMatchObject({ locked: true, reason: 'clock_back' })
  expect(await check('t', answer)).toMatchObject({ locked: true, reason: 'signed_out' })
  expect(revoked).not.toHaveBeenCalled()
  // The answer alone doesn't make the check wait for `revoked`; the recorded reason does. The
  // stubbed request bypasses the client that would record it, so the test does so by hand.
  sessionEndReason.record('SESSION_REVOKED', { reason: 'device_revoked' })
  await check('t', answer)
  expect(revoked).toHaveBeenCalledOnce()
})
