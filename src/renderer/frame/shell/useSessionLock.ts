import { useEffect, useEffectEvent, useRef, useState } from 'react'

import { resetPage } from '#renderer/data/kept/resets.ts'
import { forgetQueries, retryFailedQueries } from '#renderer/data/reading/queryClient.ts'
import { useLiveRefresh } from '#renderer/data/reading/useLiveRefresh.ts'
import { clearAllDrafts } from '#renderer/data/saving/drafts.ts'
import type { LockReason } from '#shared/account/session.ts'
import { beforeLeaving } from '#ui/beforeLeaving.ts'

import { isKnownOpen } from './lockWatch.ts'

interface SessionLock {
  locked: boolean
  /** Nothing of the pages may be drawn, also while nobody knows yet whether Kivo is locked. */
  covered: boolean
  reason: LockReason | null
  /** Incremented by every lock, so that pages remount and drop what they showed. */
  epoch: number
  /** This computer was removed: behind the lock screen, no page may go on showing a client. */
  erased: boolean
}

export interface LockHooks {
  /** Awaited before the lock opens. */
  beforeOpening: () => Promise<unknown> | null
  /** The lock is off, but not with the password that opens the keys. The pages stay covered until others replace them. */
  onKeysShut: () => void
}

/** Starts the idle lock and tracks its state. */
export function useSessionLock({ beforeOpening, onKeysShut }: LockHooks) {
  const [lock, setLock] = useState<SessionLock>(() => ({
    locked: false,
    // The page may have been loaded anew behind the lock.
    covered: !isKnownOpen(),
    reason: null,
    epoch: 0,
    erased: false,
  }))
  const keysShut = useRef(false)
  const open = (epoch = lock.epoch) =>
    // It may have locked again meanwhile.
    setLock((now) => (now.epoch !== epoch || keysShut.current ? now : { ...now, locked: false, covered: false }))

  // Also after an unlock, because reads are refused during a lock.
  useLiveRefresh(retryFailedQueries, { pollMs: false })

  const onUnlocked = useEffectEvent((shut: boolean) => {
    keysShut.current = shut
    if (shut) return onKeysShut()
    const wait = beforeOpening()
    if (wait) void wait.then(() => open(lock.epoch))
    else open()
  })

  useEffect(() => {
    const { session } = window.kivo
    function close(reason: LockReason | null) {
      void beforeLeaving()
      forgetQueries()
      // After signing in again, a person whose sign-in merely ended goes on writing.
      if (reason !== 'session_ended') clearAllDrafts()
      setLock(({ epoch, erased }) => ({ locked: true, covered: true, reason, epoch: epoch + 1, erased }))
    }
    function dropAll() {
      clearAllDrafts()
      setLock((before) => ({ ...before, erased: true }))
      resetPage()
    }
    const removers = [
      session.onLocked((reason) => close(reason ?? null)),
      session.onUnlocked((_event, shut) => onUnlocked(shut)),
      session.onErased(dropAll),
    ]
    session.startIdleLock().catch(() => {})
    session.isLocked().then(
      ({ locked, reason }) => (locked ? close(reason) : setLock((now) => ({ ...now, covered: now.locked }))),
      () => close(null),
    )
    return () => {
      for (const remove of removers) remove()
    }
  }, [])

  return { ...lock, open: () => open() }
}
