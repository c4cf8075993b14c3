import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { toB64 } from '#main/core/crypto/base64.ts'
import { decryptField, deriveLineKey, encryptField, type PasswordKey } from '#main/core/crypto/lineCrypto.ts'
import { linkApproval } from '#main/core/device/linkApproval.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import type { DeviceLinkOperations } from '#main/keys/keyOperations.ts'
import type { ScopeKeyEntry } from '#main/keys/keyScope.ts'
import { signedInAs } from '#main/keys/signedIn.ts'
import { testEntry } from '#main/keys/testEntry.ts'
import { lineScope } from '#main/keys/vault/keyScopes.ts'
import { createKeyVault } from '#main/keys/vault/keyVaultCore.ts'
import type { KeyCopy, LineKeyCopy, NewKey } from '#shared/account/keyApi.ts'

import { createLineKeyCache } from './lineKeyCache.ts'
import { createLineKeyManager } from './lineKeyManagerCore.ts'

const SALT = Buffer.alloc(16, 3)
const CHANGED_SALT = Buffer.alloc(16, 9)
/**
 * Keys are derived once, when the module loads, and shared by the tests, so an unlock doesn't
 * repeat the derivation. Under SALT, 'right' and 'wrong' are the passwords that exist; another one
 * would yield no usable key.
 */
const derived = new Map<string, PasswordKey>()
for (const password of ['right', 'wrong']) derived.set(password, await deriveLineKey(password, SALT))
const rightKey = derived.get('right') as PasswordKey

/**
 * Builds a copy as the service lists it, with the private key encrypted under the given key.
 * Passing derived.get('wrong') makes a copy that the password 'right' can't open.
 */
const copyOf = (line_id: string, { key_version, pub, priv }: ScopeKeyEntry, key = rightKey): LineKeyCopy => ({
  line_id,
  key_version,
  public_key_b64: pub,
  ...encryptField(priv, key),
})

/**
 * A null public key means that the line has no key yet; the tests pair it with version 0, so that
 * the first upload makes version 1.
 */
interface Line {
  id: string
  public_key_b64: string | null
  key_version: number
}

let service: ReturnType<typeof newService>
function newService() {
  const state = { salt: toB64(SALT) as string | null, copies: [] as LineKeyCopy[], lines: [] as Line[], link: {} }
  // Keyed by method and path, such as 'GET /lines'. A planned answer isn't used up: it is given
  // again until the test clears or replaces it. With lost set, the service still carries out the
  // call, but the caller sees the planned answer instead of the result.
  const planned = new Map<string, ApiResponse & { lost?: boolean }>()
  const calls: string[] = []

  function answer(call: string, body: Record<string, unknown>): ApiResponse {
    const ok = (data: unknown) => ({ status: 200, data })
    // 'POST /lines/l1/members/me/wrapped-key' gives lineId 'l1' and what
    // '/members/me/wrapped-key'. Calls outside /lines/ leave both empty, so they match no line.
    const [, lineId = '', what = ''] = /^\w+ \/lines\/([^/]+)(.*)$/.exec(call) ?? []
    const line = state.lines.find((one) => one.id === lineId)
    // The error code matters: a 404 with NO_SALT means that none was ever stored, while a bare 404
    // has to count as a failed lookup.
    if (call === 'GET /users/me/key-salt')
      return state.salt ? ok({ salt: state.salt }) : { status: 404, data: { error: { code: 'NO_SALT' } } }
    if (call === 'POST /users/me/key-salt') {
      state.salt = String(body.salt)
      return ok({})
    }
    if (call === 'GET /users/me/line-keys') return ok({ keys: state.copies, link: state.link })
    if (call === 'GET /lines') return ok({ lines: state.lines })
    if (call === `GET /lines/${lineId}`) return line ? ok(line) : { status: 404, data: null }
    if (what === '/keypair' && line) {
      // Both the version and rotated depend on the old public key, so they are worked out before
      // it is overwritten. A line without a key goes to version 1 with rotated false; one at
      // version 1 with a key goes to 2 with rotated true.
      line.key_version = line.public_key_b64 ? line.key_version + 1 : 1
      const rotated = line.public_key_b64 !== null
      line.public_key_b64 = String(body.public_key_b64)
      const { wrapped_private_key: wrapped } = body as unknown as NewKey
      const { key_version, public_key_b64 } = line
      // An upload also records the uploader's own wrapped copy, which is how versionTaken can
      // later find a key whose response was lost.
      state.copies.push({ line_id: lineId, key_version, public_key_b64, ...wrapped })
      return ok({ key_version, rotated })
    }
    if (what === '/members/me/wrapped-key') state.copies.push({ line_id: lineId, ...(body as unknown as KeyCopy) })
    // Calls without a rule of their own succeed with an empty object, so a test has to plan any
    // refusal it needs.
    return ok({})
  }

  async function request(path: string, { method = 'GET', body = {} }: { method?: string; body?: unknown } = {}) {
    const call = `${method} ${path}`
    // Logged before the plan is looked up, so calls that are made to fail are counted too.
    calls.push(call)
    const plan = planned.get(call)
    // The state changes although the caller is told otherwise, as when the connection drops after
    // the service has stored the data.
    if (plan?.lost) answer(call, body as Record<string, unknown>)
    return plan ?? answer(call, body as Record<string, unknown>)
  }
  return { state, planned, calls, request }
}

