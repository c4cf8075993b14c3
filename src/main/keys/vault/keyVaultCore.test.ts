/*
 * Exercises the key vault from outside, with fake scopes, a map as the keychain and two derived
 * line keys in place of real passwords. Most cases come down to one question: does a password that
 * the account accepts also open the copies that the service holds, and what may be read, stored or
 * made if it doesn't. The later tests follow keys into the keychain and back, through restarts,
 * wipes and a change of practice. A second `newVault` over the same `keychain` plays the part of
 * the next launch.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { deriveLineKey, encryptField } from '#main/core/crypto/lineCrypto.ts'
import { copyOf, zero } from '#main/core/crypto/secretBytes.ts'
import type { KeyScope, ScopeKeyEntry } from '#main/keys/keyScope.ts'
import { testEntry } from '#main/keys/testEntry.ts'
import type { WrappedPrivateKey } from '#shared/account/keyApi.ts'

import { createKeyVault, type KeyVaultDeps } from './keyVaultCore.ts'

/**
 * One salt serves all tests, so the two keys are derived once and the fake `derive` can hand them
 * out at once.
 */
const SALT = Buffer.alloc(16, 7)
const [right, wrong] = [await deriveLineKey('right', SALT), await deriveLineKey('wrong', SALT)]

/** A scope that holds keys as the managers do: copies in, copies out, zeroed when cleared. */
function fakeScope(type: string, copies: () => WrappedPrivateKey[] | 'failed' = () => []) {
  // Returned next to the scope, so that a test can put keys in or look at them without going
  // through the vault.
  const held = new Map<string, ScopeKeyEntry[]>()
  const scope: KeyScope = {
    type,
    prove: async (deriving) => {
      const list = copies()
      // A proof that rejects stands for a service that can't be reached, which is different from
      // an empty list of copies.
      if (list === 'failed') throw new Error('no answer')
      const unwrap = await deriving
      const opened = list.some((copy) => {
        try {
          zero(unwrap(copy))
          return true
        } catch {
          return false
        }
      })
      return { wrapped: list.length, opened: opened ? 1 : 0 }
    },
    open: async () => {},
    // Hands out copies, because the receiver zeroes what it gets and the held keys must outlast
    // that.
    held: () =>
      [...held].map(([scope_id, keys]) => ({
        scope_type: '',
        scope_id,
        keys: keys.map((key) => ({ ...key, priv: copyOf(key.priv) })),
      })),
    // Copies again, since the restoring side zeroes its own entries once this returns.
    restore: (scopeId, keys) => {
      held.set(
        scopeId,
        keys.map((key) => ({ ...key, priv: copyOf(key.priv) })),
      )
      return keys.length
    },
    // Zeroes the buffers themselves and not copies of them. The test that closes the vault during
    // a store depends on this.
    clear: () => {
      for (const keys of held.values()) for (const { priv } of keys) zero(priv)
      held.clear()
    },
  }
  return { scope, held }
}

let practice: string | null
let keychain: Map<string, string>
let events: string[]

/**
 * By default the account refuses every password and the computer isn't behind a lock. A test
 * passes in `more` only what it needs to differ.
 */
function newVault(scopes: KeyScope[], more: Partial<KeyVaultDeps> = {}) {
  const vault = createKeyVault({
    // Any password except 'right' gets the wrong key, so a copy made with `right` fails to open
    // under it.
    derive: async (password) => ({ ...(password === 'right' ? right : wrong), forget: () => {} }),
    verifyAccountPassword: async () => 'rejected',
    practiceId: async () => practice,
    store: {
      list: async () => [...keychain].map(([name, value]) => ({ name, value })),
      set: async (name, value) => void keychain.set(name, value),
      remove: async (name) => keychain.delete(name),
    },
    seal: async (practiceId, plaintext) => `${practiceId}|${Buffer.from(plaintext).toString('base64')}`,
    unseal: async (practiceId, sealed) => {
      // The prefix ties a sealed value to its practice, so a value without it, or with another's,
      // fails as an unreadable entry would.
      if (!sealed.startsWith(`${practiceId}|`)) throw new Error('another practice')
      return Buffer.from(sealed.slice(practiceId.length + 1), 'base64')
    },
    isBehindLock: () => false,
    info: (event) => events.push(event),
    ...more,
  })
  for (const scope of scopes) vault.register(scope)
  return vault
}

