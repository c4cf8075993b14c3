import { useEffect, useEffectEvent, useState } from 'react'

import { clearAllDrafts } from '#renderer/data/drafts.ts'
import { forgetQueries, retryFailedQueries } from '#renderer/data/queryClient.ts'
import { resetPage } from '#renderer/data/resets.ts'
import { useLiveRefresh } from '#renderer/data/useLiveRefresh.ts'
import type { LockReason } from '#shared/session.ts'
import { beforeLeaving } from '#ui/beforeLeaving.ts'

interface SessionLock {
  locked: boolean
  reason: LockReason | null
  /** Incremented by every lock, so that pages remount and drop what they showed. */
  epoch: number
  /** This computer was removed: behind the lock screen, no page may go on showing a client. */
  erased: boolean
}

/** Starts the idle lock and tracks its state. `beforeOpening` is awaited before it opens. */
export function useSessionLock(beforeOpening: () => Promise<unknown> | null) {
  const [lock, setLock] = useState<SessionLock>({ locked: false, reason: null, epoch: 0, erased: false })
  const open = () => setLock((before) => ({ ...before, locked: false }))

  // Also after an unlock, because reads are refused during a lock.
  useLiveRefresh(retryFailedQueries, { pollMs: false })

  const onUnlocked = useEffectEvent(() => {
    const wait = beforeOpening()
    if (!wait) return open()
    // It may have locked again meanwhile.
    void wait.then(() => setLock((now) => (now.epoch === lock.epoch ? { ...now, locked: false } : now)))
  })

  useEffect(() => {
    const { session } = window.kivo
    function close(reason: LockReason | null) {
      void beforeLeaving()
      forgetQueries()
      // After signing in again, a person whose sign-in merely ended goes on writing.
      if (reason !== 'session_ended') clearAllDrafts()
      setLock(({ epoch, erased }) => ({ locked: true, reason, epoch: epoch + 1, erased }))
    }
    function dropAll() {
      clearAllDrafts()
      setLock((before) => ({ ...before, erased: true }))
      resetPage()
    }
    const removers = [
      session.onLocked((reason) => close(reason ?? null)),
      session.onUnlocked(() => onUnlocked()),
      session.onErased(dropAll),
    ]
    const ignored = () => {}
    session.startIdleLock().catch(ignored)
    session.isLocked().then(({ locked, reason }) => locked && close(reason), ignored)
    return () => {
      for (const remove of removers) remove()
    }
  }, [])

  return { ...lock, open }
}
