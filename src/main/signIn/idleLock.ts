import { quietly } from '#main/core/async/quietly.ts'
import type { MetaStore } from '#main/core/database/metaStore.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import { MAX_LOCK_MINUTES } from '#shared/account/computerPrefs.ts'
import type { LockReason } from '#shared/account/session.ts'

const CHECK_MS = 60_000
const GRACE_MS = 120_000
const LOCKED_KEY = 'kivo_session_locked'
const ACTIVITY_KEY = 'kivo_last_activity'

export interface IdleLockDeps {
  now: () => number
  /** Rows that outlive the process; a failing one neither locks nor unlocks. */
  meta: MetaStore
  idleSeconds: () => Promise<number>
  onPower: (event: 'suspend' | 'lock-screen', listener: () => void) => () => void
  isOnCall: () => boolean
  /** Whether the screens may show clients once the lock is off. */
  keysAreProven: () => boolean
  locked: (reason: LockReason) => void
  /** `keysShut`: they were open before the lock. */
  unlocked: (keysShut: boolean) => void
  info: LogEvent
}

/** Decides when the screens go behind the lock. The lock hides; keys stay open and calls ring on. */
export function createIdleLock({ now, idleSeconds, onPower, isOnCall, keysAreProven, info, ...deps }: IdleLockDeps) {
  let timeoutSeconds = 1800
  let reason: LockReason | null = null
  let hadKeys = false
  let graceUntil = 0
  let wasOnCall = false
  let stopWatching: (() => void) | null = null

  const meta = {
    get: (key: string) => quietly(() => deps.meta.get(key)),
    set: (key: string, value: string) => quietly(() => deps.meta.set(key, value)),
    delete: (key: string) => quietly(() => deps.meta.delete(key)),
  }
  const isLocked = () => reason !== null
  const stampActivity = () => meta.set(ACTIVITY_KEY, String(now()))
  const startGrace = () => {
    graceUntil = now() + GRACE_MS
  }

  // A clock that was set back must neither stretch the grace period nor hide an absence.
  const inGrace = () => now() < graceUntil && graceUntil - now() <= GRACE_MS
  const secondsAway = () => Math.abs(now() - Number.parseFloat(meta.get(ACTIVITY_KEY) ?? '')) / 1000

  /** The lock that is due at start, from what happened before it. */
  function coldStartReason(): LockReason | null {
    if (meta.get(LOCKED_KEY) === '1') return 'locked_at_quit'
    return secondsAway() >= timeoutSeconds ? 'idle_at_quit' : null
  }

  function lock(why: LockReason): void {
    if (reason) return
    reason = why
    hadKeys = keysAreProven()
    meta.set(LOCKED_KEY, '1')
    deps.locked(why)
    info('session_locked', { reason: why, timeout_seconds: timeoutSeconds })
  }

  /** Returns whether the keys were shut behind the lock, as by a password that was merely reset. */
  function unlock(via = 'lock_screen'): boolean {
    if (!reason) return false
    const was = reason
    const keysShut = hadKeys && !keysAreProven()
    reason = null
    startGrace()
    meta.delete(LOCKED_KEY)
    stampActivity()
    deps.unlocked(keysShut)
    info('session_unlocked', { via, reason: was, keys_shut: keysShut })
    return keysShut
  }

  async function checkIdle(): Promise<void> {
    if (quietly(isOnCall)) {
      wasOnCall = true
      return
    }
    if (wasOnCall) {
      wasOnCall = false
      startGrace()
      stampActivity()
      return
    }
    if (inGrace()) return
    const idle = await idleSeconds()
    // While the system answered, a call may have begun or the lock may have opened.
    if (quietly(isOnCall) || inGrace() || !stopWatching) return
    if (idle >= timeoutSeconds) lock('idle_timeout')
  }

  function start(): void {
    if (stopWatching) return
    const cold = coldStartReason()
    const timers = [
      setInterval(() => void checkIdle().catch(warnOf(info, 'idle_check_failed')), CHECK_MS),
      setInterval(() => !isLocked() && stampActivity(), CHECK_MS),
    ]
    const listeners = [
      onPower('suspend', () => lock('system_suspend')),
      onPower('lock-screen', () => lock('os_lock_screen')),
    ]
    stopWatching = () => {
      for (const timer of timers) clearInterval(timer)
      for (const off of listeners) off()
      stopWatching = null
    }
    if (cold) {
      const away = { elapsed_seconds: Math.round(secondsAway()), timeout_seconds: timeoutSeconds }
      info('cold_start_lock', { reason: cold, ...(cold === 'idle_at_quit' ? away : {}) })
      lock(cold)
    }
    if (!isLocked()) stampActivity()
  }

  function stop(): void {
    stopWatching?.()
    reason = null
    meta.delete(LOCKED_KEY)
    meta.delete(ACTIVITY_KEY)
  }

  /** The key vault has verified the password, which also lifts a lock from before this start. */
  function passwordProven(): void {
    const satisfied = (what: LockReason) => info('session_lock_satisfied', { reason: what, by: 'key_vault_password' })
    if (reason) {
      if (reason !== 'locked_at_quit' && reason !== 'idle_at_quit') return
      satisfied(reason)
      unlock('key_vault_password')
    } else if (stopWatching) {
      stampActivity()
    } else {
      const cold = coldStartReason()
      if (cold) satisfied(cold)
      meta.delete(LOCKED_KEY)
      stampActivity()
    }
  }

  /** A full sign-in outranks any lock. */
  function signedIn(via = 'sign_in'): void {
    if (reason) {
      info('session_lock_satisfied', { reason, by: via })
      unlock(via)
      return
    }
    meta.delete(LOCKED_KEY)
    startGrace()
    stampActivity()
  }

  return {
    lockNow: () => lock('session_ended'),
    start,
    stop,
    passwordProven,
    signedIn,
    unlock,
    isLocked,
    lockReason: () => reason,
    lockPending: () => isLocked() || meta.get(LOCKED_KEY) === '1',
    resetGrace: () => {
      startGrace()
      if (!isLocked()) stampActivity()
    },
    setTimeoutMinutes: (minutes: number) => {
      const clamped = Math.min(MAX_LOCK_MINUTES, Math.max(1, minutes))
      timeoutSeconds = clamped * 60
      info('idle_timeout_updated', { minutes: clamped })
    },
  }
}
