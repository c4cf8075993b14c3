/*
 * Checks how revoked scopes are recorded, announced and read back, and which responses count as a
 * revocation. Each test builds its own list over a Map, so no state passes between tests.
 */
import { expect, test } from 'vitest'

import { createLinkRevoked } from './linkRevokedCore.ts'

function newList() {
  const rows = new Map<string, string>()
  const told: string[] = []
  const forgotten: string[] = []
  const links = createLinkRevoked({
    meta: { get: (key) => rows.get(key) ?? null, set: (key, value) => void rows.set(key, value) },
    // Records the text and then throws, so these tests also show that a failed notice neither
    // undoes the record nor changes the result.
    notify: ({ body }) => {
      told.push(body)
      throw new Error('no notices here')
    },
    forgetLine: (lineId) => forgotten.push(lineId),
    // The spaces check that the name is trimmed; null leads to the fallback "A line".
    lineName: (lineId) => (lineId === 'l1' ? ' Front desk ' : null),
    info: () => {},
  })
  return { ...links, rows, told, forgotten }
}

test('the person is notified once of each revocation, until the keys come back', async () => {
  const { linkRevoked, noteLinkRevoked, told, forgotten } = newList()
  const line = { scope_type: 'line', scope_id: 'l1' }
  // The second call finds line:l1 already stored, so it returns false and sends no notice.
  expect([await noteLinkRevoked('laptop', line), await noteLinkRevoked('laptop', line)]).toEqual([true, false])
  await noteLinkRevoked('laptop', { scope_type: 'line', scope_id: 'l2' })
  await noteLinkRevoked('laptop', { scope_type: 'practice', scope_id: 'harbor' })
  const end = ' was removed from this device by your practice administrator'
  expect(told).toEqual([`Front desk${end}`, `A line${end}`, `Contacts and team chat${end}`])
  // l1 appears twice because a line's keys are dropped before the check for a known revocation.
  // The practice scope drops no line.
  expect(forgotten).toEqual(['l1', 'l1', 'l2'])
  expect(linkRevoked.list('laptop')).toEqual(['line:l1', 'line:l2', 'practice:harbor'])
  expect(linkRevoked.list('phone')).toEqual([])
  // Stands for the keys being handed over again: with the entry gone, the same revocation counts
  // as new.
  linkRevoked.remove('laptop', 'line:l1')
  expect(await noteLinkRevoked('laptop', line)).toBe(true)
})

// Status, code and a non-empty scope id must all match; each of the last three rows breaks one of
// them.
test.each([
  { status: 409, code: 'LINK_REVOKED', details: { scope_type: 'inbox', scope_id: 'dana' }, removed: true },
  { status: 409, code: 'LINK_REVOKED', details: { scope_type: 'inbox', scope_id: '' }, removed: false },
  { status: 409, code: 'LINK_APPROVAL_REQUIRED', details: { scope_type: 'inbox', scope_id: 'dana' }, removed: false },
  { status: 403, code: 'LINK_REVOKED', details: { scope_type: 'inbox', scope_id: 'dana' }, removed: false },
])('a response reports a revocation: $status $code $removed', ({ status, code, details, removed }) => {
  const { adminUnlinkHook } = newList()
  const hook = adminUnlinkHook(() => 'laptop')
  const scope = hook.seen({ status, data: { error: { code, details } } })
  // Nothing is awaited after seen: the entry is written before the recording reaches its first
  // await, so has finds it at once.
  expect([scope !== null, hook.has('inbox:dana')]).toEqual([removed, removed])
})

test('a damaged list reads as empty', () => {
  const { linkRevoked, rows } = newList()
  // Cut-off JSON makes the parse throw, which list turns into an empty array. The next add then
  // overwrites the damaged row with a valid one.
  rows.set('link_revoked:laptop', '{"a":')
  expect(linkRevoked.has('laptop', 'a')).toBe(false)
  expect(linkRevoked.add('laptop', 'line:l1')).toBe(true)
  expect(linkRevoked.list('laptop')).toEqual(['line:l1'])
})