function newManager() {
  const events: string[] = []
  const log = (event: string) => void events.push(event)
  const cache = createLineKeyCache()
  // Holds names such as 'line:l2'. The manager's revocation check and the line scope read the same
  // set, so a revocation noted during a fetch already applies when the copies are opened.
  const removed = new Set<string>()
  const whoIsSignedIn = async () =>
    signedInAs({ practiceId: 'harbor', sub: 'dana', deviceId: 'laptop', devicePublicKeyB64: null }, service.request)
  // Any salt but CHANGED_SALT is ignored and the shared key returned, even for a random salt that
  // a first unlock has just generated. The empty forget protects that shared key, because
  // verifyPassword calls forget on the key it derived.
  const derive = async (password: string, salt: Uint8Array) =>
    CHANGED_SALT.equals(salt)
      ? deriveLineKey(password, salt)
      : { ...(derived.get(password) as PasswordKey), forget: () => {} }
  const vault = createKeyVault({
    derive,
    // The account can't vouch for a password here, so an unlock needs a copy that the password
    // opens. That is why many tests list a copy for a line they otherwise don't use.
    verifyAccountPassword: async () => 'rejected',
    practiceId: async () => 'harbor',
    store: { list: async () => [], set: async () => {}, remove: async () => {} },
    // Sealing yields nothing and the store lists nothing, so no keys from an earlier run come back
    // and each manager starts empty.
    seal: async () => '',
    unseal: async () => Buffer.alloc(0),
    isBehindLock: () => false,
    info: log,
  })
  const deviceLinks = {
    selfDeclare: vi.fn<DeviceLinkOperations['selfDeclare']>(async (lineIds) => lineIds.length),
    applyKeyUpdates: vi.fn<DeviceLinkOperations['applyKeyUpdates']>(async () => 0),
    // Another device is taken to still have the key, so a rotation without the current version is
    // refused instead of replacing it.
    isKeyLost: async () => false,
    distributeLineKey: vi.fn<DeviceLinkOperations['distributeLineKey']>(async () => 2),
  }
  // An object rather than a number, so that tests see later increments through the reference they
  // were handed.
  const wrongTries = { count: 0 }
  const manager = createLineKeyManager({
    whoIsSignedIn,
    vault,
    cache,
    derive,
    restoreKeys: vault.restore,
    approval: linkApproval,
    linkRevoked: { has: (_deviceId, name) => removed.has(name) },
    noteLinkRevoked: async (_deviceId, { scope_id }) => void removed.add(`line:${scope_id}`),
    clearIdentityRetiredNote: () => {},
    deviceLinks,
    // Does nothing, so the later hand-over to waiting devices in rotateLine never runs and can't
    // add to the distributeLineKey calls that tests count.
    lookAgain: async () => {},
    olderApproved: () => {},
    keyBackup: { onKeysUnlocked: async () => log('backup_hook'), refreshKeyBackupSoon: () => {} },
    passwordProven: () => log('password_proven'),
    noteLines: () => {},
    // Sets no limit on tries. An attempt that rejects leaves before isWrong is asked, so an
    // inconclusive check isn't counted.
    guarded: async (attempt, isWrong) => {
      const result = await attempt()
      if (isWrong(result)) wrongTries.count += 1
      return result
    },
    resetDecryptedViews: () => {},
    info: log,
    warn: log,
  })
  // The manager needs the vault and the line scope needs the manager, so the scope can be
  // registered only once both exist. It has to happen before the first unlock, which opens lines
  // through this scope.
  vault.register(lineScope({ manager, cache, whoIsSignedIn, isUnlinked: (name) => removed.has(name) }))
  return { manager, vault, cache, events, removed, deviceLinks, wrongTries }
}