beforeEach(() => {
  practice = 'harbor'
  keychain = new Map()
  events = []
})
// Runs after a failed test too, so fake timers don't leak into the next one.
afterEach(() => void vi.useRealTimers())

/**
 * Wrapped under 'right'. This is the service's copy in most tests, and 'wrong' can't open it.
 */
const copy = encryptField(testEntry().priv, right)
/**
 * Each is the list of words that `now` builds below for a vault in that state, in the same order.
 */
const [OPEN, SHUT, RECOVERY, OPEN_RECOVERY] = ['wraps makes open', '', 'wraps recovery', 'wraps open recovery']
// `gives` is the way in which the unlock succeeded, or the message of its error. Copies that don't
// open are enough to call a password wrong, even with the account unreachable. Without any copies
// there is nothing to judge by, so the same outage gives KEY_SALT_UNAVAILABLE.
test.each([
  { why: 'a copy opens', copies: [copy], password: 'right', gives: 'line', state: OPEN },
  { why: 'a new person', copies: [], password: 'right', account: 'accepted', gives: 'account', state: OPEN },
  {
    why: 'a reset password',
    copies: [copy],
    password: 'wrong',
    account: 'accepted',
    gives: 'account',
    state: RECOVERY,
  },
  {
    why: 'carried over from sign-in',
    copies: [copy],
    password: 'wrong',
    typed: false,
    gives: null,
    state: OPEN_RECOVERY,
  },
  { why: 'a wrong password', copies: [copy], password: 'wrong', gives: 'INVALID_PASSWORD', state: SHUT },
  { why: 'wrong, account unreachable', copies: [copy], account: 'unknown', gives: 'INVALID_PASSWORD', state: SHUT },
  { why: 'no copies, account refuses', copies: [], gives: 'INVALID_PASSWORD', state: SHUT },
  { why: 'no copies, account unreachable', copies: [], account: 'unknown', gives: 'KEY_SALT_UNAVAILABLE', state: SHUT },
  { why: 'copies unreachable', copies: 'failed', account: 'accepted', gives: 'KEY_SALT_UNAVAILABLE', state: SHUT },
] as const)('unlock: $why', async ({ copies, gives, state, ...given }) => {
  // Rows name only what differs: otherwise the password is 'wrong', it was typed, and the account
  // rejects it.
  const { password, typed, account } = { password: 'wrong', typed: true, account: 'rejected' as const, ...given }
  const { scope } = fakeScope('line', () => (copies === 'failed' ? copies : [...copies]))
  const vault = newVault([scope], { verifyAccountPassword: async () => account })
  const outcome = await vault.unlock(password, SALT, { checkPassword: typed }).then(
    ({ via }) => via,
    (error: Error) => error.message,
  )
  // After a reset password only the first and last checks hold, so the joined words are 'wraps
  // recovery'.
  const now = [
    vault.canWrap() && 'wraps',
    vault.mayMakeKeys() && 'makes',
    vault.isOpen() && 'open',
    vault.needsRecovery() && 'recovery',
  ]
  expect([outcome, now.filter(Boolean).join(' ')]).toEqual([gives, state])
})

