import type { UnlockAttempts } from '#shared/ipcChannels/signIn.ts'
import { DAY_MS } from '#shared/time/day.ts'

const MAX_TRIES = 5
const FIRST_LOCKOUT_MS = 60_000
const MAX_LOCKOUT_MS = DAY_MS

export type AttemptState = Omit<UnlockAttempts, 'triesLeft'>

export interface AttemptStore {
  load: () => AttemptState
  save: (state: AttemptState) => void
}

class UnlockLockedOutError extends Error {
  override name = 'UnlockLockedOutError'
  readonly lockedUntil: number

  constructor(lockedUntil: number) {
    super('UNLOCK_LOCKED_OUT')
    this.lockedUntil = lockedUntil
  }
}

export function lockoutMsFor(failures: number): number {
  return failures < MAX_TRIES ? 0 : Math.min(MAX_LOCKOUT_MS, FIRST_LOCKOUT_MS * 2 ** (failures - MAX_TRIES))
}

/** One count of wrong tries for every way of opening the lock: password, PIN and renewal. */
export function createUnlockAttempts(store: AttemptStore, now: () => number) {
  /** After the clock was set back, a lock-out still lasts no longer than its own length. */
  function load(): AttemptState {
    const stored = store.load()
    const latest = now() + lockoutMsFor(stored.failures)
    if (stored.lockedUntil === null || stored.lockedUntil <= latest) return stored
    const capped = { ...stored, lockedUntil: latest }
    store.save(capped)
    return capped
  }

  function status(): UnlockAttempts {
    const { failures, lockedUntil } = load()
    const locked = lockedUntil !== null && lockedUntil > now()
    return {
      failures,
      lockedUntil: locked ? lockedUntil : null,
      triesLeft: locked ? 0 : Math.max(1, MAX_TRIES - failures),
    }
  }

  function recordFailure(): UnlockAttempts {
    const failures = store.load().failures + 1
    const lockout = lockoutMsFor(failures)
    store.save({ failures, lockedUntil: lockout ? now() + lockout : null })
    return status()
  }

  const reset = () => store.save({ failures: 0, lockedUntil: null })

  function refuseWhileLockedOut(): void {
    const { lockedUntil } = status()
    if (lockedUntil !== null) throw new UnlockLockedOutError(lockedUntil)
  }

  /** Runs one attempt. What is neither right nor wrong, such as a lost connection, leaves the count alone. */
  async function guarded<T>(attempt: () => Promise<T> | T, isWrong: (result: T | null, error: unknown) => boolean) {
    refuseWhileLockedOut()
    let result: T
    try {
      result = await attempt()
    } catch (error) {
      if (isWrong(null, error)) recordFailure()
      throw error
    }
    if (isWrong(result, null)) recordFailure()
    else reset()
    return result
  }

  return { status, recordFailure, reset, refuseWhileLockedOut, guarded }
}

/** Matches an attempt that threw this message. */
export const failsWith =
  (message: string) =>
  (_result: unknown, error: unknown): boolean =>
    error instanceof Error && error.message === message
