/*
 * Checks the wording of link request notices and, with fake timers, when the watcher sends them.
 * Plain functions stand in for the request list, the notifier and the legal hold, and the second
 * test steers the watcher by changing the variables that they read.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import type { PendingLinkRequest } from '#shared/account/deviceLinks.ts'

import { createLinkRequestWatcher, noticeOf } from './linkRequestWatcherCore.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const request = (more: Partial<PendingLinkRequest>): PendingLinkRequest => ({
  request_id: 'r1',
  scope_type: 'line',
  requester_sub: 's',
  device_id: 'd',
  device_public_key_b64: '',
  verification_code: '123 456',
  ...more,
})

// The second row has no name and an unknown platform, so both fallbacks apply. The third has no
// requester name, so the device name is used.
test.each([
  {
    more: { scope_type: 'practice', requester_name: 'Sam', platform: 'desktop' },
    title: 'Sam wants to use Kivo on a new computer',
  },
  { more: { scope_type: 'inbox', platform: 'fridge' }, title: 'A device is asking to use Kivo' },
  { more: { device_name: 'Sam’s phone', platform: 'android' }, title: 'Sam’s phone wants a line on their phone' },
])('$title', ({ more, title }) => expect(noticeOf(request(more), 'desktop').title).toBe(title))

test('each request is announced once, a practice request only where it can be approved, and none while terms wait', async () => {
  const told: (string | undefined)[] = []
  let pending = [request({}), request({ request_id: 'r2', scope_type: 'practice', can_approve: false })]
  let held = false
  let released = () => {}
  const watcher = createLinkRequestWatcher({
    signedIn: () => Promise.resolve(true),
    listPending: () => Promise.resolve(pending),
    notify: ({ key }) => void told.push(key),
    legalHold: { isHeld: () => held, onRelease: (listener) => ((released = listener), () => {}) },
    desktopPlatform: 'desktop',
    warn: () => {},
  })
  watcher.start()
  // Spans the check at 15 s, which announces r1, and the one at 120 s, which finds it already
  // seen.
  await vi.advanceTimersByTimeAsync(135_000)
  expect(told).toEqual(['r1'])
  pending = pending.map((one) => ({ ...one, can_approve: true }))
  held = true
  // The check at 240 s falls into the hold, so r2 stays untold although it can be approved now.
  await vi.advanceTimersByTimeAsync(120_000)
  expect(told).toEqual(['r1'])
  held = false
  released()
  // Advancing by zero lets the promises of the check that the release started settle.
  await vi.advanceTimersByTimeAsync(0)
  expect(told).toEqual(['r1', 'r2'])
  watcher.stop()
})
