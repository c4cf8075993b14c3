/*
 * Follows a recovery code from its making to the keys it brings back: held scopes are sealed to a
 * key derived from the code, and the resulting record is opened again with right and wrong codes.
 * Payloads that createKeyBackup doesn't write, such as the first format, are sealed by hand to a
 * key derived in the same way. The remaining tests cover which scopes a refresh sends again and
 * how a pinned backup key is compared.
 */
import { expect, test } from 'vitest'

import { deriveBackupKeypair } from '#main/core/crypto/backupKeypair.ts'
import { toB64 } from '#main/core/crypto/base64.ts'
import { importPublicKey, sealKeys } from '#main/core/crypto/lineSealedBox.ts'
import type { HeldScopeKeys, ScopeKeyEntry } from '#main/keys/keyScope.ts'
import { testEntry } from '#main/keys/testEntry.ts'

import {
  codeOpensBackup,
  createKeyBackup,
  openKeyBackup,
  pinDecision,
  resealKeyBackup,
  scopesToRefresh,
} from './keyBackupFormat.ts'
import { makeRecoveryCode, normalizeRecoveryCode, recoveryCodeHash } from './recoveryCode.ts'

const CODE = 'ABCD-EFGH-JKMN-PQRS'
/** Deriving a key at the usual cost takes a good part of a second. */
const LOW_COST = { opslimit: 1, memlimit: 8192 }

const scope = (scope_type: string, scope_id: string, ...keys: ScopeKeyEntry[]): HeldScopeKeys => ({
  scope_type,
  scope_id,
  keys,
})

test('codes are evenly drawn, and read however they are typed', () => {
  // With 31 characters the limit is 256 - 8 = 248, so the first ten bytes, all 248 or more, are
  // dropped. The next ones count up from 0 and spell the alphabet from A to S, without I, L and O.
  const bytes = Uint8Array.from({ length: 32 }, (_, at) => (at < 10 ? 248 + (at % 8) : at - 10))
  expect(makeRecoveryCode(() => bytes)).toBe('ABCD-EFGH-JKMN-PQRS')
  for (const typed of [CODE, 'abcdefghjkmnpqrs', ' ABCD efgh.JKMN–pqrs '])
    expect(normalizeRecoveryCode(typed)).toBe('ABCDEFGHJKMNPQRS')
  // One character short, one too many, then two of the right length that hold an excluded O and 1.
  for (const typed of [undefined, 'ABCD-EFGH-JKMN-PQR', `${CODE}T`, 'ABCD-EFGH-JKMN-PQRO', 'ABCD-EFGH-JKMN-PQR1'])
    expect(normalizeRecoveryCode(typed)).toBeNull()
  for (const code of ['ABCDEFGHJKMNPQRS', 'ABCD-EFGH-JKMN-PQRS']) expect(recoveryCodeHash(code)).toMatch(/^5edf9730/)
})

test('a code brings back every scope, and another code none', async () => {
  // The last two are dropped before sealing: 'address' is no backed-up type, and a line needs an
  // id.
  const held = [
    scope('inbox', 'dana', testEntry(1)),
    scope('practice', 'harbor', testEntry(1), testEntry(2)),
    scope('line', 'l1', testEntry(3)),
    scope('address', 'a1', testEntry(1)),
    scope('line', '', testEntry(1)),
  ]
  const record = await createKeyBackup(CODE, 'dana', held)
  expect(JSON.stringify(record)).not.toContain(toB64(held[0]?.keys[0]?.priv ?? Buffer.alloc(0)))
  expect(record.parts.map((part) => [part.scope_type, part.key_versions])).toEqual([
    ['inbox', [1]],
    ['practice', [1, 2]],
    ['line', [3]],
  ])

  const { scopes, skipped } = await openKeyBackup('abcd efgh jkmn pqrs', record, 'dana')
  expect(skipped).toBe(0)
  expect(scopes.flatMap((one) => one.keys)).toHaveLength(4)
  // Only a scope with one key compares equal so simply: parts are sealed newest first, so the
  // practice comes back as versions 2, 1.
  expect(scopes[2]).toEqual(held[2])

  const other = await createKeyBackup(CODE, 'dana', held, LOW_COST)
  expect(await codeOpensBackup(CODE, other)).toBe(true)
  expect(await codeOpensBackup('ABCD-EFGH-JKMN-PQRT', other)).toBe(false)
  await expect(openKeyBackup('ABCD-EFGH-JKMN-PQRT', other, 'dana')).rejects.toThrow('recovery_code_wrong')
  // The code is right here, so the key matches, but each payload names dana and no part is left to
  // return.
  await expect(openKeyBackup(CODE, other, 'kim')).rejects.toThrow('key_backup_invalid')
})

