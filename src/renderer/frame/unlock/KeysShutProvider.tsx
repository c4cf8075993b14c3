import { useMemo, type ReactNode } from 'react'

import { retryFailedQueries } from '#renderer/data/reading/queryClient.ts'
import { useLiveRefresh } from '#renderer/data/reading/useLiveRefresh.ts'
import { KeysShutContext } from '#ui/states/keysShut.ts'
import { useStableCallback } from '#ui/useStableCallback.ts'

export interface KeysShutProviderProps {
  shut: boolean
  /** Looks anew which screen is needed. */
  onRecover: () => Promise<void>
  children: ReactNode
}

/** Tells the pages why they can't read anything, and notices when another computer has brought the keys back. */
export function KeysShutProvider({ shut, onRecover, children }: KeysShutProviderProps) {
  const recover = useStableCallback(onRecover)
  async function look() {
    const { needed } = await window.kivo.lineKeys.recheckRecovery()
    if (needed) return
    await recover()
    retryFailedQueries()
  }
  useLiveRefresh(look, {}, shut)
  const state = useMemo(() => (shut ? { recover: () => void recover() } : null), [shut, recover])
  return <KeysShutContext value={state}>{children}</KeysShutContext>
}
