import { useEffect, useState } from 'react'

import { isRunning, type ActiveCall } from '#shared/calls/calls.ts'

/** Reports the running call, if any, and then every change. */
export function followActiveCall(listener: (call: ActiveCall | null) => void): () => void {
  const { callManager } = window.kivo
  let outdated = false
  const stop = callManager.onStateChange((_delivery, call) => {
    outdated = true
    listener(call)
  })
  void callManager
    .getState()
    .catch(() => null)
    .then((call) => outdated || listener(isRunning(call) ? call : null))
  return () => {
    outdated = true
    stop()
  }
}

/** `select` returns a primitive, so that the call's ticking duration redraws nothing. */
export function useActiveCall<Part>(select: (call: ActiveCall | null) => Part): Part {
  const [part, setPart] = useState(() => select(null))
  useEffect(() => followActiveCall((call) => setPart(select(call))), [select])
  return part
}

export function whenNoCallRuns(): Promise<void> {
  return new Promise((resolve) => {
    const stop = followActiveCall((call) => {
      if (isRunning(call)) return
      stop()
      resolve()
    })
  })
}
