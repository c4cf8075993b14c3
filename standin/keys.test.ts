/*
 * Exercises the key routes over HTTP against one server that is started once for all tests. State
 * carries over: the line key made in the first test is the version 1 that the next two rely on,
 * and the third raises it to version 2 for the fourth. The order of the tests therefore matters,
 * and one run alone may fail.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'

import { errorIn, listOf, recordOf } from '#shared/values/read.ts'

import { linkOf } from './keyRecords.ts'
import { endMembership } from './keys.ts'
import { startStandin } from './standin.ts'
import { openSession } from './world.ts'

let standin: Awaited<ReturnType<typeof startStandin>>
beforeAll(async () => void (standin = await startStandin()))
afterAll(() => standin.stop())

/** A signed-in computer of the practice "willow". */
async function newComputer(sub: string, deviceId: string) {
  // The session is opened directly in the world, without a password, so the password change in the
  // second test does not affect the later ones.
  const { token } = openSession(standin.world, sub, 'willow')
  const call = async (method: string, path: string, body?: unknown) => {
    const headers = { authorization: `Bearer ${token}`, 'x-kivo-device-id': deviceId }
    const options = body === undefined ? { method, headers } : { method, headers, body: JSON.stringify(body) }
    const answer = await fetch(standin.origin + path, options)
    // The never type lets a test pass any field on without a cast; nothing checks the shape at run
    // time.
    return { status: answer.status, body: (await answer.json()) as Record<string, never> }
  }
  // The answer is dropped, so a failed registration would show up only in a test's later calls.
  await call('POST', '/devices/register', { device_id: deviceId, public_key_b64: `box-${deviceId}` })
  return call
}

/**
 * These are plain labels, not real keys: k1 gives the ciphertext c-k1, by which the first test
 * recognises the stored copy.
 */
const key = (name: string) => ({ public_key_b64: name, wrapped_private_key: { nonce: 'n', ciphertext: `c-${name}` } })
const LINE = '/lines/willow-front'
const waitingDevices = async (call: Awaited<ReturnType<typeof newComputer>>) =>
  listOf((await call('GET', `${LINE}/members/pending-devices`)).body.devices).map((one) => recordOf(one).device_id)

test('a second computer gets no keys until another one approves it', async () => {
  const first = await newComputer('kivo:dana', 'd1')
  await first('POST', `${LINE}/keypair`, key('k1'))
  const second = await newComputer('kivo:dana', 'd2')
  // The refusal also names who can approve: d1, the computer that made the line's key.
  expect(await second('GET', '/users/me/line-keys')).toMatchObject({
    status: 409,
    body: { error: { code: 'LINK_APPROVAL_REQUIRED' }, link: { approvers: [{ device_id: 'd1' }] } },
  })
  const asked = await second('POST', '/link-requests', { scope_type: 'line', device_id: 'd2' })
  const pending = (await first('GET', '/link-requests/pending')).body.items as unknown as object[]
  expect(pending).toMatchObject([{ verification_code: asked.body.verification_code }])
  const sealed_keys = [{ scope_type: 'line', scope_id: 'willow-front', ciphertext_b64: 'sealed' }]
  await first('POST', `/link-requests/${asked.body.request_id}/approve`, { sealed_keys })
  // The asking computer gets the sealed keys as d1 sent them, and its first read after the
  // approval already reports consumed.
  expect((await second('GET', `/link-requests/${asked.body.request_id}`)).body).toMatchObject({
    status: 'consumed',
    sealed_keys,
  })
  // The call that was refused above now succeeds. It returns the copy under the password, c-k1,
  // not the sealed key.
  expect((await second('GET', '/users/me/line-keys')).body).toMatchObject({
    keys: [{ line_id: 'willow-front', ciphertext: 'c-k1' }],
  })
})

test('a password changes with every copy, or not at all', async () => {
  const dana = await newComputer('kivo:dana', 'd1')
  const change = { current_password: 'correct horse battery', new_password: 'another horse', new_salt: 's2' }
  // The copy of version 1 from the first test is missing from the empty list. The next attempt
  // gives the same current password and succeeds, which shows that this refusal left it unchanged.
  expect(await dana('POST', '/me/password', { ...change, line_keys: [] })).toMatchObject({
    status: 409,
    body: { error: { code: 'KEYS_CHANGED' } },
  })
  const line_keys = [{ line_id: 'willow-front', key_version: 1, public_key_b64: 'k1', nonce: 'n2', ciphertext: 'c2' }]
  expect((await dana('POST', '/me/password', { ...change, line_keys })).body).toEqual({
    ok: true,
    keys_rewrapped: true,
  })
  expect((await dana('GET', '/users/me/line-keys')).body).toMatchObject({ keys: [{ nonce: 'n2', ciphertext: 'c2' }] })
  expect((await dana('GET', '/users/me/key-salt')).body).toEqual({ salt: 's2' })
})

