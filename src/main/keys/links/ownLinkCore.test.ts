/*
 * Checks how a new computer gets linked, by running createOwnLink against fixed service answers.
 * newLink returns two logs: the requests that went out, and the local effects in the order in
 * which they happened. The approval mark is kept by the real linkApproval, so a test sets it with
 * mark() and reads afterwards whether the link code cleared it.
 */
import { beforeEach, expect, test } from 'vitest'

import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { linkApproval } from '#main/core/device/linkApproval.ts'
import { signedInAs } from '#main/keys/signedIn.ts'
import { DESKTOP_PLATFORM } from '#shared/account/devices.ts'

import { createOwnLink } from './ownLinkCore.ts'

/**
 * The last_seen_at times further down are measured against this: 08:50 lies ten minutes back and
 * 08:59 one minute, on either side of the five minutes that count as in use.
 */
const NOW = Date.parse('2026-03-04T09:00:00Z')
const CODE = 'ABCD-EFGH-JKMN-PQRS'
// The mark lives in the imported module and outlasts a test, so one left by an earlier case would
// change how the next one runs.
beforeEach(linkApproval.clear)

function newLink(answers: Record<string, ApiResponse>, { linkedAfterAll = false } = {}) {
  const sent: { call: string; body: unknown }[] = []
  const done: string[] = []
  const request = async (path: string, { method = 'GET', body }: { method?: string; body?: unknown } = {}) => {
    sent.push({ call: `${method} ${path}`, body })
    return answers[`${method} ${path}`] ?? { status: 200, data: {} }
  }
  const link = createOwnLink({
    whoIsSignedIn: async () =>
      signedInAs({ practiceId: 'harbor', sub: 'dana', deviceId: 'laptop', devicePublicKeyB64: null }, request),
    appId: () => 'kivo',
    ensureDeviceKeypair: async () => ({ deviceId: 'laptop', publicKeyB64: 'key' }),
    // Set even while no approval is required, which lets the last test show that approvalStatus
    // then gives null as why.
    identityRetiredNote: () => 'other_account',
    clearIdentityRetiredNote: () => {},
    computerName: async () => ' Front Desk ',
    approval: linkApproval,
    practiceIsMissing: () => false,
    linkRevoked: { remove: (_deviceId, name) => void done.push(`welcome ${name}`) },
    importSealed: { line: async (lineId) => (lineId === 'other' ? null : 1), practice: async () => null },
    scope: async () => 'line',
    reopenKeys: async () => void done.push('reopened'),
    // With linkedAfterAll, asking the service reveals that this computer is linked and the mark
    // goes; otherwise asking changes nothing.
    readStanding: async () => {
      if (linkedAfterAll) linkApproval.clear()
    },
    signing: { prepareRequest: async () => {}, noteRecovered: () => void done.push('recovered') },
    now: () => NOW,
    info: () => {},
    warn: () => {},
  })
  return { link, sent, done }
}

const RECOVER = 'POST /device-links/recover'
const refusal = (status: number, code = 'NO') => ({ status, data: { error: { code } } })
test.each([
  {
    why: 'a code of 15 characters goes nowhere',
    typed: CODE.slice(1),
    answer: refusal(500),
    code: 'invalid_format',
    calls: 0,
  },
  { why: 'a wrong code', answer: refusal(403, 'RECOVERY_CODE_INVALID'), code: 'wrong_code', calls: 1 },
  { why: 'too many tries', answer: refusal(429), code: 'rate_limited', calls: 1 },
  { why: 'any other refusal', answer: refusal(403), code: 'failed', calls: 1 },
])('recover: $why', async ({ typed = CODE, answer, code, calls }) => {
  // The short code is refused before a request is made. Only the last case gets as far as
  // linkedAnyway, where a 403 is below 500 and so settles the matter without reading the standing.
  const { link, sent, done } = newLink({ [RECOVER]: answer })
  linkApproval.mark()
  expect(await link.recover(typed)).toMatchObject({ ok: false, code })
  expect([sent.length, done, linkApproval.isRequired()]).toEqual([calls, [], true])
})

