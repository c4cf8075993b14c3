import type { LogEvent } from '#main/core/logEvent.ts'
import type { KeyBackupAnswer, RecoveryState } from '#shared/account/keyBackup.ts'

import type { KeyBackupService } from './keyBackupCore.ts'

export interface ResetRecoveryDeps {
  vault: {
    needsRecovery: () => boolean
    practiceIsShut: () => boolean
    recheck: () => Promise<boolean>
    keysWait: () => boolean
    beginAnew: (what: 'new lines' | 'everything') => void
  }
  backup: Pick<KeyBackupService, 'status' | 'restore'>
  /** What other devices may have sealed to this one, by kind of key, in this order. */
  handOvers: Record<string, () => Promise<unknown>>
  /** Whether this computer was ever handed keys. */
  wasHandedKeys: () => boolean
  othersHaveKeys: () => Promise<boolean>
  /** What was sealed to this computer until now never opens by itself. */
  shutHandOvers: () => Promise<void>
  readFeeds: () => void
  makeMissingLineKeys: () => Promise<void>
  warn: LogEvent
}

/** The way back after a forgotten password: the keys are there, but only the old password opens the copies. */
export function createResetRecovery({ vault, backup, handOvers, warn, ...deps }: ResetRecoveryDeps) {
  async function state(): Promise<RecoveryState> {
    if (!vault.needsRecovery()) return { needed: false, backup: 'unknown' }
    const found = await backup.status().then(
      (status) => status.state,
      () => 'unknown',
    )
    return { needed: true, backup: found === 'off' ? 'no' : found === 'unknown' ? 'unknown' : 'yes' }
  }

  /**
   * Where nothing can bring the keys back, as in a new practice, its first line gets a key all the same. False while
   * nobody knows.
   */
  async function replaceLost(): Promise<boolean> {
    if (!vault.needsRecovery()) return true
    const { state: found } = await backup.status()
    if (found === 'off' && !deps.wasHandedKeys() && !(await deps.othersHaveKeys())) {
      vault.beginAnew('new lines')
      await deps.makeMissingLineKeys()
    }
    return found !== 'unknown'
  }

  /**
   * Gives the practice and its lines new keys, so that what comes from now on can be read. What is older stays shut, since
   * whoever asks for this may have stolen the computer and reset the password.
   */
  async function beginAnew(): Promise<KeyBackupAnswer> {
    // With its keys, this computer also keeps what they have opened.
    if (vault.keysWait()) return { ok: false, reason: 'keys_here' }
    if (await deps.othersHaveKeys()) return { ok: false, reason: 'others_have_keys' }
    await deps.shutHandOvers()
    vault.beginAnew('everything')
    await deps.makeMissingLineKeys()
    const { needed } = await recheck()
    deps.readFeeds()
    return needed ? { ok: false, reason: 'failed' } : { ok: true, versions: 0 }
  }

  async function restore(code: string): Promise<KeyBackupAnswer> {
    const result = await backup.restore(code)
    if (!result.ok) return result
    // The backup may hold the keys of other practices only.
    return vault.practiceIsShut() ? { ok: false, reason: 'no_backup' } : result
  }

  /** Another computer may have handed the keys over meanwhile. */
  async function recheck(): Promise<{ needed: boolean }> {
    if (!vault.needsRecovery()) return { needed: false }
    for (const [scope_type, collect] of Object.entries(handOvers)) {
      try {
        await collect()
      } catch (error) {
        warn('key_recovery_handover_failed', { scope_type, error: String(error) })
      }
    }
    return { needed: await vault.recheck() }
  }

  return { state, restore, recheck, replaceLost, beginAnew }
}
