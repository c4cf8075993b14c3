/*
 * Checks the wording and action that `deviceRowText` gives a device row, and which line ids
 * `approveLinkRequest` hands over. The row tests are pure: they pass in a fixed clock and compare
 * text. The approval tests put a played bridge in place of the real one, so the ids can be read
 * from the arguments `approve` received. Globals are restored after each test, so no bridge
 * reaches the next one.
 */
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { AccountDevice } from '#shared/account/account.ts'
import type { PendingLinkRequest } from '#shared/account/deviceLinks.ts'

import { approveLinkRequest } from './approveLinkRequest.ts'
import { deviceRowText } from './deviceWords.ts'

afterEach(() => vi.unstubAllGlobals())

/**
 * Built from local date parts (month 2 is March), so in any time zone the clock reads 4:00 pm and
 * `ago(55)` gives the expected 3:05 pm.
 */
const NOW = new Date(2026, 2, 5, 16, 0).getTime()
/**
 * A negative count gives a time ahead of `NOW`, as for a request stamped by a clock that runs
 * fast.
 */
const ago = (minutes: number) => new Date(NOW - minutes * 60_000).toISOString()
const waiting = (at: string) => ({ status: 'waiting', pending_request: { request_id: 'r', created_at: at } })

// The ages sit on the edges of the wording: 59 minutes still counts in minutes, 60 becomes an
// hour, and 25 hours before March 5, 4 pm falls on March 4.
test.each<[Partial<AccountDevice>, string, string]>([
  [waiting(ago(-5)), 'Waiting for approval · asked just now', 'approve'],
  [waiting(ago(59)), 'Waiting for approval · asked 59 min ago', 'approve'],
  [waiting(ago(60)), 'Waiting for approval · asked 1 hour ago', 'approve'],
  [waiting(ago(25 * 60)), 'Waiting for approval · asked Mar 4', 'approve'],
  [{ status: 'waiting', current: true }, 'Waiting for approval · asked earlier', 'none'],
  [{ status: 'replaced', usable: true, holds_links: true }, 'Approved · can open your messages', 'sign_out'],
  [{ status: 'approved', last_seen_at: ago(55) }, 'Approved · holds no keys yet · last used 3:05 pm', 'sign_out'],
  [{ status: 'replaced' }, 'Not used since it was reset', 'sign_out'],
  [{ status: 'active', last_seen_at: ago(55) }, 'Signed in · last used 3:05 pm', 'sign_out'],
  [{ platform: 'ios' }, 'not used yet', 'sign_out'],
])('a device %o reads "%s"', (device, sub, action) =>
  expect(deviceRowText({ device_id: 'd', os: null, ...device }, NOW)).toMatchObject({ sub, action }),
)

test.each([
  { why: 'the lines it names', request: { scopes_requested: ['a'] }, held: ['b'], lines: ['a'] },
  { why: 'the requester’s lines when it names none', request: {}, held: ['b'], lines: ['b'] },
  { why: 'no lines when it asks for the practice key', request: { scope_type: 'practice' }, held: [], lines: [] },
  { why: 'nothing when this computer holds no line of theirs', request: {}, held: [], lines: undefined },
])('approving a request hands over $why', async ({ request, held, lines }) => {
  const approve = vi.fn<(id: string, lineIds: string[]) => Promise<{ links: [] }>>(async () => ({ links: [] }))
  playKivo({ deviceLinks: { approve, linesForRequester: async () => held.map((id) => ({ id, name: id })) } })
  const pending = { request_id: 'r', scope_type: 'line', requester_name: 'Sam Okafor', ...request }
  const failure = await approveLinkRequest(pending as PendingLinkRequest).catch((error: Error) => error.message)
  // When `approve` was never called this reads undefined, which is how the last case shows that
  // nothing was handed over. An empty list is different: there the call was made, without lines.
  expect(approve.mock.calls[0]?.[1]).toEqual(lines)
  expect(failure).toBe(
    lines ? undefined : 'This computer doesn’t hold any of Sam’s lines. Approve from a computer that does.',
  )
})
