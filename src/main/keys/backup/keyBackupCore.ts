import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { succeeded } from '#main/core/api/succeeded.ts'
import type { StretchLimits } from '#main/core/crypto/backupKeypair.ts'
import { sameKey } from '#main/core/crypto/base64.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { isInconclusive } from '#main/keys/keyRequest.ts'
import { zeroKeys, type HeldScopeKeys } from '#main/keys/keyScope.ts'
import type { SignedIn, WhoIsSignedIn } from '#main/keys/signedIn.ts'
import type { KeyBackupKdf, KeyBackupPart, ServedKeyBackup } from '#shared/account/keyApi.ts'
import type { KeyBackupAnswer, KeyBackupStatus } from '#shared/account/keyBackup.ts'
import { errorCodeIn, listOf, numberOrNull, recordOf, textOrNull } from '#shared/values/read.ts'

import type { RestoredScopes } from './backedUpScopes.ts'
import {
  codeOpensBackup,
  createKeyBackup,
  openKeyBackup,
  pinDecision,
  resealKeyBackup,
  scopesToRefresh,
} from './keyBackupFormat.ts'
import type { KeyBackupLocal } from './keyBackupLocal.ts'
import { makeRecoveryCode, normalizeRecoveryCode, recoveryCodeHash } from './recoveryCode.ts'

const BACKUP_PATH = '/me/key-backup'
const CODE_PATH = '/me/recovery-code'
/** How long the service refuses codes after too many wrong ones. */
const CODE_TRY_WINDOW_MS = 15 * 60 * 1000
const PLACE_AFTER_MS = [0, 1000, 5000, 15_000]
/** Pinned in place of a backup's key, so that no backup matches before the person has typed its code. */
const NO_KEY = 'none'

export interface KeyBackupDeps {
  whoIsSignedIn: WhoIsSignedIn
  /** The password key is there, so that keys can be stored again under it. */
  isUnlocked: () => boolean
  /** Not while keys wait for their old password: whoever has only reset it could give the account a backup of their own. */
  maySend: () => boolean
  /** Copies of every key that is backed up, which the caller zeroes. */
  held: () => HeldScopeKeys[]
  /** Stores keys from the backup again. */
  restoreScopes: (scopes: HeldScopeKeys[]) => Promise<RestoredScopes>
  /** Opens the keys that wait for their old password, if the restored ones prove the new one. */
  reopen: () => Promise<unknown>
  /** A person's backup holds the keys of all their practices. */
  isOfThisPractice: (scope: { scope_type: string; scope_id: string }) => boolean
  pins: Pick<KeyBackupLocal, 'pin' | 'setPin' | 'updatePrompt'>
  randomBytes: (count: number) => Uint8Array
  /** What deriving the key of a new backup costs. Only tests pay less than usual. */
  cost?: StretchLimits
  now: () => number
  wait: (ms: number) => Promise<unknown>
  info: LogEvent
}

export type NewCode = { ok: true; code: string; backed_up: boolean } | { ok: false; reason: string }

/** The backup's status on the service. */
interface Listed {
  publicKeyB64: string
  updatedAt: string | null
  parts: Omit<KeyBackupPart, 'sealed_b64'>[]
  kdf: KeyBackupKdf | null
}

type Person = SignedIn & { sub: string }

const refused = (reason: string): KeyBackupAnswer & { ok: false } => ({ ok: false, reason })
const versionsIn = (scopes: readonly HeldScopeKeys[]) => scopes.reduce((count, { keys }) => count + keys.length, 0)
const isUndecided = ({ status }: ApiResponse) => status === 0 || status >= 500

function failureOf(answer: ApiResponse): string {
  const reasons: Record<string, string> = {
    INVALID_RECOVERY_CODE: 'wrong_code',
    CODE_USED: 'used',
    CODE_NOT_ELIGIBLE: 'not_eligible',
    BACKUP_CHANGED: 'changed',
    NO_BACKUP: 'no_backup',
  }
  if (answer.status === 429) return 'too_many'
  return reasons[errorCodeIn(answer.data) ?? ''] ?? (answer.status === 404 ? 'no_backup' : 'failed')
}