test.each([true, false])(
  'a reset password opens nothing that was here before, typed or not: %s',
  async (checkPassword) => {
    const { scope, held } = fakeScope('line', () => [copy])
    // This key was here before the unlock. The account accepts the password, but the only copy
    // doesn't open under it, so nothing shows that the person may see the key.
    held.set('l1', [testEntry()])
    const vault = newVault([scope], { verifyAccountPassword: async () => 'accepted' })
    await vault.unlock('wrong', SALT, { checkPassword })
    // A key made now would open under the new password, and pass for the old one.
    expect([await vault.rendererMayRead(), vault.mayMakeKeys()]).toEqual([false, false])
  },
)

test.each([
  { what: 'that was here before', keys: [testEntry()] },
  { what: 'that was handed to a computer before a sign-out', keys: [] },
])('a sign-in during which the connection breaks off opens nothing $what', async ({ keys }) => {
  const { scope, held } = fakeScope('line', () => 'failed')
  held.set('l1', keys)
  const vault = newVault([scope])
  await expect(vault.unlock('wrong', SALT, { checkPassword: false })).rejects.toThrow('KEY_SALT_UNAVAILABLE')
  // The vault stays shut in both cases, and what differs is whether there is anything to withhold.
  // One held key gives false for the screens, and an empty list gives true.
  expect([vault.isOpen(), await vault.rendererMayRead()]).toEqual([false, keys.length === 0])
})

test('a rejected password leaves an open vault as it was', async () => {
  const vault = newVault([fakeScope('line', () => [copy]).scope])
  await vault.unlock('right', SALT, { checkPassword: true })
  await expect(vault.unlock('wrong', SALT, { checkPassword: true })).rejects.toThrow('INVALID_PASSWORD')
  expect(vault.isOpen()).toBe(true)
  // Throws if the rejected password had replaced the key, so this checks more than the open state.
  zero(vault.unwrap(copy))
})

test('keys that are open stay so when the person types a password that was reset meanwhile', async () => {
  const { scope, held } = fakeScope('line', () => [copy])
  const vault = newVault([scope], { verifyAccountPassword: async () => 'accepted' })
  await vault.unlock('right', SALT, { checkPassword: true })
  // Put in while the vault is open, so the second unlock finds keys that the first password
  // already gave access to.
  held.set('l1', [testEntry()])
  await vault.unlock('wrong', SALT, { checkPassword: true })
  // They may now be stored under the new password, and the next start needs no recovery.
  expect([vault.isOpen(), vault.needsRecovery(), vault.mayMakeKeys(), await vault.opensCopies()]).toEqual([
    true,
    false,
    true,
    true,
  ])
  // Closing clears the held keys. The same password that kept the vault open before now leads to
  // recovery, because no open keys vouch for the person any more.
  vault.close()
  held.set('l1', [testEntry()])
  await vault.unlock('wrong', SALT, { checkPassword: true })
  expect([vault.isOpen(), vault.needsRecovery()]).toEqual([false, true])
})

test('at the lock screen a reset password shuts keys that are open', async () => {
  const key = testEntry()
  const { scope, held } = fakeScope('line', () => [encryptField(key.priv, right)])
  // The lock is what sets this case apart from the one before: whoever types the password there
  // isn't known to be the person who opened the keys.
  const vault = newVault([scope], { verifyAccountPassword: async () => 'accepted', isBehindLock: () => true })
  await vault.unlock('right', SALT, { checkPassword: true })
  held.set('l1', [key])
  expect([await vault.isHeldPassword('right'), await vault.isHeldPassword('wrong')]).toEqual([true, false])
  await vault.unlock('wrong', SALT, { checkPassword: true })
  expect([vault.isOpen(), vault.needsRecovery(), await vault.rendererMayRead()]).toEqual([false, true, false])
  // Whoever remembers the old one gets them back.
  await vault.unlock('right', SALT, { checkPassword: true })
  expect([vault.isOpen(), vault.needsRecovery()]).toEqual([true, false])
})

