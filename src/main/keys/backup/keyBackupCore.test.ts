/*
 * Plays whole sequences of the backup service and its prompt on several computers that share one
 * in-memory service. newService applies the calls to its state, records them and can lose an
 * answer after acting on it. newComputer gives a device its own files, so its pin and prompt
 * record are separate from those of the others, although the same person is signed in on all of
 * them. Tests change the lock state between calls, because what a computer trusts depends on what
 * it had seen by then.
 */
import { randomBytes } from 'node:crypto'

import { expect, test } from 'vitest'

import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { copyOf } from '#main/core/crypto/secretBytes.ts'
import type { HeldScopeKeys, ScopeKeyEntry } from '#main/keys/keyScope.ts'
import { signedInAs } from '#main/keys/signedIn.ts'
import { testEntry } from '#main/keys/testEntry.ts'
import type { KeyBackupPart, KeyBackupRecord } from '#shared/account/keyApi.ts'

import { createKeyBackupService } from './keyBackupCore.ts'
import { createKeyBackupLocal } from './keyBackupLocal.ts'
import { createKeyBackupPrompt } from './keyBackupPrompt.ts'

/** A person's recovery code and backup as the service keeps them. */
function newService() {
  const state = { verifier: null as string | null, backup: null as KeyBackupRecord | null }
  // Calls named here lose their next answer.
  const losing = new Set<string>()
  const sent: { call: string; body: unknown }[] = []
  const no = (status: number, code: string) => ({ status, data: { error: { code } } })
  const ok = (data: object = {}) => ({ status: 200, data })

  function answer(call: string, body: unknown): ApiResponse {
    // Taken before any change, so the branches below compare with the state from before this call.
    const { backup, verifier } = state
    if (call === 'GET /me/recovery-code') return ok({ exists: verifier !== null, origin: 'device' })
    if (call === 'PUT /me/recovery-code') state.verifier = (body as { verifier: string }).verifier
    // A new verifier leaves the old backup stored but no longer current, and the client then reads
    // it as no backup.
    if (call === 'GET /me/key-backup')
      return ok({ ...backup, exists: backup !== null, current: backup?.code_hash === verifier })
    if (call === 'POST /me/key-backup/open')
      return (body as KeyBackupRecord).code_hash === verifier && backup ? ok(backup) : no(403, 'INVALID_RECOVERY_CODE')
    if (call !== 'PUT /me/key-backup') return ok()
    const given = body as KeyBackupRecord | { backup_public_key_b64: string; parts: KeyBackupPart[] }
    // Two kinds of body arrive here. A full record has a code_hash and replaces the backup; a
    // refresh has only parts, which are merged in.
    if ('code_hash' in given) {
      if (given.code_hash !== verifier) return no(403, 'INVALID_RECOVERY_CODE')
      state.backup = given
    } else if (backup) {
      // A given part takes the place of the one with the same scope_id and goes to the end: front
      // and elsewhere plus a given back become front, elsewhere, back.
      const ids = given.parts.map((part) => part.scope_id)
      state.backup = {
        ...backup,
        parts: [...backup.parts.filter((part) => !ids.includes(part.scope_id)), ...given.parts],
      }
    }
    return ok()
  }

  async function request(path: string, { method = 'GET', body }: { method?: string; body?: unknown } = {}) {
    const call = `${method} ${path}`
    sent.push({ call, body })
    const given = answer(call, body)
    // The call has already taken effect when its answer is lost, as with a dropped connection.
    // Deleting the entry makes the loss happen once, so a retry gets through.
    return losing.delete(call) ? { status: 0, data: null } : given
  }
  return { state, losing, sent, request }
}