beforeEach(() => {
  service = newService()
  // The approval state lives in a module and outlasts a manager, so a computer left waiting by one
  // test would block the next.
  linkApproval.clear()
})
// Runs after a failed assertion too, so fake timers don't leak into the tests that follow.
afterEach(() => void vi.useRealTimers())

test('a first unlock stores a salt, and creates keys for lines that have none', async () => {
  service.state.salt = null
  service.state.lines = [
    { id: 'l1', public_key_b64: null, key_version: 0 },
    { id: 'l2', public_key_b64: testEntry().pub, key_version: 1 },
  ]
  const { manager, cache, events } = newManager()
  // No copy can prove the password yet, so the unlock fails. The salt is stored all the same,
  // since initialize does that before it unlocks.
  await expect(manager.initialize('right')).rejects.toThrow('INVALID_PASSWORD')
  expect(service.state.salt).not.toBeNull()
  service.state.copies = [copyOf('l3', testEntry())]
  await manager.initialize('right')
  expect(events).toContain('password_proven')
  // Line l3 is opened during the unlock and l1 gets its key from the repair in the background,
  // hence the order and the wait.
  await vi.waitFor(() => expect(cache.heldLineIds()).toEqual(['l3', 'l1']), 15_000)
  // Line l2 has a public key but no copy for this person, so it counts neither as missing a key
  // nor as one that failed to open.
  expect(service.calls).not.toContain('POST /lines/l2/keypair')
})

// Each row breaks one call on the way to an unlock. The error must speak of unavailability and not
// of an invalid password, since nothing was learned about the password.
test.each([
  { why: 'an outage', call: 'GET /users/me/key-salt', status: 500, fails: 'KEY_SALT_UNAVAILABLE' },
  { why: 'a 404 that says nothing', call: 'GET /users/me/key-salt', status: 404, fails: 'KEY_SALT_UNAVAILABLE' },
  { why: 'copies that can’t be asked for', call: 'GET /users/me/line-keys', status: 0, fails: 'KEY_SALT_UNAVAILABLE' },
  { why: 'a server that fails', call: 'GET /users/me/line-keys', status: 502, fails: 'KEY_SALT_UNAVAILABLE' },
])('no wrong try is counted for $why', async ({ call, status, fails }) => {
  service.planned.set(call, { status, data: null })
  await expect(newManager().manager.initialize('right')).rejects.toThrow(fails)
})

test('another computer’s salt wins over ours', async () => {
  service.state.salt = null
  service.state.copies = [copyOf('l1', testEntry())]
  service.planned.set('POST /users/me/key-salt', { status: 409, data: null })
  const { manager, vault } = newManager()
  const unlocking = manager.initialize('right')
  await Promise.resolve()
  service.state.salt = toB64(SALT)
  await unlocking
  // The derive stub gives the same key for nearly any salt, so a successful unlock alone wouldn't
  // show which salt was used; the vault has to be asked.
  expect(vault.salt()).toEqual(SALT)
})

test('a line that an administrator revoked stays closed from that response on', async () => {
  service.state.copies = [copyOf('l1', testEntry()), copyOf('l2', testEntry()), copyOf('l3', testEntry())]
  // The revocation arrives in the same response as the copies it concerns, so all three copies are
  // listed and l1 alone may open. The empty id must have no effect.
  service.state.link = { unlinked_line_ids: ['l2', 'l3', ''] }
  const { manager, cache, deviceLinks } = newManager()
  expect(await manager.initialize('right')).toBe(1)
  expect(cache.heldLineIds()).toEqual(['l1'])
  // shareKeys calls selfDeclare before its first await, so the call is already recorded when
  // initialize resolves.
  expect(deviceLinks.selfDeclare).toHaveBeenCalledOnce()
})

