import { randomBytes } from 'node:crypto'

import { decryptField, encryptField, type PasswordKey } from '#main/keys/crypto/lineCrypto.ts'
import { publicKeyFor } from '#main/keys/crypto/lineSealedBox.ts'
import { zero } from '#main/keys/crypto/secretBytes.ts'
import { zeroEntries, zeroKeys, type HeldScopeKeys, type KeyScope, type ScopeKeyEntry } from '#main/keys/keyScope.ts'
import type { WrappedPrivateKey } from '#shared/keyApi.ts'

import { createSealedCopies, parseStoreName, storeName, type SealedCopiesDeps } from './sealedCopies.ts'

const PERSIST_AFTER_MS = 250

export class VaultError extends Error {
  readonly code: string

  constructor(code: string, message = code) {
    super(message)
    this.code = code
  }
}

export interface KeyVaultDeps extends SealedCopiesDeps {
  derive: (password: string, salt: Uint8Array) => Promise<PasswordKey>
  /** "unknown" when the account's password couldn't be checked. */
  verifyAccountPassword: (password: string) => Promise<'accepted' | 'rejected' | 'unknown'>
  practiceId: () => Promise<string | null>
  log: (event: string, meta: Record<string, unknown>) => void
}

interface Proof {
  /** The scope whose copy opened. */
  via: string | null
  wrapped: number
  failed: boolean
}

export type KeyVault = ReturnType<typeof createKeyVault>

/**
 * Knows whether the person has unlocked their keys in this run. One password opens every registered scope, and the keys
 * stay sealed in the system's keychain for the next launch.
 */
