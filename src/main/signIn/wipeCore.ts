import { setTimeout as wait } from 'node:timers/promises'

import type { ApiClient } from '#main/core/api/makeClient.ts'
import { quietly } from '#main/core/async/quietly.ts'
import { within } from '#main/core/async/within.ts'
import type { RevokeReason, RevokeScope } from '#main/core/lateBound.ts'
import { shortError, warnOf, type LogEvent } from '#main/core/logEvent.ts'
import { errorIn, textOf } from '#shared/values/read.ts'

const REVOKE_CHECK_MS = 2500
/** A keychain can refuse for a moment. */
const AGAIN_MS = 1000
const REVOKE_CODES = ['SESSION_REVOKED', 'DEVICE_REVOKED']

/** Written before anything is destroyed, so that a wipe cut short is finished by the next start. */
export interface RevokePending<DeviceRows = unknown> {
  practice_id: string | null
  at: number
  reason: RevokeReason
  sub: string | null
  /** The service named the practice: the keys of others stay. */
  only_practice?: true
  device_rows?: DeviceRows
}

export interface WipeDeps<DeviceRows> {
  pending: {
    read: () => RevokePending<DeviceRows> | null
    write: (record: RevokePending<DeviceRows>) => Promise<void>
    clear: () => Promise<void>
  }
  session: {
    isStored: () => boolean
    isSignedOut: () => boolean
    newestSignInAt: () => number | null
    practiceId: () => string | null
    newestToken: () => Promise<string | null>
    owner: () => string | null
    markSignedOut: () => void
    markErased: (reason: RevokeReason) => void
    rememberIdentity: () => Promise<void>
    lastEndReason: () => string | null
    isSwept: () => boolean
    markSwept: () => void
  }
  /** What the lock screen says about why the session ended. */
  sayErased: (reason: string) => void
  endsSessionOnly: (code: string, details: unknown) => boolean
  dropPendingSwitch: () => Promise<void>
  raiseEpoch: () => void
  closePracticeWrites: () => void
  stopSignal: () => void
  forgetSession: () => Promise<void>
  purgePractice: () => void
  dropProofKey: () => void
  forgetIdentity: (practiceId: string | null, sub: string) => Promise<unknown>
  snapshotDeviceRows: () => DeviceRows
  practicesWithKeys: () => Promise<string[]>
  cryptoErase: (practiceIds: string[], mode: 'signout' | 'revoke', keep?: DeviceRows) => Promise<{ ok: boolean }>
  clearScreenStorage: () => Promise<void>
  wipeKeyScopes: (reason: 'session_revoked') => Promise<void>
  deleteFiles: (mode: 'signout' | 'switch' | 'revoke' | 'erase_all') => Promise<void>
  api: ApiClient
  now: () => number
  info: LogEvent
  warn: LogEvent
}

