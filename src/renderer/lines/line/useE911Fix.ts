import { useState } from 'react'

import { failureOf } from '#renderer/data/failure.ts'
import { e911State } from '#renderer/lines/emergency/e911State.ts'
import { retryE911 } from '#renderer/lines/emergency/retryE911.ts'
import type { ServerLine } from '#shared/lines.ts'

/** Runs the line's 911 setup again, and says when that didn't help. */
export function useE911Fix(line: ServerLine, onChanged: (line: ServerLine) => void) {
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)

  /** Null chooses the practice default; without an argument the line keeps its address. Rejects on a failure. */
  async function fixE911(addressId?: string | null) {
    setBusy(true)
    setError(null)
    try {
      const fixed = await retryE911(line, window.kivo.lineControls, addressId)
      onChanged(fixed)
      const state = e911State(fixed)
      if (state && state.tone !== 'tint' && state.kind !== 'turning_on')
        setError('Tried again just now. It still isn’t working.')
    } catch (failure) {
      const { text } = failureOf(failure, { failure: '' })
      setError(text ? `Couldn’t try again: ${text}` : 'Couldn’t try again. Check your connection, then try again.')
      throw failure
    } finally {
      setBusy(false)
    }
  }

  // The banner shows a retry's failure through `error`.
  return { busy, error, fixE911, retry: () => void fixE911().catch(() => {}) }
}