function listedFromApi(data: unknown): Listed | null {
  const { exists, current, backup_public_key_b64, updated_at, parts, kdf } = recordOf(data)
  const publicKeyB64 = textOrNull(backup_public_key_b64)
  if (!exists || !current || !publicKeyB64) return null
  return {
    publicKeyB64,
    updatedAt: textOrNull(updated_at),
    kdf: kdfFromApi(kdf),
    parts: listOf(parts)
      .map(recordOf)
      .map((part) => ({
        scope_type: String(part.scope_type),
        scope_id: String(part.scope_id),
        key_versions: listOf(part.key_versions).flatMap((version) => numberOrNull(version) ?? []),
      })),
  }
}

function kdfFromApi(value: unknown): KeyBackupKdf | null {
  const { alg, opslimit, memlimit, salt_b64 } = recordOf(value)
  if (typeof alg !== 'string' || typeof salt_b64 !== 'string') return null
  return { alg, opslimit: Number(opslimit), memlimit: Number(memlimit), salt_b64 }
}

function servedFromApi(data: unknown): ServedKeyBackup | null {
  const { kdf, backup_public_key_b64, parts } = recordOf(data)
  const stretching = kdfFromApi(kdf)
  if (!stretching || typeof backup_public_key_b64 !== 'string') return null
  return {
    kdf: stretching,
    backup_public_key_b64,
    parts: listOf(parts)
      .map(recordOf)
      .map(({ scope_type, scope_id, key_versions, sealed_b64 }) => ({
        scope_type: String(scope_type),
        scope_id: String(scope_id),
        key_versions: listOf(key_versions).flatMap((version) => numberOrNull(version) ?? []),
        sealed_b64: String(sealed_b64),
      })),
  }
}