function newComputer(service: ReturnType<typeof newService>, keys: Record<string, ScopeKeyEntry[]>) {
  // Pins and prompt answers live here, one set per computer, so one computer can distrust a backup
  // that another has pinned.
  const files: Record<string, unknown> = {}
  const local = createKeyBackupLocal({
    read: async (name) => files[name],
    update: async (name, change) => void (files[name] = change(files[name])),
  })
  const whoIsSignedIn = async () =>
    signedInAs({ practiceId: 'harbor', sub: 'dana', deviceId: 'laptop', devicePublicKeyB64: null }, service.request)
  // offline is the number of restoreScopes calls that fail before one succeeds.
  const state = { unlocked: true, waitsForOldPassword: false, offline: 0 }
  const restored: string[] = []
  const backup = createKeyBackupService({
    whoIsSignedIn,
    isUnlocked: () => state.unlocked,
    maySend: () => state.unlocked && !state.waitsForOldPassword,
    held: () =>
      Object.entries(keys).map(([scope_id, entries]): HeldScopeKeys => {
        // The service zeroes what held returns after each use. Without copies, the second call
        // would work with wiped keys.
        const copies = entries.map((one) => ({ ...one, priv: copyOf(one.priv) }))
        return { scope_type: 'line', scope_id, keys: copies }
      }),
    restoreScopes: async (scopes) => {
      // It counts down on each call. From 2, two calls fail and the third stores the keys; below
      // zero it keeps succeeding.
      if (state.offline-- > 0) return { restored: 0, failed: scopes }
      restored.push(...scopes.map((scope) => scope.scope_id))
      return { restored: scopes.length, failed: [] }
    },
    reopen: async () => {},
    // Resolves at once, so the retries of a restore don't take their real seconds.
    wait: async () => {},
    isOfThisPractice: ({ scope_id }) => scope_id !== 'elsewhere',
    pins: local,
    randomBytes,
    cost: { opslimit: 1, memlimit: 8192 },
    now: () => 0,
    info: () => {},
  })
  const prompt = createKeyBackupPrompt({
    whoIsSignedIn,
    isUnlocked: () => state.unlocked,
    status: backup.status,
    local,
  })
  return { backup, prompt, state, restored }
}

test('a backup that was renewed elsewhere gets no keys before its new code is typed', async () => {
  const service = newService()
  const [front, back] = [testEntry(), testEntry()]
  const one = newComputer(service, { front: [front] })
  const two = newComputer(service, { front: [front], back: [back] })
  const first = await one.backup.newCode()
  expect(first).toMatchObject({ ok: true, backed_up: true })
  // This read also pins the key on the second computer, which is why the refresh after it may
  // send. Only back is missing from the backup, hence one version.
  expect(await two.backup.status()).toMatchObject({ state: 'behind', codeOrigin: 'device' })
  expect(await two.backup.refresh()).toEqual({ ok: true, versions: 1 })

  const second = await two.backup.newCode()
  // Marks where the first computer's own calls begin, after all that the second one sent for its
  // new code.
  const sentBefore = service.sent.length
  expect(await one.backup.status()).toMatchObject({ state: 'changed', onlyInBackup: [{ scope_id: 'back' }] })
  expect(await one.backup.refresh()).toEqual({ ok: false, reason: 'changed' })
  expect(await one.backup.confirm(first.ok ? first.code : '')).toEqual({ ok: false, reason: 'wrong_code' })
  // The old code is checked against the listed public key on this computer, so neither the refusal
  // to refresh nor the wrong code sends anything but reads.
  expect(service.sent.slice(sentBefore).filter(({ call }) => !call.startsWith('GET'))).toEqual([])
  expect(await one.backup.confirm(second.ok ? second.code : '')).toMatchObject({ ok: true })
  expect(await one.backup.status()).toMatchObject({ state: 'on' })
  // Placing the keys is tried up to four times, so two failures still end in success. Both keys
  // must then arrive exactly once.
  one.state.offline = 2
  expect(await one.backup.restore(second.ok ? second.code : '')).toEqual({ ok: true, versions: 2 })
  expect(one.restored).toEqual(['front', 'back'])
})

test.each([{ isThereEarly: true }, { isThereEarly: false }])(
  'a first backup made after a password reset gets no keys before its code is typed: early $isThereEarly',
  async ({ isThereEarly }) => {
    const service = newService()
    const { backup, state } = newComputer(service, { front: [testEntry()] })
    async function makeBackup() {
      const made = await newComputer(service, { back: [testEntry()] }).backup.newCode()
      return made.ok ? made.code : ''
    }
    // The computer is unlocked but may not send, the state in which a computer without a pin sets
    // one that matches no backup.
    state.waitsForOldPassword = true
    const early = isThereEarly && (await makeBackup())
    // Whoever reset the password may also type the code on this computer's recovery screen.
    if (early) for (const read of [backup.status, () => backup.restore(early)]) await read()
    // Although it refuses, this call sets that pin first. In the late case it is the only call
    // that does so before the backup exists.
    expect(await backup.refresh()).toEqual({ ok: false, reason: 'locked' })
    const code = early || (await makeBackup())
    // Another device has opened the keys.
    state.waitsForOldPassword = false
    expect(await backup.refresh()).toEqual({ ok: false, reason: 'changed' })
    // The typed code replaces the pin, and the refresh that follows adds front, the one key that
    // this backup lacks.
    expect(await backup.confirm(code)).toEqual({ ok: true, versions: 1 })
  },
)