export function createKeyVault(deps: KeyVaultDeps) {
  const { derive, verifyAccountPassword, log } = deps
  const copies = createSealedCopies(deps)
  const scopes: KeyScope[] = []

  let passwordKey: PasswordKey | null = null
  let saltBytes: Buffer | null = null
  let opened = false
  let passwordStale = false
  /**
   * The public keys that were here when a password came that opens none of them. Only one that does ends this: whoever
   * has the account can give it new keys.
   */
  let guarded: ReadonlySet<string> = new Set()
  /** Raised by every close: what began before it may no longer open anything. */
  let closings = 0
  let launchRestore: { practiceId: string; result: Promise<number>; failed: boolean } | null = null
  /** Wipes under way, during which nothing is put back or stored. */
  let wipes = 0
  /** The copies that this run has read or written. Any other may be the last one of its key, and is never removed. */
  const known = new Set<string>()
  let persistTimer: NodeJS.Timeout | undefined
  let persistChain: Promise<unknown> = Promise.resolve()

  function register(scope: KeyScope): void {
    if (scopes.some(({ type }) => type === scope.type)) throw new Error(`Scope "${scope.type}" is already registered`)
    scopes.push(scope)
  }

  function keepPasswordKey(key: PasswordKey, salt: Uint8Array): void {
    if (passwordKey !== key) passwordKey?.forget()
    passwordKey = key
    saltBytes = Buffer.from(salt)
  }

  async function proveAll(key: PasswordKey): Promise<Proof> {
    const here = guarded.size > 0 ? guarded : contentKeys()
    function unwrap(copy: WrappedPrivateKey): Buffer {
      const privateKey = decryptField(copy, key)
      if (here.size === 0 || here.has(publicKeyFor(privateKey))) return privateKey
      zero(privateKey)
      throw new Error('another_key')
    }
    let wrapped = 0
    let failed = false
    for (const scope of scopes) {
      if (!scope.prove) continue
      try {
        const proof = await scope.prove(unwrap)
        wrapped += proof.wrapped
        failed ||= proof.failed === true
        if (proof.opened) return { via: scope.type, wrapped, failed }
      } catch (error) {
        failed = true
        log('key_vault_prove_failed', { scope_type: scope.type, error: String(error) })
      }
    }
    return { via: null, wrapped, failed }
  }

  async function openScopes(): Promise<void> {
    const results = await Promise.allSettled(scopes.map(async (scope) => scope.open()))
    results.forEach((result, at) => {
      if (result.status === 'rejected')
        log('key_vault_scope_open_failed', { scope_type: scopes[at]?.type, error: String(result.reason) })
    })
    await persist()
  }

  /** `checkPassword`: the person typed it, so it must be proven before anything opens. */
  async function unlock(password: string, salt: Uint8Array, { checkPassword }: { checkPassword: boolean }) {
    const closingsBefore = closings
    const candidate = await derive(password, salt)
    try {
      const proof = await proveAll(candidate)
      // Copies that nobody could ask for may exist, and opening without them would pass for a person who has none.
      if (!proof.via && proof.wrapped === 0 && proof.failed && (checkPassword || contentKeys().size > 0))
        throw new VaultError('KEY_SALT_UNAVAILABLE')
      const via = proof.via ?? (checkPassword ? await accountProof(password, proof.wrapped) : null)
      if (closings !== closingsBefore) throw new VaultError('VAULT_LOCKED')
      if (checkPassword) log('key_vault_password_verified', { via })

      keepPasswordKey(candidate, salt)
      passwordStale = proof.via === null && (proof.wrapped > 0 || guarded.size > 0)
      if (!passwordStale) guarded = new Set()
      else if (guarded.size === 0) guarded = contentKeys()
      // Whoever can reset the password may come by any way: what was here before opens for none of them.
      opened = !(passwordStale && (checkPassword || guarded.size > 0))
      if (passwordStale) log('key_vault_password_stale', { wrapped: proof.wrapped })
      await openScopes()
      log('key_vault_unlocked', { scopes: scopes.length })
      return { via }
    } catch (error) {
      if (passwordKey !== candidate) candidate.forget()
      throw error
    }
  }

  /** No copy opened: only the account can tell whether the typed password is the person's. */
  async function accountProof(password: string, wrapped: number): Promise<'account'> {
    const answer = await verifyAccountPassword(password).catch(() => 'unknown' as const)
    if (answer === 'accepted') return 'account'
    if (wrapped === 0 && answer === 'unknown') throw new VaultError('KEY_SALT_UNAVAILABLE')
    log('key_vault_unlock_rejected', { reason: wrapped > 0 ? 'no_wrapped_key_opened' : 'account_password_rejected' })
    throw new VaultError('INVALID_PASSWORD')
  }

  async function isOpenedWith(password: string): Promise<boolean> {
    if (!saltBytes) return false
    const typed = await derive(password, saltBytes)
    try {
      decryptField(encryptField(randomBytes(32), heldPasswordKey()), typed)
      return true
    } catch {
      return false
    } finally {
      typed.forget()
    }
  }

  const needsRecovery = () => passwordKey !== null && passwordStale

  /** Whether the password is still the person's: one that was forgotten and reset elsewhere opens no copy any more. */
  async function opensCopies(): Promise<boolean> {
    // Just typed, and not proven by any copy: only the account could tell.
    if (!passwordKey || passwordStale) return passwordKey !== null
    const { via, wrapped, failed } = await proveAll(passwordKey)
    return via !== null || (wrapped === 0 && !failed)
  }

  async function recheck(): Promise<boolean> {
    const key = passwordKey
    if (!key || !passwordStale) return false
    const { via, wrapped, failed } = await proveAll(key)
    if (!via && (wrapped > 0 || failed || guarded.size > 0)) return true
    if (passwordKey !== key) return needsRecovery()
    passwordStale = false
    guarded = new Set()
    opened = true
    log('key_vault_recovered', { via })
    await openScopes()
    return false
  }

  async function reopen(): Promise<void> {
    if (!passwordKey) return
    await openScopes()
    log('key_vault_reopened', { scopes: scopes.length })
  }

  async function restore(): Promise<number> {
    const practiceId = await deps.practiceId()
    if (!practiceId || scopes.length === 0 || wipes > 0) return 0
    const before = launchRestore
    if (before?.practiceId === practiceId && !before.failed) return before.result
    // Another practice's keys must not be stored under this one's name.
    if (before && before.practiceId !== practiceId) clearScopes()
    const run = { practiceId, result: Promise.resolve(0), failed: false }
    launchRestore = run
    run.result = restoreNow(practiceId).catch((error: unknown) => {
      run.failed = true
      log('key_vault_restore_failed', { error: String(error) })
      return 0
    })
    return run.result
  }

  async function restoreNow(practiceId: string): Promise<number> {
    const closingsBefore = closings
    const stillWanted = () => closings === closingsBefore && launchRestore?.practiceId === practiceId
    const groups = new Map<string, { scopeType: string; scopeId: string; names: string[]; keys: ScopeKeyEntry[] }>()
    for (const entry of await copies.list(practiceId)) {
      const { scopeType, scopeId, version, name, value } = entry
      try {
        const key = await copies.open(entry, value)
        const group = groups.get(`${scopeType}::${scopeId}`) ?? { scopeType, scopeId, names: [], keys: [] }
        group.keys.push(key)
        group.names.push(name)
        groups.set(`${scopeType}::${scopeId}`, group)
      } catch (error) {
        log('key_vault_restore_entry_failed', { scope_type: scopeType, version, error: String(error) })
      }
    }

    let versions = 0
    for (const { scopeType, scopeId, names, keys } of groups.values()) {
      try {
        const scope = scopes.find(({ type }) => type === scopeType)
        if (!scope) log('key_vault_restore_unknown_scope', { scope_type: scopeType })
        else if (stillWanted()) {
          keys.sort((one, other) => other.key_version - one.key_version)
          versions += scope.restore(scopeId, keys, practiceId)
          for (const name of names) known.add(name)
        }
      } catch (error) {
        log('key_vault_restore_scope_failed', { scope_type: scopeType, error: String(error) })
      } finally {
        zeroEntries(keys)
      }
    }
    if (versions > 0) log('key_vault_restored', { versions, scopes: groups.size })
    return versions
  }

  /** Every key held now, as copies that the caller zeroes. */
  function heldKeys(): HeldScopeKeys[] {
    return scopes.flatMap((scope) => {
      try {
        const held = scope.held().filter(({ keys }) => keys.length > 0)
        return held.map((entry) => ({ ...entry, scope_type: scope.type }))
      } catch (error) {
        log('key_vault_held_failed', { scope_type: scope.type, error: String(error) })
        return []
      }
    })
  }

  async function persistNow(): Promise<number> {
    const practiceId = await deps.practiceId()
    // Kept, a stranger's own key would prove his password at the next launch.
    if (!practiceId || wipes > 0 || guarded.size > 0) return 0
    await restore()
    const existing = await copies.list(practiceId)
    const existingNames = new Set(existing.map(({ name }) => name))
    if (launchRestore?.practiceId !== practiceId) return 0

    const held = heldKeys()
    const reported = new Set(held.map((entry) => entry.scope_type))
    const names = held.flatMap(({ scope_type: scopeType, scope_id: scopeId, keys }) =>
      keys.map((key) => ({ key, name: { practiceId, scopeType, scopeId, version: key.key_version } })),
    )
    const wanted = new Set(names.map(({ name }) => storeName(name)))
    const missing = names
      .filter(({ name }) => parseStoreName(storeName(name)) && !existingNames.has(storeName(name)))
      .map(({ name, key }) => copies.prepare(name, key))
    zeroKeys(held)

    try {
      for (const { name, write } of missing) {
        await write()
        known.add(name)
      }
      for (const { name, scopeType } of existing)
        if (!wanted.has(name) && reported.has(scopeType) && known.has(name)) await copies.remove(name)
    } finally {
      for (const { drop } of missing) drop()
    }
    if (missing.length > 0) log('key_vault_persisted', { written: missing.length, held: wanted.size })
    return missing.length
  }

  function persist(): Promise<number> {
    const run = persistChain.then(persistNow).catch((error: unknown) => {
      log('key_vault_persist_failed', { error: String(error) })
      return 0
    })
    persistChain = run
    return run
  }

  function changed(): void {
    persistTimer ??= setTimeout(() => {
      persistTimer = undefined
      void persist()
    }, PERSIST_AFTER_MS)
  }

  async function rotate(scopeType: string, scopeId: string) {
    const scope = scopes.find(({ type }) => type === scopeType)
    if (!scope) throw new VaultError('UNKNOWN_SCOPE', `No scope "${scopeType}"`)
    if (!scope.rotate) throw new VaultError('NO_ROTATION', `Scope "${scopeType}" can't rotate here`)
    if (!passwordKey) throw new VaultError('VAULT_LOCKED')
    const result = await scope.rotate(scopeId)
    await persist()
    return result
  }

  function clearScopes(): void {
    for (const scope of scopes) {
      try {
        scope.clear()
      } catch (error) {
        log('key_vault_clear_failed', { scope_type: scope.type, error: String(error) })
      }
    }
  }

  /** As the launch left it: the keys stay, and the screens wait for the password. */
  function shut(): void {
    closings += 1
    passwordKey?.forget()
    passwordKey = null
    saltBytes = null
    opened = false
    passwordStale = false
  }

  function close(): void {
    shut()
    guarded = new Set()
    clearTimeout(persistTimer)
    persistTimer = undefined
    clearScopes()
  }

  async function wipe(reason: string): Promise<number> {
    close()
    launchRestore = null
    wipes += 1
    try {
      await persistChain
      known.clear()
      const results = []
      // One that the keychain won't let go must not save the others.
      for (const { name } of await copies.list()) results.push(...(await Promise.allSettled([copies.remove(name)])))
      const removed = results.filter((result) => result.status === 'fulfilled').length
      log('key_vault_wiped', { reason, removed })
      if (removed < results.length) throw new Error('key_vault_wipe_incomplete')
      return removed
    } finally {
      wipes -= 1
    }
  }

  /** Keys of the last run let the main process open what arrives, but the screens wait for the password. */
  async function rendererMayRead(): Promise<boolean> {
    if (opened) return true
    // Keys that the keychain didn't give may be there all the same; the next unlock asks for them again.
    if (!launchRestore?.failed) await restore()
    return !launchRestore?.failed && contentKeys().size === 0
  }

  /** The public keys of all that guards practice content here. */
  function contentKeys(): Set<string> {
    const held = heldKeys()
    zeroKeys(held)
    const guards = ({ scope_type }: HeldScopeKeys) =>
      scopes.find(({ type }) => type === scope_type)?.protectsContent !== false
    return new Set(held.filter(guards).flatMap(({ keys }) => keys.map(({ pub }) => pub)))
  }

  function heldPasswordKey(): PasswordKey {
    if (!passwordKey) throw new VaultError('VAULT_LOCKED', 'Derived key not available')
    return passwordKey
  }

  return {
    register,
    unlock,
    isOpenedWith,
    needsRecovery,
    opensCopies,
    recheck,
    reopen,
    restore,
    changed,
    persist,
    rotate,
    wipe,
    shut,
    close,
    canWrap: () => passwordKey !== null,
    /** A key made while others wait for their old password would prove the new one, and open them all. */
    mayMakeKeys: () => passwordKey !== null && guarded.size === 0,
    isOpen: () => opened,
    rendererMayRead,
    wrap: (privateKey: Uint8Array): WrappedPrivateKey => encryptField(privateKey, heldPasswordKey()),
    /** The caller zeroes the private key. */
    unwrap: (wrapped: WrappedPrivateKey): Buffer => decryptField(wrapped, heldPasswordKey()),
    salt: () => saltBytes,
    adoptPasswordKey: (key: PasswordKey, salt: Uint8Array) => {
      keepPasswordKey(key, salt)
      log('key_vault_password_changed', {})
    },
  }
}