/** Removes a practice from this computer when the service says that the computer or the person no longer belongs to it. */
export function createWipe<DeviceRows>(deps: WipeDeps<DeviceRows>) {
  const { pending, session, info, warn } = deps
  let running: Promise<void> | null = null

  function revoke(why: RevokeReason, scope?: Partial<RevokeScope>): Promise<void> {
    running ??= run(why, scope).finally(() => {
      running = null
    })
    return running
  }

  async function run(why: RevokeReason, { practiceId, sub }: Partial<RevokeScope> = {}): Promise<void> {
    const stored = pending.read()
    if (!stored && !session.isStored()) {
      quietly(deps.closePracticeWrites)
      return
    }
    const record = stored ?? {
      practice_id: practiceId ?? session.practiceId(),
      at: deps.now(),
      reason: why,
      sub: sub ?? quietly(session.owner),
      ...(practiceId ? { only_practice: true as const } : {}),
    }
    // A full disk may refuse it. The purge makes room, and the record is written again before the database goes.
    if (!stored) await pending.write(record).catch(warnOf(warn, 'revoke_record_write_failed'))
    const isComplete = (await wipe(record)) || (await wait(AGAIN_MS).then(() => wipe(record)))
    if (!isComplete) return
    quietly(() => session.markErased(record.reason))
    await pending.clear()
    deps.sayErased(record.reason)
    info('revoke_wipe_done', { practice_id: record.practice_id })
  }

  /** Every step is idempotent. Returns whether all of them succeeded. */
  async function wipe(record: RevokePending<DeviceRows>): Promise<boolean> {
    const practiceId = record.practice_id
    let complete = true
    const step = async (name: string, work: () => unknown) => {
      try {
        await work()
      } catch (error) {
        complete = false
        warn('revoke_wipe_step_failed', { practice_id: practiceId, step: name, error: shortError(error) })
      }
    }
    const dropProofKey = () => {
      try {
        deps.dropProofKey()
      } catch (error) {
        warn('revoke_drop_proof_key_failed', { practice_id: practiceId, error: shortError(error) })
      }
    }

    await deps.dropPendingSwitch().catch(() => {})
    deps.raiseEpoch()
    await step('close_writes', deps.closePracticeWrites)
    quietly(deps.stopSignal)
    await deps.forgetSession()
    await step('purge_tables', deps.purgePractice)
    dropProofKey()
    const { sub } = record
    if (sub && !record.device_rows && (practiceId || record.reason === 'account_deleted'))
      await step('forget_identity', () =>
        deps.forgetIdentity(record.reason === 'account_deleted' ? null : practiceId, sub),
      )
    await step('save_device_rows', async () => {
      if (record.device_rows) return
      const rows = deps.snapshotDeviceRows()
      await pending.write({ ...record, device_rows: rows })
      record.device_rows = rows
    })
    await step('crypto_erase', async () => {
      if (!record.device_rows) throw new Error('NO_DEVICE_ROWS')
      const isOnlyOne = record.only_practice === true && practiceId !== null
      if (!(await eraseKeys('revoke', { practiceId, isOnlyOne, keep: record.device_rows })))
        throw new Error('KEYS_LEFT')
    })
    dropProofKey()
    await step('clear_storage', deps.clearScreenStorage)
    await step('key_vault_wipe', () => deps.wipeKeyScopes('session_revoked'))
    await step('delete_files', () => deps.deleteFiles('revoke'))
    quietly(session.markSignedOut)
    return complete
  }

  /** Returns whether none are left. That is unknown when the keychain can't be listed. */
  async function eraseKeys(
    mode: 'signout' | 'revoke',
    { practiceId, isOnlyOne = false, keep }: { practiceId: string | null; isOnlyOne?: boolean; keep?: DeviceRows },
  ): Promise<boolean> {
    const others = isOnlyOne ? [] : await deps.practicesWithKeys().catch(() => null)
    const practices = new Set([...(practiceId ? [practiceId] : []), ...(others ?? [])])
    const { ok } = await deps.cryptoErase([...practices], mode, keep)
    return ok && others !== null
  }

  /** Runs after the rows are purged. Returns whether all keys are gone and the database is compacted. */
  async function eraseKeysAndFiles(mode: 'signout' | 'switch', practiceId: string | null = null): Promise<boolean> {
    const isErased = await eraseKeys('signout', { practiceId })
    await deps.deleteFiles(mode)
    return isErased
  }

  /** A sign-out that was cut short, or couldn't purge, has left its rows or their traces. */
  const signOutIsUnfinished = () => session.isSignedOut() && !session.isSwept()

  async function finishSignOut(): Promise<void> {
    await session.rememberIdentity().catch(() => {})
    deps.purgePractice()
    if (!(await eraseKeysAndFiles('signout'))) return
    session.markSwept()
    info('signed_out_sweep_done')
  }

  async function checkRevoked(): Promise<void> {
    if (!session.isStored() || session.isSignedOut()) return
    const token = await session.newestToken().catch(() => null)
    if (!token) return
    const answer = await within(
      REVOKE_CHECK_MS,
      deps.api('/me', { token }).catch(() => null),
    )
    const { code, details } = errorIn(answer?.data)
    const word = textOf(code)
    if (answer?.status !== 401 || !REVOKE_CODES.includes(word) || deps.endsSessionOnly(word, details)) return
    await revoke(word === 'DEVICE_REVOKED' ? 'device_revoked' : 'session_revoked')
  }

  /** Also by a session that has lapsed since. */
  const isSuperseded = (record: RevokePending<DeviceRows>) => (session.newestSignInAt() ?? 0) > record.at

  async function finishPending(record: RevokePending<DeviceRows>): Promise<void> {
    // Whoever signed in after the removal began keeps what is theirs; only its leftovers go.
    if (isSuperseded(record)) {
      warn('revoke_wipe_superseded', { practice_id: record.practice_id })
      const others = (await deps.practicesWithKeys().catch(() => [])).filter((id) => id !== session.practiceId())
      if (others.length > 0) await deps.cryptoErase(others, 'signout')
      return pending.clear()
    }
    warn('revoke_wipe_resumed', { practice_id: record.practice_id })
    await revoke(record.reason)
  }

  async function startUp(): Promise<void> {
    const record = pending.read()
    if (record) return finishPending(record)
    const reason = session.lastEndReason()
    if (reason) deps.sayErased(reason)
    if (signOutIsUnfinished()) await finishSignOut()
  }

  return {
    revoke,
    /** For a sign-in: removals and sign-outs that were cut short end first, or their rows would mix with the new ones. */
    settle: async (): Promise<void> => {
      await running
      const record = pending.read()
      if (record) await finishPending(record)
      if (signOutIsUnfinished()) await finishSignOut()
    },
    isPending: () => pending.read() !== null,
    atStartup: () => startUp().catch(warnOf(warn, 'wipe_startup_failed')),
    /** Asks whether this computer was removed while Kivo wasn't running, and ends with the wipe if it was. */
    checkRevoked,
    afterSignOut: async (practiceId: string | null, mode: 'signout' | 'switch'): Promise<void> => {
      if (!(await eraseKeysAndFiles(mode, practiceId))) throw new Error('KEYS_LEFT')
    },
    eraseAll: () => deps.deleteFiles('erase_all'),
  }
}