test('recovery ends when a copy opens, but not when the service can’t be reached', async () => {
  // The roles are swapped here: the copy is under 'wrong', so an unlock with 'right' gets in
  // through the account and starts a recovery.
  let copies: WrappedPrivateKey[] | 'failed' = [encryptField(testEntry().priv, wrong)]
  const vault = newVault([fakeScope('line', () => copies).scope], { verifyAccountPassword: async () => 'accepted' })
  await vault.unlock('right', SALT, { checkPassword: true })
  expect(await vault.recheck()).toBe(true)
  copies = 'failed'
  // `recheck` returns whether recovery is still needed. No answer proves nothing, so it stays
  // true.
  expect(await vault.recheck()).toBe(true)
  expect(vault.isOpen()).toBe(false)
  // The scope calls its function at every proof, so assigning a new list is enough for the next
  // `recheck` to see it.
  copies = [copy]
  expect(await vault.recheck()).toBe(false)
  expect([vault.isOpen(), vault.needsRecovery()]).toEqual([true, false])
})

test.each([
  { password: 'wrong', needsRecovery: true },
  { password: 'right', needsRecovery: false },
])('copies that were withheld before the approval still prove the $password password', async (row) => {
  // Empty at first, so the unlock rests on the account alone. The scope keeps this same array, and
  // the copy pushed later appears as if an approval had released it.
  const served: WrappedPrivateKey[] = []
  const vault = newVault([fakeScope('line', () => served).scope], { verifyAccountPassword: async () => 'accepted' })
  await vault.unlock(row.password, SALT, { checkPassword: true })
  served.push(copy)
  // The person typed it a moment ago: it isn't outdated, the copies are.
  expect(await vault.opensCopies()).toBe(true)
  expect(vault.passwordIsOutdated()).toBe(false)
  // Only now is the password held against the copy. 'right' opens it, while 'wrong' doesn't and
  // needs recovery.
  await vault.reopen()
  expect(vault.needsRecovery()).toBe(row.needsRecovery)
})

test('copies that another computer stored anew after a reset tell that the password here is outdated', async () => {
  const reset = encryptField(testEntry().priv, wrong)
  let lineCopies = [copy]
  const vault = newVault([fakeScope('line', () => lineCopies).scope, fakeScope('practice', () => [copy]).scope])
  await vault.unlock('right', SALT, { checkPassword: true })
  expect(await vault.opensCopies()).toBe(true)
  // Only the line copy has changed, and the practice copy still opens under the old password. One
  // scope whose copies don't open is enough to call the password outdated.
  lineCopies = [reset]
  expect([await vault.opensCopies(), vault.passwordIsOutdated()]).toEqual([false, true])
})

test('keys come back at the next launch, where the screens wait for the password', async () => {
  const first = fakeScope('line')
  const [one, two] = [testEntry(1), testEntry(2)]
  first.held.set('l1', [two, one])
  expect(await newVault([first.scope]).persist()).toBe(2)
  // The last part of a name is the key's version. The order follows the held list, where version 2
  // comes first.
  expect([...keychain.keys()]).toEqual(['kivo_scope_key::harbor::line::l1::2', 'kivo_scope_key::harbor::line::l1::1'])

  const next = fakeScope('line')
  const vault = newVault([next.scope])
  // Nothing has called `restore` yet: asking whether the screens may read puts the stored keys
  // back, and the answer is still false.
  expect(await vault.rendererMayRead()).toBe(false)
  expect(next.held.get('l1')).toEqual([two, one])
  // Restored keys alone neither wrap nor open anything, since the vault has no password yet.
  expect([vault.canWrap(), vault.isOpen()]).toEqual([false, false])
  await vault.unlock('right', SALT, { checkPassword: false })
  expect(await vault.rendererMayRead()).toBe(true)
})