// Both rows ask for approval of the whole practice. With no_approver set nobody could grant it, so
// waiting would never end and the computer goes ahead.
test.each([
  { link: { standing: 'first_device', needs_approval: { line_ids: [], practice: true } }, required: true },
  {
    link: { standing: 'first_device', no_approver: true, needs_approval: { line_ids: [], practice: true } },
    required: false,
  },
])('a new member’s computer waits for a key holder, if there is one: $required', async ({ link, required }) => {
  service.state.copies = [copyOf('l1', testEntry())]
  service.state.link = link
  const { manager, deviceLinks } = newManager()
  await manager.initialize('right')
  expect([linkApproval.isRequired(), linkApproval.scope()]).toEqual([required, required ? 'practice' : 'line'])
  // While approval is required, openLines returns before shareKeys. Otherwise shareKeys makes the
  // one call; no lines are listed, so the repair adds none.
  expect(deviceLinks.applyKeyUpdates).toHaveBeenCalledTimes(required ? 0 : 1)
})

// A retry_after of 1 is raised to 5 seconds, 3600 is cut to 600, and a missing one gives 30.
test.each([
  { retry_after: 1, seconds: 5 },
  { retry_after: 3600, seconds: 600 },
  { retry_after: undefined, seconds: 30 },
])(
  'the last copies serve while the service can’t judge this computer, for $seconds s',
  async ({ retry_after, seconds }) => {
    service.state.copies = [copyOf('l1', testEntry())]
    const { manager, events } = newManager()
    await manager.initialize('right')
    // Installed after the unlock, so its backup timer stays on the real clock, but before the
    // first 503, so the retry is scheduled on the fake one.
    vi.useFakeTimers()
    const data = { error: { code: 'STANDING_CHECK_UNAVAILABLE', details: { retry_after } } }
    service.planned.set('GET /users/me/line-keys', { status: 503, data })
    // The same 503 gets two answers: hasLines can rely on the copies fetched earlier, while
    // readStanding must reject because old copies say nothing about approval.
    expect(await manager.hasLines()).toBe(true)
    await expect(manager.readStanding()).rejects.toThrow('STANDING_UNKNOWN')
    service.planned.clear()
    // Stops one millisecond short, so the next step pins the retry to the exact moment.
    await vi.advanceTimersByTimeAsync(seconds * 1000 - 1)
    expect(events).not.toContain('key_vault_reopened')
    await vi.advanceTimersByTimeAsync(1)
    expect(events).toContain('key_vault_reopened')

    service.planned.set('GET /users/me/line-keys', { status: 503, data })
    // The wipe also drops the remembered copies. The same 503 then has nothing to fall back on,
    // and hasLines gives false.
    await manager.wipe('sign_out')
    expect(await manager.hasLines()).toBe(false)
    await manager.wipe('sign_out')
  },
)

test('a key whose upload got no response is adopted if the service stored it', async () => {
  service.state.copies = [copyOf('l0', testEntry())]
  service.state.lines = [{ id: 'l1', public_key_b64: testEntry().pub, key_version: 1 }]
  const { manager, cache } = newManager()
  await manager.initialize('right')
  // The service moves l1 from version 1 to 2 and stores the copy, but the manager sees status 0.
  // It finds its own public key among the copies and adopts version 2.
  service.planned.set('POST /lines/l1/keypair', { status: 0, data: null, lost: true })
  expect(await manager.createLineKeypair('l1')).toMatchObject({ keyVersion: 2, rotated: true })
  expect(cache.getKeypair('l1')?.version).toBe(2)
  // This time nothing was stored: no copy has the new public key and the line still shows the old
  // one, so the upload counts as failed.
  service.planned.set('POST /lines/l1/keypair', { status: 0, data: null })
  await expect(manager.createLineKeypair('l1')).rejects.toThrow('line_keypair_upload_failed:0')

  const outage = { status: 0, data: null }
  service.planned.set('POST /lines/l1/keypair', {
    data: null,
    lost: true,
    // The getter runs when the manager reads the status, after the checks before the upload have
    // passed and the service has stored the key. An outage planned any earlier would stop the
    // upload itself.
    get status() {
      service.planned.set('GET /users/me/line-keys', outage)
      return 0
    },
  })
  await expect(manager.createLineKeypair('l1')).rejects.toThrow('line_keypair_upload_failed:0')
  service.planned.clear()
  // createLineKeypair has rejected, but keepOnceKnown still holds the private key and keeps
  // asking. The service went from 2 to 3 with the lost upload, so 3 is adopted once the outage
  // ends.
  await vi.waitFor(() => expect(cache.getKeypair('l1')?.version).toBe(3), 5000)
})