test('keys that only the backup has are not lost to a new code, unless the person agreed', async () => {
  const service = newService()
  const holder = newComputer(service, { front: [testEntry()], elsewhere: [testEntry()] })
  const made = await holder.backup.newCode()
  const { backup } = newComputer(service, { back: [testEntry()] })
  // The refusal comes before a new code is made or stored, so the old code still works for the
  // calls below.
  expect(await backup.newCode()).toEqual({ ok: false, reason: 'keys_only_in_backup' })
  // With the listing unread, the backup might hold the last copy of some keys, so enable has to
  // stop instead of replacing it.
  service.losing.add('GET /me/key-backup')
  expect(await backup.enable(made.ok ? made.code : '')).toEqual({ ok: false, reason: 'failed' })
  // Turning it on under the same code adds to it.
  expect(await backup.enable(made.ok ? made.code : '')).toMatchObject({ ok: true })
  expect(service.state.backup?.parts.map((part) => part.scope_id)).toEqual(['front', 'elsewhere', 'back'])
  expect(await backup.newCode({ loseKeys: true })).toMatchObject({ ok: true, backed_up: true })
  expect(service.state.backup?.parts.map((part) => part.scope_id)).toEqual(['back'])
})

test('lost answers leave neither a code that nobody saw nor a backup that nobody trusts', async () => {
  const service = newService()
  const { backup, state } = newComputer(service, { front: [testEntry()] })
  // Each of the two writes is stored but goes unanswered once. The code is then sent again, while
  // the backup is read back and recognised by its public key.
  for (const call of ['PUT /me/recovery-code', 'PUT /me/key-backup']) service.losing.add(call)
  expect(await backup.newCode()).toMatchObject({ ok: true, backed_up: true })
  const codes = service.sent.filter(({ call }) => call === 'PUT /me/recovery-code').map(({ body }) => body)
  // The retry must carry the same verifier; with another one, the code shown to the person could
  // differ from the stored one.
  expect([codes.length, codes[0]]).toEqual([2, codes[1]])
  expect(await backup.status()).toMatchObject({ state: 'on' })

  state.unlocked = false
  // It has to pass the format check, or the first two calls would answer "format" and never reach
  // the lock check.
  const code = 'ABCD-EFGH-JKMN-PQRS'
  const opened = service.sent.length
  expect([await backup.restore(code), await backup.enable(code), await backup.restore('short')]).toEqual([
    { ok: false, reason: 'locked' },
    { ok: false, reason: 'locked' },
    { ok: false, reason: 'format' },
  ])
  // All three refusals come before any request, so a code that opens the backup only once isn't
  // spent while its keys can't be stored.
  expect(service.sent).toHaveLength(opened)
})

test('a new code that the person has not noted is asked about at each unlock, also after "never"', async () => {
  const { backup, prompt } = newComputer(newService(), { front: [testEntry()] })
  await prompt.answer('never')
  await backup.newCode()
  const asks: boolean[] = []
  // "later" leaves the code unnoted, so the second unlock asks again. "noted" settles it, so the
  // third doesn't.
  for (const answer of ['later', 'noted', 'later'] as const) {
    prompt.noteLock()
    await prompt.noteUnlock()
    asks.push((await prompt.check()).isUnnoted)
    await prompt.answer(answer)
  }
  expect(asks).toEqual([true, true, false])
})

test('the person is asked at the third unlock, five after "later", and never after "never"', async () => {
  const { prompt } = newComputer(newService(), { front: [testEntry()] })
  const shown: number[] = []
  // Twenty unlocks go past 18, where the next question would come if the "never" at 13 were
  // ignored.
  for (let unlocks = 1; unlocks <= 20; unlocks += 1) {
    // After a start, both the lock screen and the keys tell of it.
    prompt.noteLock()
    // Two reports without a lock between them must count as one unlock. Counted twice, the third
    // would already be reached in the second round.
    await Promise.all([prompt.noteUnlock(), prompt.noteUnlock()])
    if (!(await prompt.check()).show) continue
    shown.push(unlocks)
    // Asking a second time within the same unlock shows nothing, even before the person has
    // answered.
    expect(await prompt.check()).toMatchObject({ show: false })
    await prompt.answer(shown.length < 3 ? 'later' : 'never')
  }
  // The first question comes at 3, and each "later" adds five: 3 + 5 = 8, then 8 + 5 = 13.
  expect(shown).toEqual([3, 8, 13])
})
