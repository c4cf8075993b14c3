import { useEffect, useState } from 'react'

import type { UpdateStatus } from '#shared/account/updates.ts'

/** Null until it has been read. A read that fails is made up for by the next change. */
export function useUpdateStatus(enabled = true) {
  const [status, setStatus] = useState<UpdateStatus | null>(null)
  useEffect(() => {
    if (!enabled) return
    const { updater } = window.kivo
    const stop = updater.onStatus((_event, next) => setStatus(next))
    updater.getStatus().then(
      (read) => setStatus((current) => current ?? read),
      () => {},
    )
    return stop
  }, [enabled])
  return [status, setStatus] as const
}