test('a rotation goes to every linked device, and old versions stay', async () => {
  const first = testEntry()
  service.state.copies = [copyOf('l1', first)]
  // The line shows the public key that this computer holds, which requireCurrentVersion demands
  // before a rotation.
  service.state.lines = [{ id: 'l1', public_key_b64: first.pub, key_version: 1 }]
  const { manager, cache, deviceLinks } = newManager()
  await expect(manager.rotateLineKeypair('l1')).rejects.toThrow('VAULT_LOCKED')
  await manager.initialize('right')
  expect(await manager.rotateLineKeypair('l1')).toEqual({ keyVersion: 2, devices: 2 })
  expect(deviceLinks.distributeLineKey).toHaveBeenCalledWith('l1', { keyVersion: 2 })
  // The newest version comes first. Version 1 stays, since texts sealed to it must still open.
  expect(cache.getAllKeypairs('l1').map((pair) => pair.version)).toEqual([2, 1])
})

test('a line is rotated only with its current version, and a failed hand-over is made up for', async () => {
  const [first, second] = [testEntry(1), testEntry(2)]
  service.state.copies = [copyOf('l1', first)]
  // The service is at version 2 while this computer can open version 1 only, so a hand-over from
  // here would lack the current key.
  service.state.lines = [{ id: 'l1', public_key_b64: second.pub, key_version: 2 }]
  const { manager, cache, deviceLinks } = newManager()
  await manager.initialize('right')
  await expect(manager.rotateLineKeypair('l1')).rejects.toThrow('LINE_KEY_NOT_CURRENT')

  // From now on a look for updates brings version 2, as if another device had handed it over, and
  // the rotation may go ahead.
  deviceLinks.applyKeyUpdates.mockImplementation(async () => Number(cache.cacheLineKeypair('l1', second) === 'added'))
  deviceLinks.distributeLineKey.mockRejectedValueOnce(new Error('HTTP 503'))
  // The new key is already in force on the service, so a failed hand-over doesn't undo the
  // rotation; it reports 0 devices and is tried again, which is the second call below.
  expect(await manager.rotateLineKeypair('l1')).toEqual({ keyVersion: 3, devices: 0 })
  expect(deviceLinks.distributeLineKey).toHaveBeenCalledTimes(2)
})

test('a new member is handed the newest key, also when a colleague’s computer made it', async () => {
  const { manager, cache, deviceLinks } = newManager()
  deviceLinks.applyKeyUpdates.mockImplementation(async () =>
    Number(cache.cacheLineKeypair('l1', testEntry(2)) === 'added'),
  )
  const handed: unknown[] = []
  // Notes the version that is held at the moment of the hand-over, which shows that updates were
  // applied first. The length returned by push passes as the number of devices.
  deviceLinks.distributeLineKey.mockImplementation(async (lineId) => handed.push(cache.getKeypair(lineId)?.version))
  await manager.wrapKeyForMember('l1', 'sam')
  expect(handed).toEqual([2])
})

// CHANGED_SALT leads to real derivations instead of the shared keys, so the test runs without a
// time limit, which is what the 0 at its end means.
test('after a password change elsewhere, the new password is right and the old one wrong', async () => {
  const [entry, salt] = [testEntry(), CHANGED_SALT]
  service.state.copies = [copyOf('l1', entry)]
  const { manager, vault } = newManager()
  await manager.initialize('right')
  service.state.salt = toB64(salt)
  service.state.copies = [copyOf('l1', entry, await deriveLineKey('changed', salt))]
  // The calls run in order, both against the salt now on the service. It differs from the held
  // one, which is how verifyPassword notices that the vault's password is outdated.
  expect([await manager.verifyPassword('changed'), await manager.verifyPassword('right')]).toEqual([true, false])
  expect(vault.passwordIsOutdated()).toBe(true)
}, 0)

