import { decryptField, encryptField, type PasswordKey } from '#main/core/crypto/lineCrypto.ts'
import { publicKeyFor } from '#main/core/crypto/lineSealedBox.ts'
import { zero } from '#main/core/crypto/secretBytes.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { zeroKeys, type HeldScopeKeys, type KeyScope, type Unwrap } from '#main/keys/keyScope.ts'
import type { WrappedPrivateKey } from '#shared/account/keyApi.ts'

import { createKeptKeys } from './keptKeys.ts'
import type { SealedCopiesDeps } from './sealedCopies.ts'

class VaultError extends Error {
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
  /** Whether the idle lock holds, so that whoever types a password may be a stranger. */
  isBehindLock: () => boolean
  /** The password in memory turned out to have been changed elsewhere. */
  onPasswordOutdated?: () => void
  info: LogEvent
}

interface Proof {
  /** The scope whose copy opened. */
  via: string | null
  wrapped: number
  failed: boolean
  /** The scopes, of those asked, whose copies are all under another password. */
  shut: string[]
  /** How many copies the password decrypted, including those of keys that aren't here. */
  decrypted: number
}

export type KeyVault = ReturnType<typeof createKeyVault>

/**
 * Knows whether the person has unlocked their keys in this run. One password opens every registered scope, and the keys
 * stay sealed in the system's keychain for the next launch.
 */
