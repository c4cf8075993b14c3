import { linePath } from '#main/core/api/paths.ts'
import { succeeded } from '#main/core/api/succeeded.ts'
import { keepTrying } from '#main/core/async/keepTrying.ts'
import { sameKey, toB64 } from '#main/core/crypto/base64.ts'
import {
  decryptField,
  decryptFromDeviceTransfer,
  generateSalt,
  type deriveLineKey,
} from '#main/core/crypto/lineCrypto.ts'
import { generateLineKeypair } from '#main/core/crypto/lineSealedBox.ts'
import { copyOf, zero } from '#main/core/crypto/secretBytes.ts'
import type { DeviceLinkOperations, KeyBackupOperations, LineKeyOperations } from '#main/keys/keyOperations.ts'
import { isInconclusive } from '#main/keys/keyRequest.ts'
import { zeroKeys, type ScopeKeyEntry } from '#main/keys/keyScope.ts'
import type { LinkRevoked } from '#main/keys/links/linkRevokedCore.ts'
import type { LookAgain } from '#main/keys/lookAgain.ts'
import type { SignedIn, WhoIsSignedIn } from '#main/keys/signedIn.ts'
import type { KeyVault } from '#main/keys/vault/keyVaultCore.ts'
import type { DeviceTransfer } from '#shared/account/keyApi.ts'
import { isReleased } from '#shared/lines/lines.ts'
import { createInTurn } from '#shared/values/inTurn.ts'
import { listOf, numberOrNull, recordOf, textOrNull } from '#shared/values/read.ts'

import { mayStoreCopies, readKeySalt, storeKeySalt } from './keySalt.ts'
import type { LineKeyCache } from './lineKeyCache.ts'
import { createLineKeyCopies, type LineKeyCopiesDeps, type WrappedLineKey } from './lineKeyCopies.ts'
import { createLineKeyImport, publicKeyOf } from './lineKeyImport.ts'

const BACKUP_AFTER_MS = 3000

export interface LineKeyManagerDeps extends Omit<LineKeyCopiesDeps, 'retry'> {
  whoIsSignedIn: WhoIsSignedIn
  vault: KeyVault
  cache: LineKeyCache
  derive: typeof deriveLineKey
  /** Registers the key scopes and puts the keys of the last run back. */
  restoreKeys: () => Promise<unknown>
  linkRevoked: Pick<LinkRevoked['linkRevoked'], 'has'>
  deviceLinks: DeviceLinkOperations
  lookAgain: LookAgain
  /** Whoever approved this computer has keys from before the person's fresh start. */
  olderApproved: () => void
  keyBackup: KeyBackupOperations
  /** The person just proved the password, which may end a lock from before this launch. */
  passwordProven: () => unknown
  /** The lines that the service lists, for emergency calls. */
  noteLines: (lines: Record<string, unknown>[]) => void
  /** Runs an attempt at the password, unless too many were wrong. */
  guarded: <T>(attempt: () => Promise<T>, isWrong: (result: T | null) => boolean) => Promise<T>
  resetDecryptedViews: () => void
}

interface NewKeypair {
  publicKeyB64: string
  keyVersion: number
  rotated: boolean
}

export type LineKeyManager = ReturnType<typeof createLineKeyManager>

const errorText = (error: unknown) => ({ error: String(error) })