test('a colleague’s first computer is handed a line once it is approved, and nothing after they left', async () => {
  const sam = await newComputer('kivo:sam', 's1')
  const dana = await newComputer('kivo:dana', 'd1')
  // Other computers already hold keys of the practice, so a colleague's first one is not offered
  // for a hand-over before its approval.
  expect(await waitingDevices(dana)).not.toContain('s1')
  const asked = await sam('POST', '/link-requests', { scope_type: 'line', device_id: 's1' })
  const sealed_keys = [{ scope_type: 'line', scope_id: 'willow-front', ciphertext_b64: 'approved' }]
  await dana('POST', `/link-requests/${asked.body.request_id}/approve`, { sealed_keys })
  // Approval makes s1 eligible, but it has not been handed the current version yet, so it now
  // counts as pending.
  expect(await waitingDevices(dana)).toContain('s1')
  const updates = [{ device_id: 's1', sub: 'kivo:sam', ciphertext_b64: 'for sam' }]
  expect((await dana('POST', `${LINE}/key-updates`, { key_version: 1, updates })).body).toEqual({ count: 1 })
  expect((await sam('GET', '/line-key-updates/me')).body.updates).toMatchObject([{ ciphertext_b64: 'for sam' }])
  // The hand-over recorded version 1 on the link of s1, which is the line's current version, so
  // nothing is pending any more.
  expect(await waitingDevices(dana)).not.toContain('s1')

  // Ending the membership withholds even the update that was served a moment ago, and marks the
  // line's key for rotation. The next key pair becomes version 2.
  endMembership(standin.world, 'kivo:sam', { scope_type: 'line', scope_id: 'willow-front' })
  expect((await sam('GET', '/line-key-updates/me')).body.updates).toEqual([])
  expect((await dana('GET', LINE)).body).toMatchObject({ key_rotation_required: true })
  expect((await dana('POST', `${LINE}/keypair`, key('k2'))).body).toEqual({ key_version: 2, rotated: true })
})

test('a computer that only declares itself still waits for the current version', async () => {
  const [dana, second] = [await newComputer('kivo:dana', 'd1'), await newComputer('kivo:dana', 'd2')]
  // The line has been at version 2 since the test before. Declaring a link hands over no key and
  // does not raise the version recorded for d2, so it stays pending.
  await second('POST', '/device-links/self', { scope_type: 'line', scope_ids: ['willow-front'], device_id: 'd2' })
  expect(await waitingDevices(dana)).toContain('d2')
})

test('a waiting computer replaces no recovery code, a revoked one rotates nothing, and signatures are checked', async () => {
  const dana = await newComputer('kivo:dana', 'd1')
  // d2 already has a link to the line from earlier tests, which can be revoked; d3 is new and
  // waits, because d1 holds keys.
  const [revoked, waiting] = [await newComputer('kivo:dana', 'd2'), await newComputer('kivo:dana', 'd3')]
  await dana('POST', '/lines/willow-dana/keypair', key('own'))
  await dana(
    'POST',
    `/device-links/${linkOf(standin.world, 'd2', { scope_type: 'line', scope_id: 'willow-front' })?.id}/revoke`,
  )
  const root = {
    public_key_b64: Buffer.alloc(32, 1).toString('base64'),
    wrapped_private: { nonce: 'n', ciphertext: 'c' },
  }
  // The first root needs no signature. It must be stored before the last two requests below, which
  // are checked against it.
  await dana('POST', '/users/me/signing-root', root)
  // Filler bytes that no key produced, so verification has to fail.
  const signature_b64 = Buffer.alloc(64, 1).toString('base64')
  const record = { sub: 'kivo:dana', practice_id: 'willow', device_id: 'd3', signer_kind: 'person_root' }

  // The order matches the expected codes below. A revoked link is looked at before the computer's
  // standing, hence LINK_REVOKED for d2. No other computer has an approval on record, so the
  // root-signed one for d3 gets as far as the signature check.
  const answers = [
    await waiting('PUT', '/me/recovery-code', { verifier: 'mine' }),
    await waiting('POST', `${LINE}/keypair`, key('k3')),
    await revoked('POST', `${LINE}/keypair`, key('k3')),
    await waiting('POST', '/devices/d3/approval', { record, signature_b64 }),
    await waiting('POST', '/users/me/signing-root', { ...root, rewrap: { issued_at: '', signature_b64 } }),
  ]
  expect(answers.map(({ body }) => errorIn(body).code)).toEqual([
    'LINK_APPROVAL_REQUIRED',
    'LINK_APPROVAL_REQUIRED',
    'LINK_REVOKED',
    'BAD_SIGNATURE',
    'BAD_SIGNATURE',
  ])
})

test('when someone leaves the practice, its key is due for rotation', async () => {
  const dana = await newComputer('kivo:dana', 'd1')
  await dana('POST', '/practice-key', key('p1'))
  // The third test ended only a line membership, so this person still belongs to the practice
  // until now.
  await dana('DELETE', '/practice/members/kivo:sam')
  expect((await dana('GET', '/practice-key')).body.key).toMatchObject({ rotation_required: true })
})