export function createKeyVault(deps: KeyVaultDeps) {
  const { derive, verifyAccountPassword, info } = deps
  const scopes: KeyScope[] = []
  const kept = createKeptKeys({
    ...deps,
    scopes,
    held: heldKeys,
    clearScopes,
    // If it were persisted, an intruder's own key would prove their password at the next launch.
    mayPersist: () => guarded.size === 0,
  })
  const { restore, persist } = kept

  let passwordKey: PasswordKey | null = null
  let saltBytes: Buffer | null = null
  let opened = false
  let passwordStale = false
  let passwordOutdated = false
  /** No copy could prove the password yet: the service had none, withheld them, or has those under a forgotten one. */
  let unproven = false
  /** A password change moves the copies of one practice only, so the inbox can prove a password that opens no line. */
  let shutScopes: string[] = []
  /**
   * The public keys that were held when a password arrived that opens none of them. Only a password that opens them
   * clears this, since anyone with the account can give it new keys.
   */
  let guarded: ReadonlySet<string> = new Set()
  /**
   * The keys under a forgotten password are lost for good, so that a new one opens nothing from before. "everything": the
   * person no longer waits for them, and wants others in their place.
   */
  let beginsAnew: 'new lines' | 'everything' | null = null
  /** Incremented by every close, which cancels an unlock in progress. */
  let closeCount = 0

  function register(scope: KeyScope): void {
    if (scopes.some(({ type }) => type === scope.type)) throw new Error(`Scope "${scope.type}" is already registered`)
    scopes.push(scope)
  }

  function keepPasswordKey(key: PasswordKey, salt: Uint8Array): void {
    if (passwordKey !== key) passwordKey?.forget()
    passwordKey = key
    saltBytes = Buffer.from(salt)
    passwordOutdated = false
  }

  /** `salt` is the one that the caller checked: the password may have been replaced since. */
  function noteOutdated(salt: Buffer | null): void {
    if (!salt || salt !== saltBytes || passwordOutdated) return
    passwordOutdated = true
    info('key_vault_password_outdated', {})
    deps.onPasswordOutdated?.()
  }

  /** Opens only copies of the keys that are here, if there are any. */
  function unwrapWith(key: PasswordKey, onDecrypted: () => void): Unwrap {
    const here = guarded.size > 0 ? guarded : provableKeys()
    return (copy) => {
      const privateKey = decryptField(copy, key)
      onDecrypted()
      if (here.size === 0 || here.has(publicKeyFor(privateKey))) return privateKey
      zero(privateKey)
      throw new Error('another_key')
    }
  }

  async function proveAll(key: PasswordKey | Promise<PasswordKey>): Promise<Proof> {
    let decrypted = 0
    const unwrap = Promise.resolve(key).then((derived) => unwrapWith(derived, () => (decrypted += 1)))
    const shut: string[] = []
    let wrapped = 0
    let failed = false
    for (const scope of scopes) {
      if (!scope.prove) continue
      try {
        const decryptedBefore = decrypted
        const proof = await scope.prove(unwrap)
        if (proof.wrapped > 0 && decrypted === decryptedBefore) shut.push(scope.type)
        wrapped += proof.wrapped
        failed ||= proof.failed === true
        if (proof.opened) return { via: scope.type, wrapped, failed, shut, decrypted }
      } catch (error) {
        failed = true
        info('key_vault_prove_failed', { scope_type: scope.type, error: String(error) })
      }
    }
    return { via: null, wrapped, failed, shut, decrypted }
  }

  async function openScopes(): Promise<void> {
    const results = await Promise.allSettled(scopes.map(async (scope) => scope.open()))
    results.forEach((result, at) => {
      if (result.status === 'rejected')
        info('key_vault_scope_open_failed', { scope_type: scopes[at]?.type, error: String(result.reason) })
    })
    await persist()
  }

  /** `checkPassword`: the person typed it, so it must be proven before anything opens. */
  async function unlock(password: string, salt: Uint8Array, { checkPassword }: { checkPassword: boolean }) {
    const closingsBefore = closeCount
    // The keys are open already, so whoever types a password that was reset meanwhile opens nothing with it. They are
    // stored anew under that password; otherwise the person would lose them by following the advice to type it.
    const staysOpen = checkPassword && opened && !passwordStale && !deps.isBehindLock()
    const deriving = derive(password, salt)
    // The service's copies are fetched while the key is being derived.
    const proving = proveAll(deriving)
    const candidate = await deriving
    try {
      const proof = await proving
      // Copies may exist that couldn't be fetched, and opening without them would treat the person as having none.
      if (!proof.via && proof.wrapped === 0 && proof.failed) throw new VaultError('KEY_SALT_UNAVAILABLE')
      const via = proof.via ?? (checkPassword ? await accountProof(password, proof.wrapped) : null)
      if (closeCount !== closingsBefore) throw new VaultError('VAULT_LOCKED')
      if (checkPassword) info('key_vault_password_verified', { via })

      keepPasswordKey(candidate, salt)
      unproven = proof.via === null && (proof.wrapped === 0 || staysOpen)
      passwordStale = proof.via === null && !staysOpen && (proof.wrapped > 0 || guarded.size > 0)
      shutScopes = proof.via ? proof.shut : []
      beginsAnew = null
      if (!passwordStale) guarded = new Set()
      else if (guarded.size === 0) guarded = provableKeys()
      // However they sign in, someone who only reset the password must not open the keys that were here before.
      opened = !(passwordStale && (checkPassword || guarded.size > 0))
      if (passwordStale) info('key_vault_password_stale', { wrapped: proof.wrapped })
      await openScopes()
      info('key_vault_unlocked', { scopes: scopes.length })
      return { via }
    } catch (error) {
      if (passwordKey !== candidate) candidate.forget()
      throw error
    }
  }

  /** Whether this is the password that was typed last, though the account may have another one by now. */
  async function isHeldPassword(password: string): Promise<boolean> {
    const [held, salt] = [passwordKey, saltBytes]
    if (!held || !salt) return false
    const typed = await derive(password, salt)
    try {
      zero(typed.decrypt(held.encrypt(Buffer.of(1))))
      return true
    } catch {
      return false
    } finally {
      typed.forget()
    }
  }

  /** No copy opened: only the account can tell whether the typed password is the person's. */
  async function accountProof(password: string, wrapped: number): Promise<'account'> {
    const answer = await verifyAccountPassword(password).catch(() => 'unknown' as const)
    if (answer === 'accepted') return 'account'
    if (wrapped === 0 && answer === 'unknown') throw new VaultError('KEY_SALT_UNAVAILABLE')
    info('key_vault_unlock_rejected', { reason: wrapped > 0 ? 'no_wrapped_key_opened' : 'account_password_rejected' })
    throw new VaultError('INVALID_PASSWORD')
  }

  const passwordIsStale = () => passwordKey !== null && passwordStale

  /** The password is proven, but some of this practice's keys are neither here nor under it. */
  function practiceIsShut(): boolean {
    if (shutScopes.length === 0) return false
    const held = heldKeys()
    zeroKeys(held)
    return shutScopes.some((type) => !held.some(({ scope_type }) => scope_type === type))
  }

  const needsRecovery = () => passwordIsStale() || practiceIsShut()

  /** Whether the password is still the person's: one that was forgotten and reset elsewhere opens no copy any more. */
  async function opensCopies(): Promise<boolean> {
    // Just typed, and not proven by any copy: only the account could tell.
    if (!passwordKey || passwordStale) return passwordKey !== null
    const salt = saltBytes
    const { via, wrapped, failed, shut } = await proveAll(passwordKey)
    if (via !== null && shut.length === 0 && salt === saltBytes) unproven = false
    // The copies are older than this password, which was reset before the service gave any out.
    if (unproven && wrapped > 0) return true
    // Another computer has stored some of the copies anew, after the password was reset.
    if (via !== null && shut.some((type) => !shutScopes.includes(type))) {
      noteOutdated(salt)
      return false
    }
    if (via === null && wrapped > 0 && !failed) noteOutdated(salt)
    return via !== null || (wrapped === 0 && !failed)
  }

  async function recheck(): Promise<boolean> {
    const key = passwordKey
    if (!key) return false
    if (!passwordStale) {
      if (shutScopes.length > 0) await openScopes()
      return practiceIsShut()
    }
    const { via, wrapped, failed, shut } = await proveAll(key)
    if (!via && (wrapped > 0 || failed || guarded.size > 0)) return true
    if (passwordKey !== key) return needsRecovery()
    passwordStale = false
    shutScopes = shut
    guarded = new Set()
    opened = true
    info('key_vault_recovered', { via })
    await openScopes()
    return practiceIsShut()
  }

  async function reopen(): Promise<void> {
    const key = passwordKey
    if (!key) return
    if (unproven) {
      const { via, wrapped, decrypted } = await proveAll(key)
      if (passwordKey !== key) return
      unproven = via === null && wrapped === 0
      // Reset since the copies were made, so that only a hand-over or the recovery code brings the keys back.
      passwordStale ||= wrapped > 0 && decrypted === 0
    }
    await openScopes()
    if (passwordStale) await recheck()
    info('key_vault_reopened', { scopes: scopes.length })
  }

  /** Every key held now, as copies that the caller zeroes. */
  function heldKeys(): HeldScopeKeys[] {
    return scopes.flatMap((scope) => {
      try {
        const held = scope.held().filter(({ keys }) => keys.length > 0)
        return held.map((entry) => ({ ...entry, scope_type: scope.type }))
      } catch (error) {
        info('key_vault_held_failed', { scope_type: scope.type, error: String(error) })
        return []
      }
    })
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
        info('key_vault_clear_failed', { scope_type: scope.type, error: String(error) })
      }
    }
  }

  /** As after a restart: the keys stay here, and the screens wait for the password. */
  function shut(): void {
    closeCount += 1
    passwordKey?.forget()
    passwordKey = null
    saltBytes = null
    opened = false
    passwordStale = false
    beginsAnew = null
    passwordOutdated = false
    unproven = false
    shutScopes = []
  }

  function close(): void {
    shut()
    kept.stop()
    guarded = new Set()
    clearScopes()
  }

  async function wipe(reason: string): Promise<number> {
    close()
    const removed = await kept.wipe()
    info('key_vault_wiped', { reason, removed })
    return removed
  }

  /** Keys of the last run let the main process open what arrives, but the screens wait for the password. */
  async function rendererMayRead(): Promise<boolean> {
    if (opened) return true
    // What the keychain failed to return is requested again at the next unlock.
    if (!kept.mayHoldMore()) await restore()
    return !kept.mayHoldMore() && contentKeys().size === 0
  }

  /**
   * Before a password is typed, only the keys of the last run can keep out whoever has reset it. A computer that has none
   * would open everything for them.
   */
  async function takesHandOvers(): Promise<boolean> {
    if (!passwordKey) await restore()
    return passwordKey ? !passwordStale : provableKeys().size > 0
  }

  /** The public keys of all that guards practice content here. */
  const contentKeys = () => publicKeys(({ protectsContent }) => protectsContent !== false)
  /** Of these, the ones of which the service has copies that can prove a password. */
  const provableKeys = () =>
    publicKeys(({ protectsContent, prove }) => protectsContent !== false && prove !== undefined)

  function publicKeys(which: (scope: KeyScope) => boolean): Set<string> {
    const held = heldKeys()
    zeroKeys(held)
    const types = scopes.filter(which).map(({ type }) => type)
    return new Set(
      held.flatMap(({ scope_type, keys }) => (types.includes(scope_type) ? keys.map(({ pub }) => pub) : [])),
    )
  }

  function heldPasswordKey(): PasswordKey {
    if (!passwordKey) throw new VaultError('VAULT_LOCKED', 'Derived key not available')
    return passwordKey
  }

  return {
    register,
    unlock,
    isHeldPassword,
    needsRecovery,
    passwordIsStale,
    takesHandOvers,
    practiceIsShut,
    noteOutdated,
    passwordIsOutdated: () => passwordOutdated,
    opensCopies,
    recheck,
    reopen,
    restore,
    changed: kept.changed,
    flush: kept.flush,
    persist,
    rotate,
    wipe,
    shut,
    close,
    canWrap: () => passwordKey !== null,
    /**
     * A key made while others wait for their old password would prove the new one, and open them all: those that are here,
     * and after a sign-out those that were once handed to this computer.
     */
    mayMakeKeys: () => passwordKey !== null && guarded.size === 0 && (!passwordStale || beginsAnew !== null),
    beginAnew: (what: 'new lines' | 'everything') => {
      beginsAnew = what
    },
    /** Something may still bring the keys back, so none of them gets a successor. */
    waitsForKeys: () => needsRecovery() && beginsAnew !== 'everything',
    /** Keys from before a forgotten password are still kept here. They may be the last copies. */
    keysWait: () => guarded.size > 0,
    isOpen: () => opened,
    rendererMayRead,
    wrap: (privateKey: Uint8Array): WrappedPrivateKey => encryptField(privateKey, heldPasswordKey()),
    /** The caller zeroes the private key. */
    unwrap: (wrapped: WrappedPrivateKey): Buffer => decryptField(wrapped, heldPasswordKey()),
    salt: () => saltBytes,
    adoptPasswordKey: (key: PasswordKey, salt: Uint8Array) => {
      keepPasswordKey(key, salt)
      info('key_vault_password_changed', {})
    },
  }
}