/** Keeps the person's keys on the service under their recovery code, and brings them back after a forgotten password. */
export function createKeyBackupService(deps: KeyBackupDeps) {
  const { isUnlocked, maySend, pins, info } = deps

  async function person(): Promise<Person | null> {
    const me = await deps.whoIsSignedIn()
    return me?.sub ? (me as Person) : null
  }

  /** Runs work with copies of the held keys, and zeroes them afterwards. */
  async function withHeld<T>(work: (held: HeldScopeKeys[]) => T | Promise<T>): Promise<T> {
    const held = deps.held()
    try {
      return await work(held)
    } finally {
      zeroKeys(held)
    }
  }

  /** "unknown" without an answer, null without a backup that the present recovery code opens. */
  async function readBackup({ request }: SignedIn): Promise<Listed | null | 'unknown'> {
    const answer = await request(BACKUP_PATH)
    return succeeded(answer) && answer.data ? listedFromApi(answer.data) : 'unknown'
  }

  async function currentBackup(me: SignedIn): Promise<Listed | null> {
    const backup = await readBackup(me)
    return backup === 'unknown' ? null : backup
  }

  /** Parts of the backup with versions that this computer lacks: whoever replaces the backup loses them. */
  const onlyIn = ({ parts }: Listed, held: readonly HeldScopeKeys[]) =>
    parts
      .filter(({ scope_type, scope_id, key_versions }) => {
        const here = held.find((scope) => scope.scope_type === scope_type && scope.scope_id === scope_id)
        return !key_versions.every((version) => here?.keys.some((key) => key.key_version === version))
      })
      .map(({ scope_type, scope_id }) => ({ scope_type, scope_id }))

  /**
   * While keys wait for their old password, whoever has only reset it can give the account its first backup. A computer
   * that knew of none by then must not take that one for the person's, not even once the keys are open again.
   */
  async function distrustNewBackups({ sub }: Person): Promise<void> {
    if (isUnlocked() && !maySend() && !(await pins.pin(sub))) await pins.setPin(sub, NO_KEY)
  }

  /** Whether the service's backup key matches the pinned one. The first key seen is pinned. */
  async function isPinned(me: Person, publicKeyB64: string): Promise<boolean> {
    await distrustNewBackups(me)
    const { sub } = me
    const decision = pinDecision(await pins.pin(sub), publicKeyB64)
    if (decision === 'first') {
      await pins.setPin(sub, publicKeyB64)
      info('key_backup_pinned')
    }
    return decision !== 'changed'
  }

  async function status(): Promise<KeyBackupStatus> {
    const me = await deps.whoIsSignedIn()
    const unknown: KeyBackupStatus = { state: 'unknown', updatedAt: null, codeOrigin: null, onlyInBackup: [] }
    if (!me) return unknown
    const [backup, code] = await Promise.all([readBackup(me), me.request(CODE_PATH)])
    const { exists, origin } = recordOf(succeeded(code) ? code.data : null)
    const codeOrigin = exists ? (origin === 'device' ? 'device' : 'server') : null
    if (backup === 'unknown') return { ...unknown, codeOrigin }
    // Whoever couldn't be asked about their code isn't told that they have none.
    if (!backup) return succeeded(code) ? { ...unknown, state: 'off', codeOrigin } : unknown

    return withHeld(async (held) => {
      const changed = me.sub !== null && !(await isPinned(me as Person, backup.publicKeyB64))
      const behind = isUnlocked() && scopesToRefresh(backup.parts, held).length > 0
      const state = changed ? 'changed' : behind ? 'behind' : 'on'
      return {
        state,
        updatedAt: backup.updatedAt,
        codeOrigin,
        onlyInBackup: onlyIn(backup, held).map((scope) => ({ ...scope, elsewhere: !deps.isOfThisPractice(scope) })),
      }
    })
  }

  async function enable(typedCode: string): Promise<KeyBackupAnswer> {
    if (!normalizeRecoveryCode(typedCode)) return refused('format')
    const me = await person()
    if (!me || !maySend()) return refused('locked')
    const present = await replaceable(me)
    if (!present.ok) return present
    const { backup } = present
    // If the backup has keys that this computer lacks, add to it: replacing it would lose their last copy.
    if (backup?.kdf && (await withHeld((held) => onlyIn(backup, held).length > 0)))
      return confirmBackup(me, typedCode, backup)
    return replaceBackup(me, typedCode)
  }

  /** The backup that a new one would replace. If it can't be read, it may hold the last copy of some keys. */
  async function replaceable({
    request,
  }: Person): Promise<{ ok: true; backup: Listed | null } | { ok: false; reason: string }> {
    const answer = await request(BACKUP_PATH)
    if (isInconclusive(answer)) return refused(failureOf(answer))
    return { ok: true, backup: succeeded(answer) ? listedFromApi(answer.data) : null }
  }

  function replaceBackup(me: Person, typedCode: string): Promise<KeyBackupAnswer> {
    return withHeld(async (held) => {
      if (held.length === 0) return refused('locked')
      const record = await createKeyBackup(typedCode, me.sub, held, deps.cost)
      const answer = await me.request(BACKUP_PATH, { method: 'PUT', body: record })
      if (!succeeded(answer)) {
        info('key_backup_enable_failed', { status: answer.status, code: errorCodeIn(answer.data) })
        // The service may have stored it even though no response came.
        const taken = isUndecided(answer) ? await currentBackup(me) : null
        if (!sameKey(taken?.publicKeyB64, record.backup_public_key_b64)) return refused(failureOf(answer))
      }
      await pins.setPin(me.sub, record.backup_public_key_b64)
      info('key_backup_enabled', { scopes: record.parts.length })
      return { ok: true, versions: versionsIn(held) }
    })
  }

  async function refresh(): Promise<KeyBackupAnswer> {
    const me = await person()
    // It runs after each unlock, also where the account has no backup yet.
    if (me) await distrustNewBackups(me)
    if (!me || !maySend()) return refused('locked')
    const backup = await readBackup(me)
    if (backup === 'unknown') return refused('failed')
    if (!backup) return refused('no_backup')
    if (!(await isPinned(me, backup.publicKeyB64))) {
      info('key_backup_pin_mismatch')
      return refused('changed')
    }
    return withHeld(async (held) => {
      const scopes = scopesToRefresh(backup.parts, held)
      if (scopes.length === 0) return { ok: true, versions: 0 }
      const body = resealKeyBackup(backup.publicKeyB64, me.sub, scopes)
      const answer = await me.request(BACKUP_PATH, { method: 'PUT', body })
      if (!succeeded(answer)) {
        info('key_backup_refresh_failed', { status: answer.status, code: errorCodeIn(answer.data) })
        return refused(failureOf(answer))
      }
      info('key_backup_refreshed', { scopes: scopes.length })
      return { ok: true, versions: versionsIn(scopes) }
    })
  }

  /** The backup was renewed on another computer: the code proves that the person did it. */
  async function confirm(typedCode: string): Promise<KeyBackupAnswer> {
    if (!normalizeRecoveryCode(typedCode)) return refused('format')
    const me = await person()
    if (!me) return refused('locked')
    const backup = await currentBackup(me)
    return backup?.kdf ? confirmBackup(me, typedCode, backup) : refused('no_backup')
  }

  async function confirmBackup({ sub }: Person, code: string, { kdf, publicKeyB64 }: Listed): Promise<KeyBackupAnswer> {
    if (!kdf || !(await codeOpensBackup(code, { kdf, backup_public_key_b64: publicKeyB64 })))
      return refused('wrong_code')
    await pins.setPin(sub, publicKeyB64)
    info('key_backup_pin_confirmed')
    const refreshed = maySend() ? await refresh() : null
    return refreshed?.ok ? refreshed : { ok: true, versions: 0 }
  }

  async function restore(typedCode: string): Promise<KeyBackupAnswer> {
    const code = normalizeRecoveryCode(typedCode)
    if (!code) return refused('format')
    const me = await person()
    // Some codes open the backup only once, so it must be possible to store the restored keys.
    if (!me || !isUnlocked()) return refused('locked')
    const body = { code_hash: recoveryCodeHash(code) }
    const answer = await me.request(`${BACKUP_PATH}/open`, { method: 'POST', body })
    if (!succeeded(answer) || !answer.data) {
      info('key_backup_open_failed', { status: answer.status, code: errorCodeIn(answer.data) })
      const reason = failureOf(answer)
      return reason === 'too_many' ? { ok: false, reason, retryAt: deps.now() + CODE_TRY_WINDOW_MS } : refused(reason)
    }
    const served = servedFromApi(answer.data)
    if (!served) return refused('failed')
    let opened: Awaited<ReturnType<typeof openKeyBackup>>
    try {
      opened = await openKeyBackup(code, served, me.sub)
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error)
      info('key_backup_open_rejected', { reason })
      return refused(reason === 'recovery_code_wrong' ? 'wrong_code' : 'failed')
    }
    try {
      if (opened.skipped > 0) info('key_backup_parts_skipped', { skipped: opened.skipped })
      if (me.ended()) return refused('locked')
      const versions = await place(me, opened.scopes)
      if (versions > 0) await deps.reopen()
      // Whoever reset the password may have made this backup, and type its code here. Only the person's own opens the keys.
      if (maySend()) await pins.setPin(me.sub, served.backup_public_key_b64)
      return versions > 0 ? { ok: true, versions } : refused('failed')
    } catch (error) {
      info('key_backup_import_failed', { error: String(error) })
      return refused(String(error).includes('locked') ? 'locked' : 'failed')
    } finally {
      zeroKeys(opened.scopes)
    }
  }

  /** Some codes open the backup only once, so its keys are kept until they are stored, even if the connection drops. */
  async function place(me: Person, scopes: HeldScopeKeys[]): Promise<number> {
    let [restored, left] = [0, scopes]
    for (const ms of PLACE_AFTER_MS) {
      if (left.length === 0) break
      await deps.wait(ms)
      if (me.ended()) break
      const done = await deps.restoreScopes(left)
      restored += done.restored
      left = done.failed
    }
    return restored
  }

  /**
   * A new recovery code, with which the old one and its backup end. While that backup holds keys which this computer
   * lacks, of any practice, the person must have agreed to lose them.
   */
  async function newCode({ loseKeys = false } = {}): Promise<NewCode> {
    const me = await person()
    if (!me) return refused('locked')
    if (!loseKeys) {
      const present = await replaceable(me)
      if (!present.ok) return present
      const { backup } = present
      if (backup && (await withHeld((held) => onlyIn(backup, held).length > 0))) return refused('keys_only_in_backup')
    }
    const code = makeRecoveryCode(deps.randomBytes)
    // Before it counts: if Kivo ends before the person has noted it, the next start asks.
    const noteUnnoted = (isUnnoted: boolean) => pins.updatePrompt(me.sub, () => ({ isUnnoted }))
    await noteUnnoted(true)
    const store = () => me.request(CODE_PATH, { method: 'PUT', body: { verifier: recoveryCodeHash(code) } })
    let answer = await store()
    // The service may have stored a code that nobody has seen yet, so the retry sends the same one.
    if (isUndecided(answer)) answer = await store()
    if (!succeeded(answer)) {
      info('recovery_code_store_failed', { status: answer.status, code: errorCodeIn(answer.data) })
      if (!isUndecided(answer)) await noteUnnoted(false)
      return refused(failureOf(answer))
    }
    info('recovery_code_made')
    const backed_up = maySend() && (await replaceBackup(me, code).catch(logAfterNewCode)).ok
    return { ok: true, code, backed_up }
  }

  function logAfterNewCode(error: unknown) {
    info('key_backup_after_new_code_failed', { error: String(error) })
    return refused('failed')
  }

  return { status, enable, refresh, confirm, restore, newCode }
}

export type KeyBackupService = ReturnType<typeof createKeyBackupService>