test('a part is left out whole when anything in it is wrong', async () => {
  // Code without hyphens, salt and cost must match what openKeyBackup derives from the served kdf,
  // or it would stop at recovery_code_wrong before reading a part.
  const { publicKey } = await deriveBackupKeypair('ABCDEFGHJKMNPQRS', Buffer.alloc(16), LOW_COST)
  const purpose = { purpose: 'kivo_key_backup', sub: 'dana' }
  const first = { v: 1, ...purpose, inbox: { v: 1, scope_type: 'inbox', scope_id: 'dana', keys: [testEntry(1)] } }
  const part = (scope_type: string, scope_id: string, payload: object) => ({
    scope_type,
    scope_id,
    key_versions: [1],
    sealed_b64: sealKeys(payload, publicKey).ciphertext_b64,
  })
  const line = (id: string, ...keys: ScopeKeyEntry[]) => ({ v: 2, ...purpose, scope_type: 'line', scope_id: id, keys })
  // Only the first part survives. The old format is accepted for an inbox alone, l1 pairs version
  // 2 with another key's public half and so loses its good version 1 too, and l2 holds a payload
  // for l3.
  const served = {
    kdf: { alg: 'argon2id13', ...LOW_COST, salt_b64: toB64(Buffer.alloc(16)) },
    backup_public_key_b64: toB64(publicKey),
    parts: [
      part('inbox', 'dana', first),
      part('practice', 'harbor', first),
      part('line', 'l1', line('l1', testEntry(1), { ...testEntry(2), pub: testEntry(2).pub })),
      part('line', 'l2', line('l3', testEntry(1))),
    ],
  }
  const { scopes, skipped } = await openKeyBackup(CODE, served, 'dana')
  expect(scopes.map((one) => one.scope_type)).toEqual(['inbox'])
  expect(skipped).toBe(3)

  // 2 ** 31 is above the limit of 2 ** 28 bytes, so both calls give up before deriving anything.
  const costly = { ...served, kdf: { ...served.kdf, memlimit: 2 ** 31 } }
  await expect(openKeyBackup(CODE, costly, 'dana')).rejects.toThrow('key_backup_invalid')
  expect(await codeOpensBackup(CODE, costly)).toBe(false)
})

test('a refresh never replaces a part by one that lacks versions', () => {
  const stored = [{ scope_type: 'practice', scope_id: 'harbor', key_versions: [1, 2] }]
  const [one, two, three] = [testEntry(1), testEntry(2), testEntry(3)]
  const refreshed = (...keys: ScopeKeyEntry[]) => scopesToRefresh(stored, [scope('practice', 'harbor', ...keys)]).length
  // Versions 2 and 3 lack the stored 1, and 1 and 2 add nothing; only all three keep what is
  // stored and bring more.
  expect([refreshed(two, three), refreshed(one, two), refreshed(one, two, three)]).toEqual([0, 0, 1])
  // Two entries for one scope are merged, and a scope without a stored part always counts as new.
  expect(scopesToRefresh(stored, [scope('line', 'l1', one), scope('line', 'l1', two)])).toEqual([
    scope('line', 'l1', one, two),
  ])
  // A key that was wiped meanwhile must not take the place of a good copy.
  expect(refreshed(one, two, three, { ...testEntry(4), priv: Buffer.alloc(32) })).toBe(1)
  const body = resealKeyBackup(toB64(importPublicKey(one.pub)), 'dana', [
    scope('line', 'l1', one, { ...two, priv: Buffer.alloc(32) }),
  ])
  expect(body.parts[0]?.key_versions).toEqual([1])
})

test('a backup key is pinned only on first use', () => {
  // Each testEntry call makes a new pair, so the same version number still gives two different
  // keys.
  const [mine, other] = [testEntry(1).pub, testEntry(1).pub]
  expect(pinDecision(null, mine)).toBe('first')
  // Keys are compared by their bytes, so another base64 spelling doesn't count as a change.
  expect(pinDecision(mine, Buffer.from(mine, 'base64').toString('base64url'))).toBe('same')
  expect(pinDecision(mine, other)).toBe('changed')
})
