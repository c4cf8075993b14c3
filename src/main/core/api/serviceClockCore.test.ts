/*
 * Runs the clock against a simulated service with a known offset, and checks that the estimate
 * closes in on it and follows a correction.
 */
import { expect, test } from 'vitest'

import { createServiceClock } from './serviceClockCore.ts'

function setUp() {
  let local = Date.UTC(2026, 0, 1, 12, 0, 0, 250)
  const clock = createServiceClock(() => local)
  /** One request to a service whose clock is `offset` ahead; it dates its response just before the end. */
  function respond(offset: number, takesMs = 40) {
    const sentAt = local
    local += takesMs
    // `toUTCString` drops the milliseconds, so one response leaves up to a second of doubt.
    clock.noteResponse(new Date(local - 10 + offset).toUTCString(), sentAt)
    // Moves each request to another fraction of a second, so that repeated responses narrow the
    // range.
    local += 333
  }
  return { clock, respond, local: () => local }
}

test.each([-600_000, 3000, 365 * 86_400_000])('an offset of %d ms is found, and never overstated', (offset) => {
  const { clock, respond, local } = setUp()
  respond(offset, 20_000)
  expect(Math.abs(clock.offsetMs() - offset)).toBeLessThan(1000)
  for (let count = 0; count < 20; count += 1) respond(offset)
  expect(Math.abs(clock.now() - local() - offset)).toBeLessThan(100)
  expect(clock.earliestAt(local())).toBeLessThanOrEqual(local() + offset)
})

test('a corrected clock is used as it is from the next response on; a missing header changes nothing', () => {
  const { clock, respond, local } = setUp()
  respond(600_000)
  clock.noteResponse(undefined, local())
  expect(clock.offsetMs()).toBeGreaterThan(599_000)
  // This range does not overlap the one near 600,000 ms, so it replaces it; it contains 0, which
  // gives no offset.
  respond(0)
  expect(clock.now()).toBe(local())
})