test('a copy that this run has not read is never removed', async () => {
  const before = fakeScope('line')
  before.held.set('l1', [testEntry(1)]).set('l2', [testEntry(1)])
  await newVault([before.scope]).persist()
  // None of the next three can be restored: l3 lacks the practice prefix, l4 holds what was sealed
  // for l1, and l5 has a version that isn't accepted in a name.
  keychain.set('kivo_scope_key::harbor::line::l3::1', 'unreadable')
  keychain.set('kivo_scope_key::harbor::line::l4::1', keychain.get('kivo_scope_key::harbor::line::l1::1') ?? '')
  keychain.set('kivo_scope_key::harbor::line::l5::0', 'not a name of ours')

  const { scope, held } = fakeScope('line')
  const vault = newVault([scope])
  held.set('new', [testEntry(1)])
  await vault.persist()
  // The first persist of a run puts the stored keys back before it compares.
  expect([...held.keys()]).toEqual(['new', 'l1', 'l2'])
  held.delete('l2')
  await vault.persist()
  // l2 is removed because this run restored it and no longer holds it. The entries for l3, l4 and
  // l5 were never read, so they stay though no held key matches them.
  expect([...keychain.keys()].map((name) => name.split('::')[3])).toEqual(['l1', 'l3', 'l4', 'l5', 'new'])
  // These are l3 and l4. The name of l5 is passed over before anything is opened, and the second
  // persist doesn't read the entries again.
  expect(events.filter((event) => event === 'key_vault_restore_entry_failed')).toHaveLength(2)
  held.clear()
  await vault.persist()
  // With no keys held at all, the scope reports nothing and so none of its copies are removed. The
  // five names from above remain.
  expect(keychain.size).toBe(5)
})

test('a keychain that can’t be read yet opens nothing to the screens', async () => {
  const before = fakeScope('line')
  before.held.set('l1', [testEntry()])
  await newVault([before.scope]).persist()
  const { scope, held } = fakeScope('line')
  let isLocked = true
  const list = async () => {
    if (isLocked) throw new Error('locked')
    return [...keychain].map(([name, value]) => ({ name, value }))
  }
  const store = { list, set: async () => {}, remove: async () => {} }
  const vault = newVault([scope], { store })
  await vault.restore()
  isLocked = false
  expect(await vault.rendererMayRead()).toBe(false)
  // A restore that failed isn't final. Once the keychain can be read, the one stored key comes
  // back.
  expect([await vault.restore(), held.size]).toEqual([1, 1])
})

test('keys zeroed while they are being stored are stored whole', async () => {
  const { scope, held } = fakeScope('line')
  const key = testEntry(1)
  // Copied beforehand, because closing the vault zeroes the bytes of `key` itself.
  const expected = copyOf(key.priv)
  held.set('l1', [key])
  let sealing = () => {}
  // Resolves once sealing has begun, so that the close below falls between the start of a store
  // and its end.
  const begun = new Promise<void>((done) => (sealing = done))
  const vault = newVault([scope], {
    seal: async (practiceId, plaintext) => {
      sealing()
      // The plaintext is read only after this pause. If it shared its bytes with the held key,
      // zeros would be stored.
      await new Promise((done) => setTimeout(done, 5))
      return `${practiceId}|${Buffer.from(plaintext).toString('base64')}`
    },
  })
  const persisting = vault.persist()
  await begun
  vault.close()
  await persisting
  // Shows that the close did zero the key during the store. Without this, the comparison at the
  // end could pass for the wrong reason.
  expect(key.priv.every((byte) => byte === 0)).toBe(true)

  const next = fakeScope('line')
  await newVault([next.scope]).restore()
  expect(next.held.get('l1')?.[0]?.priv).toEqual(expected)
})