test('keys from other devices never replace a held version or exceed the service’s', async () => {
  const [one, two] = [testEntry(1), testEntry(2)]
  service.state.copies = [copyOf('l1', one), copyOf('l2', testEntry(), derived.get('wrong'))]
  service.state.lines = [{ id: 'l1', public_key_b64: two.pub, key_version: 2 }]
  const { manager, cache } = newManager()
  await manager.initialize('right')
  const versions = () => cache.getAllKeypairs('l1').map((pair) => pair.version)

  // Four entries that must not be taken: another key for the held version 1, a version 2 that
  // isn't the service's, a version 3 beyond it, and a private key paired with the wrong public
  // key.
  expect(
    await manager.importLineKey('l1', [testEntry(1), testEntry(2), testEntry(3), { ...two, pub: one.pub }]),
  ).toEqual({
    kept: 0,
    stored: 0,
  })
  expect(versions()).toEqual([1])
  expect(await manager.importLineKey('l2', [testEntry()])).toMatchObject({ kept: 0 })
  expect(await manager.importLineKey('l1', [two, one])).toEqual({ kept: 2, stored: 2 })
  expect(versions()).toEqual([2, 1])
  // Both versions are held and stored by now, so repeating the import must cost no request.
  const calls = service.calls.length
  await manager.importLineKey('l1', [two, one])
  expect(service.calls.length).toBe(calls)
})

test('keys from before a fresh start wait for an approval, also while the service can’t list the person’s copies', async () => {
  const [one, two] = [testEntry(1), testEntry(2)]
  // One line with two copies: version 1 opens with another password only, version 2 with the
  // current one.
  service.state.copies = [copyOf('l1', one, derived.get('wrong')), copyOf('l1', two)]
  service.state.lines = [{ id: 'l1', public_key_b64: two.pub, key_version: 2 }]
  const { manager, cache } = newManager()
  await manager.initialize('right')
  const versions = () => cache.getAllKeypairs('l1').map((pair) => pair.version)
  // A list that can't be read must not pass for a list without old copies, or version 1 would slip
  // in during the outage.
  service.planned.set('GET /users/me/line-keys', { status: 502, data: null })
  await manager.importLineKey('l1', [two, one])
  service.planned.clear()
  await manager.importLineKey('l1', [two, one])
  expect(versions()).toEqual([2])
  // The third argument marks the keys as approved, and only then does version 1 join.
  await manager.importLineKey('l1', [two, one], true)
  expect(versions()).toEqual([2, 1])
})

test('a copy that only a forgotten password opens is replaced, but never by one under a password that changed', async () => {
  const [other, held, later] = [testEntry(), testEntry(), testEntry()]
  service.state.copies = [copyOf('l0', other), copyOf('l1', held, derived.get('wrong'))]
  const { manager, cache } = newManager()
  cache.cacheLineKeypair('l0', other)
  // The key is in memory although 'right' can't open its copy, so a new copy can still be made
  // from it.
  cache.cacheLineKeypair('l1', held)
  await manager.initialize('right')
  const newest = () => service.state.copies[service.state.copies.length - 1] as LineKeyCopy
  await vi.waitFor(() => expect(decryptField(newest(), rightKey)).toEqual(held.priv), 15_000)

  service.state.salt = toB64(Buffer.alloc(16, 9))
  // The salt on the service has changed, and with it the password. The key is kept in memory, but
  // nothing is stored under the old password.
  expect(await manager.importLineKey('l2', [later])).toEqual({ kept: 1, stored: 0 })
  expect(newest().line_id).toBe('l1')
})

test('a key that another computer has made since the unlock is opened, and not replaced', async () => {
  const [first, made] = [testEntry(), testEntry()]
  service.state.copies = [copyOf('l0', first)]
  const { manager, cache } = newManager()
  await manager.initialize('right')
  // The copy appears after the unlock, so the manager learns of it only by fetching the list
  // again.
  service.state.copies.push(copyOf('l1', made))
  service.state.lines = [{ id: 'l1', public_key_b64: made.pub, key_version: 1 }]
  expect(await manager.makeMissingKeypairs()).toBe(true)
  // Version 1 on both sides shows that the copy was opened; a replacement would have moved the
  // service to 2.
  expect([cache.getKeypair('l1')?.version, service.state.lines[0]?.key_version]).toEqual([1, 1])
})