/** Every line's key versions, and the way in for each unlock: one password opens them and every other key. */
export function createLineKeyManager(deps: LineKeyManagerDeps) {
  const { vault, cache, deviceLinks, keyBackup, info, warn } = deps
  const { fetchLineKeys, forget } = createLineKeyCopies({ ...deps, retry: () => vault.reopen() })
  const { importLineKey, importFromBackup, noteStored, forgetStored } = createLineKeyImport({
    ...deps,
    signedIn,
    fetchLineKeys,
    selfDeclare: deviceLinks.selfDeclare,
    backUpSoon,
  })

  /** Two that find a line without a key at the same moment would both make one. */
  const inTurn = createInTurn()

  async function signedIn(): Promise<SignedIn> {
    const me = await deps.whoIsSignedIn()
    if (!me) throw new Error('No active session')
    return me
  }

  /** Unlocks with a typed password. Returns how many lines are open. */
  async function initialize(password: string): Promise<number> {
    const me = await signedIn()
    const salt = (await readKeySalt(me, warn)) ?? (await storeKeySalt(me, generateSalt(), warn))
    const lines = await unlock(password, salt, true)
    try {
      await deps.passwordProven()
    } catch (error) {
      warn('idle_lock_password_proof_failed', errorText(error))
    }
    return lines
  }

  /** Unlocks with the password transferred from the sign-in. One that the screens pass in must still be proven. */
  async function initializeFromTransfer(transfer: DeviceTransfer, deviceCode: string): Promise<number> {
    const me = await signedIn()
    const { password, salt } = decryptFromDeviceTransfer(transfer, deviceCode)
    return unlock(password, (await readKeySalt(me, warn)) ?? (await storeKeySalt(me, salt, warn)), false)
  }

  async function unlock(password: string, salt: Buffer, checkPassword: boolean): Promise<number> {
    // Before anything is stored again: what isn't in memory yet would count as gone.
    await deps.restoreKeys()
    forgetStored()
    await vault.unlock(password, salt, { checkPassword })
    const timer = setTimeout(() => {
      keyBackup.onKeysUnlocked().catch((error: unknown) => warn('key_backup_unlock_error', errorText(error)))
    }, BACKUP_AFTER_MS)
    timer.unref()
    return cache.heldLineIds().length
  }

  /** Opens the line scope; what follows an opening goes on in the background. */
  async function openLines(): Promise<void> {
    const me = await signedIn()
    const { copies } = await fetchLineKeys(me)
    const opened = openCopies(me, copies)
    info('line_keys_initialized', { lines_unlocked: opened })
    if (deps.approval.isRequired()) return
    void shareKeys(copies, opened).catch((error: unknown) => warn('device_links_post_unlock_error', errorText(error)))
    const repair = () =>
      inTurn('first keys', () => repairMissingKeypairs(me, copies)).catch((error: unknown) => {
        warn('keypair_repair_failed', errorText(error))
        return true
      })
    void keepTrying(repair, vault.mayMakeKeys)
  }

  async function shareKeys(copies: WrappedLineKey[], opened: number): Promise<void> {
    if (opened > 0) await deviceLinks.selfDeclare(copies.map((copy) => copy.line_id))
    await deviceLinks.applyKeyUpdates()
    if (!vault.passwordIsStale()) await storeHeldKeys(copies)
  }

  /** A copy that only a forgotten password opens is replaced while the key is still here. One of another key never is. */
  async function storeHeldKeys(copies: WrappedLineKey[]): Promise<void> {
    const held = cache.entries()
    const isOther = (lineId: string, { key_version, pub }: ScopeKeyEntry) =>
      copies
        .filter((copy) => copy.line_id === lineId && copy.key_version === key_version)
        .some((copy) => copy.public_key_b64 && !sameKey(copy.public_key_b64, pub))
    try {
      for (const { scope_id, keys } of held)
        await importLineKey(
          scope_id,
          keys.filter((key) => !isOther(scope_id, key)),
        )
    } finally {
      zeroKeys(held)
    }
  }

  function openCopies({ deviceId }: SignedIn, copies: WrappedLineKey[]): number {
    if (!vault.canWrap()) throw new Error('Derived key not available')
    let opened = 0
    for (const { line_id, key_version, public_key_b64: pub, wrapped_private_key } of copies) {
      if (deps.linkRevoked.has(deviceId, `line:${line_id}`)) continue
      try {
        const priv = vault.unwrap(wrapped_private_key)
        const kept = cache.cacheLineKeypair(line_id, { key_version, pub, priv })
        zero(priv)
        if (kept === 'refused') throw new Error('key_mismatch')
        noteStored(line_id, key_version)
        opened += 1
      } catch (error) {
        warn('line_key_unwrap_failed', { line_id, ...errorText(error) })
      }
    }
    return opened
  }

  /** False when it has to be tried again, since a line may be left without a key that anybody has. */
  async function repairMissingKeypairs(me: SignedIn, copies: WrappedLineKey[]): Promise<boolean> {
    const answer = await me.request('/lines')
    if (!succeeded(answer)) {
      warn('keypair_repair_list_failed', { error: `HTTP ${answer.status}` })
      return false
    }
    const lines = listOf(recordOf(answer.data).lines).map(recordOf)
    deps.noteLines(lines)
    const hasCopy = (line: Record<string, unknown>) => copies.some((copy) => copy.line_id === line.id)
    const idsOf = (some: Record<string, unknown>[]) => some.flatMap((line) => textOrNull(line.id) ?? [])
    const shut = idsOf(lines.filter((line) => publicKeyOf(line) && hasCopy(line) && !isReleased(line))).filter(
      (id) => !cache.getKeypair(id),
    )
    if (shut.length > 0 && !vault.waitsForKeys()) {
      // Another computer may have made these keys, or handed them over, since this one last looked.
      await deviceLinks.applyKeyUpdates()
      const newer = copies.filter(({ line_id }) => shut.includes(line_id))
      if (openCopies(me, newer) > 0) backUpSoon()
    }
    const isReplaced = await replaceLostKeypairs(shut)
    const missing = idsOf(lines.filter((line) => !publicKeyOf(line) && !hasCopy(line)))
    if (missing.length === 0) return isReplaced
    info('keypair_repair_starting', { missing_count: missing.length, line_ids: missing })
    for (const line_id of missing) {
      try {
        await createLineKeypair(line_id, me)
        info('keypair_repair_created', { line_id })
      } catch (error) {
        warn('keypair_repair_line_failed', { line_id, ...errorText(error) })
      }
    }
    return isReplaced
  }

  /**
   * Only a forgotten password opens the copies of these. If no other device has the key either, nobody could read what
   * clients text from now on.
   */
  async function replaceLostKeypairs(lineIds: string[]): Promise<boolean> {
    let isDone = true
    for (const line_id of lineIds) {
      if (cache.getKeypair(line_id) || vault.waitsForKeys()) continue
      await rotateLineKeypair(line_id).catch((error: unknown) => {
        warn('line_key_replace_failed', { line_id, ...errorText(error) })
        // Another device has the key, or the service refuses a new one.
        isDone &&= /LINE_KEY_NOT_CURRENT|:4\d\d$/.test(String(error))
      })
    }
    return isDone
  }

  /** For lines that came while the keys were open, such as a number that has moved in: what clients text it is sealed. */
  const makeMissingKeypairs = (): Promise<boolean> =>
    inTurn('first keys', async () => {
      if (!vault.mayMakeKeys() || deps.approval.isRequired()) return true
      const me = await signedIn()
      const { copies, failed } = await fetchLineKeys(me)
      return !failed && repairMissingKeypairs(me, copies)
    })

  /** The service decides whether it is the line's first key or its next version. */
  async function createLineKeypair(lineId: string, session?: SignedIn): Promise<NewKeypair> {
    if (!vault.mayMakeKeys()) throw new Error('Derived key not available — call initialize first')
    const me = session ?? (await signedIn())
    // Under a password that has changed elsewhere, its only copy would open for nobody.
    if (!(await mayStoreCopies(me.request, vault))) throw new Error('VAULT_LOCKED')
    const { publicKey, privateKey: priv } = generateLineKeypair()
    const pub = toB64(publicKey)
    try {
      const body = { public_key_b64: pub, wrapped_private_key: vault.wrap(priv) }
      const answer = await me.request(linePath(lineId, '/keypair'), { method: 'POST', body })
      const { key_version, rotated } = recordOf(answer.data)
      const isUnknown = answer.status === 0 || answer.status >= 500
      const version = succeeded(answer)
        ? (numberOrNull(key_version) ?? 1)
        : isUnknown && (await versionTaken(me, lineId, pub).catch(() => void keepOnceKnown(me, lineId, pub, priv)))
      if (!version) throw new Error(`line_keypair_upload_failed:${answer.status}`)

      const isNext = rotated === true || (!succeeded(answer) && version > 1)
      keepMade(lineId, { key_version: version, pub, priv }, isNext)
      return { publicKeyB64: pub, keyVersion: version, rotated: isNext }
    } finally {
      zero(priv)
    }
  }

  function keepMade(lineId: string, key: ScopeKeyEntry, isNext: boolean): void {
    const { key_version } = key
    if (cache.cacheLineKeypair(lineId, key) === 'refused')
      warn('line_key_version_conflict', { line_id: lineId, key_version })
    else noteStored(lineId, key_version)
    info(isNext ? 'line_keypair_rotated' : 'line_keypair_created', { line_id: lineId, key_version })
    backUpSoon()
  }

  /**
   * The service may have stored the key even though no response came, and would then seal texts to it. Null if it hasn't;
   * rejects while it can't tell.
   */
  async function versionTaken(me: SignedIn, lineId: string, pub: string): Promise<number | null> {
    const { copies } = await fetchLineKeys(me)
    const copy = copies.find((one) => one.line_id === lineId && sameKey(one.public_key_b64, pub))
    if (copy) return copy.key_version
    // An admin gets no copies for lines that they aren't on.
    const answer = await me.request(linePath(lineId))
    if (isInconclusive(answer)) throw new Error('LINE_KEYS_UNAVAILABLE')
    const line = recordOf(answer.data)
    return sameKey(publicKeyOf(line), pub) ? (numberOrNull(line.key_version) ?? 1) : null
  }

  /** Nobody else may have the key, so it isn't dropped during an outage. */
  async function keepOnceKnown(me: SignedIn, lineId: string, pub: string, made: Uint8Array): Promise<void> {
    const priv = copyOf(made)
    const ask = async () => {
      const version = await versionTaken(me, lineId, pub)
      if (version) keepMade(lineId, { key_version: version, pub, priv }, version > 1)
      return true
    }
    await keepTrying(ask, () => !me.ended())
    zero(priv)
  }

  async function rotateLineKeypair(lineId: string): Promise<{ keyVersion: number; devices: number }> {
    await deps.restoreKeys()
    const { keyVersion, devices = 0 } = await vault.rotate('line', lineId)
    return { keyVersion, devices }
  }

  /** The line scope's own rotation. Old versions stay, so that what was sealed to them still opens. */
  async function rotateLine(lineId: string): Promise<{ keyVersion: number; devices: number }> {
    const me = await signedIn()
    await requireCurrentVersion(me, lineId)
    const { keyVersion } = await createLineKeypair(lineId, me)
    const handOver = () => deviceLinks.distributeLineKey(lineId, { keyVersion })
    const postponed = (error: unknown) => warn('line_key_hand_over_postponed', { line_id: lineId, ...errorText(error) })
    const devices = await handOver().catch((error: unknown) => {
      // New texts are sealed to the new version already, and nobody else can read them until they have it.
      postponed(error)
      const isOwed = () => !me.ended() && cache.getKeypair(lineId)?.version === keyVersion
      void keepTrying(() => handOver().then(() => true), isOwed)
      return 0
    })
    const handToWaiting = async () => {
      await deviceLinks.applyKeyUpdates()
      await deviceLinks.distributeLineKey(lineId, { pendingOnly: true })
    }
    void deps.lookAgain(handToWaiting, () => !me.ended(), postponed)
    info('line_key_rotation_complete', { line_id: lineId, key_version: keyVersion, devices })
    return { keyVersion, devices }
  }

  /**
   * The next hand-over replaces the last one, so it must contain the version that was current until now, unless nobody
   * has it any more.
   */
  async function requireCurrentVersion(me: SignedIn, lineId: string): Promise<void> {
    await deviceLinks.applyKeyUpdates()
    const answer = await me.request(linePath(lineId))
    if (!succeeded(answer) || !answer.data) throw new Error('LINE_KEYS_UNAVAILABLE')
    const current = publicKeyOf(recordOf(answer.data))
    const isHeld = () => cache.getAllKeypairs(lineId).some(({ publicKey }) => sameKey(current, toB64(publicKey)))
    if (!current || isHeld()) return
    // Another of the person's computers may have made it, and stopped before handing it over.
    const { copies } = await fetchLineKeys(me)
    if (
      openCopies(
        me,
        copies.filter((copy) => copy.line_id === lineId),
      ) > 0
    )
      backUpSoon()
    if (!isHeld() && !(await deviceLinks.isKeyLost(lineId))) throw new Error('LINE_KEY_NOT_CURRENT')
  }

  /** For a line that the service made. A key that exists is never replaced. */
  const ensureLineKeypair = (lineId: string): Promise<'created' | 'has_key' | 'unknown'> =>
    inTurn('first keys', async () => {
      const me = await deps.whoIsSignedIn()
      if (!vault.mayMakeKeys() || !me) return 'unknown'
      const answer = await me.request(linePath(lineId))
      if (!succeeded(answer) || !answer.data) return 'unknown'
      if (publicKeyOf(recordOf(answer.data))) return 'has_key'
      await createLineKeypair(lineId, me)
      info('line_keypair_created_for_server_line', { line_id: lineId })
      return 'created'
    })

  /** Checks the person's password before an export. Wrong ones count as tries; rejects when it can't be checked. */
  async function verifyPassword(password: string): Promise<boolean> {
    const heldSalt = vault.salt()
    if (!heldSalt) throw new Error('No salt available — not initialized')
    if (password === '') return false
    const me = await signedIn()
    return deps.guarded(
      async () => {
        // The password may have been changed on another computer, and the salt with it.
        const salt = await readKeySalt(me, warn).catch(() => null)
        if (!salt) throw new Error('PASSWORD_CHECK_UNAVAILABLE')
        if (!salt.equals(heldSalt)) vault.noteOutdated(heldSalt)
        const { copies } = await fetchLineKeys(me)
        if (copies.length === 0) {
          warn('verify_password_no_keys', { msg: 'No wrapped keys available for verification' })
          throw new Error('PASSWORD_CHECK_UNAVAILABLE')
        }
        const key = await deps.derive(password, salt)
        try {
          return copies.some((copy) => {
            try {
              zero(decryptField(copy.wrapped_private_key, key))
              return true
            } catch {
              return false
            }
          })
        } finally {
          key.forget()
        }
      },
      (right) => right === false,
    )
  }

  async function wrapKeyForMember(lineId: string, memberUserId: string): Promise<void> {
    // A colleague's computer may have made a newer version.
    await deviceLinks.applyKeyUpdates()
    const devices = await deviceLinks.distributeLineKey(lineId, { onlySub: memberUserId })
    info('line_key_wrapped_for_member', { line_id: lineId, member: memberUserId, devices })
  }

  /** Rejects when the service can't say, which is not the same as none. */
  async function hasLines(): Promise<boolean> {
    const me = await deps.whoIsSignedIn()
    if (!me) return false
    const { copies, failed } = await fetchLineKeys(me)
    if (failed) throw new Error('LINE_KEYS_UNAVAILABLE')
    return copies.length > 0
  }

  /** Asks the service whether this computer needs approval; rejects when it can't say. */
  async function readStanding(): Promise<void> {
    const me = await deps.whoIsSignedIn()
    const answer = me && (await fetchLineKeys(me))
    if (!answer || answer.failed || answer.standingUnknown) throw new Error('STANDING_UNKNOWN')
  }

  function backUpSoon(): void {
    vault.changed()
    keyBackup.refreshKeyBackupSoon()
  }

  function clear(): void {
    vault.close()
    deps.resetDecryptedViews()
    info('line_keys_cleared')
  }

  async function wipe(reason: 'sign_out' | 'practice_switch' | 'session_revoked'): Promise<void> {
    forget()
    forgetStored()
    try {
      await vault.wipe(reason)
    } finally {
      deps.resetDecryptedViews()
    }
    info('line_keys_wiped', { reason })
  }

  return {
    initialize,
    initializeFromTransfer,
    fetchLineKeys,
    openLines,
    createLineKeypair: (lineId: string) => createLineKeypair(lineId),
    rotateLineKeypair,
    rotateLine,
    importLineKey,
    importFromBackup,
    ensureLineKeypair,
    makeMissingKeypairs,
    verifyPassword,
    wrapKeyForMember,
    hasLines,
    readStanding,
    clear,
    wipe,
    backupEntries: cache.entries,
    reopenAll: vault.reopen,
    isUnlocked: vault.canWrap,
    mayMakeKeys: vault.mayMakeKeys,
    waitsForKeys: vault.waitsForKeys,
    wrapSecret: vault.wrap,
    unwrapSecret: vault.unwrap,
    adoptPasswordKey: vault.adoptPasswordKey,
    currentSaltB64: () => {
      const salt = vault.salt()
      return salt && toB64(salt)
    },
  } satisfies LineKeyOperations & Record<string, unknown>
}