test('a wipe removes the keys of every practice, and cancels an unlock in progress', async () => {
  const { scope, held } = fakeScope('line', () => [copy])
  held.set('l1', [testEntry(1)])
  let answer = () => {}
  // The derivation stays open until `answer` is called, which lets the wipe run in the middle of
  // the unlock.
  const vault = newVault([scope], { derive: () => new Promise((done) => (answer = () => done(right))) })
  await vault.persist()
  keychain.set('kivo_scope_key::other::line::l9::1', 'x').set('kivo_line_db_master_key::harbor', 'kept')
  const unlocking = vault.unlock('right', SALT, { checkPassword: true })
  // Counts l1 of this practice and l9 of the other. The database key isn't a scope key, so it is
  // neither counted nor removed.
  expect(await vault.wipe('sign_out')).toBe(2)
  answer()
  // The derivation did yield the right key, but it came after the wipe and must not open the
  // vault.
  await expect(unlocking).rejects.toThrow('VAULT_LOCKED')
  expect([...keychain.keys()]).toEqual(['kivo_line_db_master_key::harbor'])
  expect([vault.canWrap(), vault.isOpen(), held.size]).toEqual([false, false, 0])
})

test('one undeletable copy doesn’t stop the wipe, and nothing is restored meanwhile', async () => {
  const { scope, held } = fakeScope('line')
  held.set('l1', [testEntry(1)]).set('l2', [testEntry(1)])
  const remove = async (name: string) => {
    // Tries to put keys back at every removal. Without the guard during a wipe, copies not yet
    // removed would return to the scope, and `held` would not end up empty.
    await vault.restore()
    if (name.includes('l1')) throw new Error('busy')
    keychain.delete(name)
  }
  const list = async () => [...keychain].map(([name, value]) => ({ name, value }))
  const vault = newVault([scope], {
    store: { list, set: async (name, value) => void keychain.set(name, value), remove },
  })
  await vault.persist()
  // l1 is first in line and fails, yet l2 is still removed. The error comes only after all entries
  // were tried.
  await expect(vault.wipe('sign_out')).rejects.toThrow('key_vault_wipe_incomplete')
  expect([[...keychain.keys()], held.size]).toEqual([['kivo_scope_key::harbor::line::l1::1'], 0])
})

test('another practice’s keys are cleared before this one’s are restored', async () => {
  const first = fakeScope('line')
  first.held.set('l1', [testEntry(1)])
  const vault = newVault([first.scope])
  await vault.persist()
  practice = 'other'
  // Persisting restores first, which notices the other practice and clears the scope. That is why
  // l1 isn't stored a second time under 'other'.
  await vault.persist()
  expect([...keychain.keys()]).toEqual(['kivo_scope_key::harbor::line::l1::1'])
  expect(first.held.size).toBe(0)
})

test('ten changes are persisted in one write', async () => {
  vi.useFakeTimers()
  const { scope, held } = fakeScope('line')
  held.set('l1', [testEntry(1)])
  const vault = newVault([scope])
  for (let times = 0; times < 10; times++) vault.changed()
  // The wait is 250 ms from the first change, and later changes don't push it back. At 249 ms
  // nothing is stored, and one more millisecond starts the single write.
  await vi.advanceTimersByTimeAsync(249)
  expect(keychain.size).toBe(0)
  await vi.advanceTimersByTimeAsync(1)
  expect(events).toEqual(['key_vault_persisted'])
})

test('a rotation that can’t run reports why', async () => {
  const vault = newVault([
    { ...fakeScope('line').scope, rotate: async () => ({ keyVersion: 2 }) },
    fakeScope('inbox').scope,
  ])
  // The checks run in the order of these three lines. This vault was never unlocked, yet an
  // unknown scope and one without a rotation give their own codes, and only the scope that can
  // rotate gets as far as VAULT_LOCKED.
  await expect(vault.rotate('fax', 'x')).rejects.toMatchObject({ code: 'UNKNOWN_SCOPE', message: 'No scope "fax"' })
  await expect(vault.rotate('inbox', 'x')).rejects.toMatchObject({ code: 'NO_ROTATION' })
  await expect(vault.rotate('line', 'l1')).rejects.toMatchObject({ code: 'VAULT_LOCKED' })
  // `register` throws directly and returns no promise, so the call has to be wrapped in a
  // function.
  expect(() => vault.register(fakeScope('line').scope)).toThrow('Scope "line" is already registered')
})