test('a computer that still has a forgotten password wraps nothing under it', async () => {
  const [held, handed] = [testEntry(), testEntry(2)]
  service.state.copies = [copyOf('l1', held)]
  const { manager, cache } = newManager()
  await manager.initialize('right')
  // Reset elsewhere, where the recovery code brought the keys back. The salt stays.
  service.state.copies = [copyOf('l1', held, derived.get('wrong'))]
  service.state.lines = [{ id: 'l1', public_key_b64: handed.pub, key_version: 2 }]
  // The unchanged salt doesn't prove that the password is still current. The held one no longer
  // opens the listed copy, so a key wrapped under it would be lost to the person.
  await expect(manager.createLineKeypair('l1')).rejects.toThrow('VAULT_LOCKED')
  // Both keys are usable in memory. No upload takes place, so the one counted as stored is version
  // 1, whose copy opened at the unlock.
  expect(await manager.importLineKey('l1', [handed, held])).toEqual({ kept: 2, stored: 1 })
  expect(cache.getKeypair('l1')?.version).toBe(2)
  expect(service.calls.filter((call) => call.startsWith('POST'))).toEqual([])
})

test('the backup brings back what the service lists, and says what it stored', async () => {
  const [one, two] = [testEntry(1), testEntry(2)]
  service.state.copies = [copyOf('l0', testEntry())]
  // The service writes this public key in the URL-safe alphabet and the backup in the ordinary
  // one, so keys must be compared by their bytes and not as text.
  service.state.lines = [
    { id: 'l1', public_key_b64: Buffer.from(two.pub, 'base64').toString('base64url'), key_version: 2 },
  ]
  const { manager, events } = newManager()
  await expect(manager.importFromBackup('l1', [two])).rejects.toThrow('line_key_locked')
  await manager.initialize('right')
  // Version 1 isn't the key that the service shows for the line, so a backup holding nothing else
  // is reported as a mismatch.
  expect(await manager.importFromBackup('l1', [one])).toBe(0)
  expect(events).toContain('line_key_backup_mismatch')
  service.planned.set('POST /lines/l1/members/me/wrapped-key', { status: 403, data: null })
  // The result counts what the service accepted. After the 403 it is 0, and the same import must
  // work later.
  expect(await manager.importFromBackup('l1', [two])).toBe(0)
  service.planned.clear()
  expect(await manager.importFromBackup('l1', [two])).toBe(1)
})

test('a password check is right, wrong or inconclusive; only wrong ones count as tries', async () => {
  service.state.copies = [copyOf('l1', testEntry())]
  const { manager, wrongTries } = newManager()
  await expect(manager.verifyPassword('right')).rejects.toThrow('No salt available')
  await manager.initialize('right')
  expect([await manager.verifyPassword('right'), await manager.verifyPassword('wrong')]).toEqual([true, false])
  service.planned.set('GET /users/me/line-keys', { status: 0, data: null })
  await expect(manager.verifyPassword('right')).rejects.toThrow('LINE_KEYS_UNAVAILABLE')
  // Only 'wrong' is counted. The check before the unlock fails ahead of guarded, and the one
  // during the outage rejects inside the attempt.
  expect(wrongTries.count).toBe(1)
})

test('an existing key is distinguished from a failed lookup', async () => {
  service.state.copies = [copyOf('l0', testEntry())]
  service.state.lines = [{ id: 'l1', public_key_b64: null, key_version: 0 }]
  const { manager } = newManager()
  // The vault is still locked, so no key may be made and the line isn't even looked up.
  expect(await manager.ensureLineKeypair('l1')).toBe('unknown')
  await manager.initialize('right')
  // The repair after the unlock gives l1 its key, which ensureLineKeypair must then find and leave
  // alone.
  await vi.waitFor(() => expect(service.state.lines[0]?.public_key_b64).toBeTruthy(), 15_000)
  expect(await manager.ensureLineKeypair('l1')).toBe('has_key')
  // The service answers 404 for this line. That must not be read as a line without a key, or one
  // would be created for it.
  expect(await manager.ensureLineKeypair('gone')).toBe('unknown')
})

test('nothing opens for a session that ended meanwhile', async () => {
  service.state.copies = [copyOf('l1', testEntry())]
  const { manager, cache, vault } = newManager()
  await manager.initialize('right')
  const reopening = vault.reopen()
  // Raised while the reopening is still under way, so whatever it fetches belongs to a session
  // that is over.
  sessionEpoch.raise()
  await manager.wipe('sign_out')
  // Awaited after the wipe, so that keys put back late by the reopening would show up in the check
  // below.
  await reopening
  expect([cache.heldLineIds(), vault.canWrap()]).toEqual([[], false])
})