test('recover: names who stays linked, sends only a hash, and removes nobody unless told so', async () => {
  const row = (device_id: string, more = {}) => ({ device_id, device_name: device_id, platform: 'ios', ...more })
  // Of these four, laptop is this computer, old is unusable and lost is revoked, so just the phone
  // is reported as kept.
  const kept_devices = [row('laptop'), row('phone'), row('old', { usable: false }), row('lost', { status: 'revoked' })]
  const { link, sent, done } = newLink({ [RECOVER]: { status: 200, data: { removed_devices: 2, kept_devices } } })
  linkApproval.mark()
  // A truthy string is not the boolean true, and recover compares with ===, so it must send false.
  const options = { removeOtherDevices: 'true' as unknown as boolean }
  expect(await link.recover('abcd efgh jkmn pqrs', options)).toEqual({
    ok: true,
    removed: 2,
    kept: [{ device_name: 'phone', platform: 'ios' }],
  })
  expect(sent[0]?.body).toMatchObject({ remove_other_devices: false })
  expect(JSON.stringify(sent).toLowerCase()).not.toContain('abcd')
  expect([done, linkApproval.isRequired()]).toEqual([['recovered', 'reopened'], false])
})

test.each([true, false])('recover: a lost answer is settled by how the computer stands: %s', async (linkedAfterAll) => {
  const { link } = newLink({ [RECOVER]: { status: 0, data: null } }, { linkedAfterAll })
  // Without the mark, linkedAnyway would return false at once and the true case would fail.
  linkApproval.mark()
  expect(await link.recover(CODE)).toMatchObject({ ok: linkedAfterAll })
})

// An empty list in the answer is kept, since ?? passes over null but not over []. A row without
// holds_links makes the whole list count as unknown, hence null. In the last case desk matches by
// name and platform and was seen ten minutes ago, so it counts as this computer; replaced was seen
// too recently, and phone isn't a desktop. The device new holds no keys and drops out.
test.each([
  { why: 'the answer names nobody', answer: { approvers: [] }, gives: [] },
  { why: 'an old service says nothing of keys', devices: [{ device_id: 'phone' }], gives: null },
  {
    why: 'only the list knows',
    devices: [
      {
        device_id: 'desk',
        device_name: 'front desk',
        platform: DESKTOP_PLATFORM,
        holds_links: true,
        last_seen_at: '2026-03-04T08:50:00Z',
      },
      {
        device_id: 'replaced',
        device_name: 'front desk',
        platform: DESKTOP_PLATFORM,
        holds_links: true,
        last_seen_at: '2026-03-04T08:59:00Z',
      },
      { device_id: 'phone', device_name: 'front desk', platform: 'ios', holds_links: true },
      { device_id: 'new', holds_links: false },
    ],
    gives: [
      { device_id: 'desk', this_computer: true },
      { device_id: 'replaced', this_computer: false },
      { device_id: 'phone', this_computer: false },
    ],
  },
])('requestOwn: who can approve when $why', async ({ answer = {}, devices, gives }) => {
  const { link } = newLink({
    'POST /link-requests': { status: 200, data: { request_id: 'r', ...answer } },
    'GET /devices': { status: 200, data: { devices } },
  })
  expect(await link.requestOwn()).toMatchObject({ approver_devices: gives })
})

test('pollOwn: once nobody is left who could approve, and the service asks for no approval, the wait is over', async () => {
  const waiting = { status: 200, data: { status: 'waiting' } }
  const { link, sent, done } = newLink({ 'GET /link-requests/r': waiting }, { linkedAfterAll: true })
  linkApproval.mark()
  const statuses: string[] = []
  // Polls 1 to 4 leave the standing unread; the fifth, as 5 % 5 is 0, reads it and finds the mark
  // gone. The limit of 10 ends the loop if that never happens.
  while (statuses.at(-1) !== 'consumed' && statuses.length < 10) statuses.push((await link.pollOwn('r')).status)
  expect(statuses).toEqual(['waiting', 'waiting', 'waiting', 'waiting', 'consumed'])
  expect([sent.at(-1)?.call, done]).toEqual(['POST /link-requests/r/deny', ['reopened']])
})

test('pollOwn: an approval counts even when a key in it can’t be used', async () => {
  const sealed_keys = ['front', 'other'].map((scope_id) => ({ scope_type: 'line', scope_id, ciphertext_b64: 'x' }))
  const practice = { scope_type: 'practice', scope_id: 'harbor', ciphertext_b64: 'x' }
  const data = { status: 'consumed', sealed_keys: [...sealed_keys, practice] }
  // The import gives 1 for front and null for other and the practice, so one is counted. The
  // revoked notes are still removed for all three.
  const { link, done } = newLink({ 'GET /link-requests/r': { status: 200, data } })
  linkApproval.mark()
  expect(await link.pollOwn('r')).toMatchObject({ status: 'consumed', imported: 1 })
  expect(link.approvalStatus()).toMatchObject({ required: false, why: null })
  expect(done).toEqual(['welcome line:front', 'welcome line:other', 'welcome practice:harbor', 'reopened'])
})
