import { useEffect } from 'react'

import { createStore, useStore } from '#renderer/data/kept/createStore.ts'
import { UNTIL_READ, useToast } from '#ui/useToast.ts'

import { RECOVERY_COPY } from './recoveryCopy.ts'

/** Before that, keys that have just come back may still be stored under the forgotten password only. */
const STORED_ANEW_MS = 15_000

/** Set once a person’s keys have come back after a forgotten password. */
export const keysAreBack = createStore(false)

/** Colleagues lack the keys of lines that only this person answers, and no page shows the unread texts there. */
export function OlderKeysNotice() {
  const toast = useToast()
  const areBack = useStore(keysAreBack)
  useEffect(() => {
    if (!areBack) return undefined
    const timer = window.setTimeout(() => {
      keysAreBack.set(false)
      const tell = (areShut: boolean) => areShut && toast.warning(RECOVERY_COPY.olderNotice, UNTIL_READ)
      window.kivo.lineKeys.olderAreShut().then(tell, () => {})
    }, STORED_ANEW_MS)
    return () => window.clearTimeout(timer)
  }, [areBack, toast])
  return null
}
