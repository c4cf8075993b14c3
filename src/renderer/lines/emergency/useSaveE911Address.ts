import { useState } from 'react'

import { failureOf } from '#renderer/data/reading/failure.ts'
import type { ServerLine } from '#shared/lines/lines.ts'

import { e911State } from './e911State.ts'
import { saveE911Address } from './saveE911Address.ts'

/** Saves a line's 911 address, changed or not, which runs its 911 setup again, and says when that didn't help. */
export function useSaveE911Address(line: ServerLine, onChanged: (line: ServerLine) => void) {
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)

  /** Null chooses the practice default; without an argument the line keeps its address. Rejects on a failure. */
  async function save(addressId?: string | null) {
    setBusy(true)
    setError(null)
    try {
      const saved = await saveE911Address(line, window.kivo.lineControls, addressId)
      onChanged(saved)
      const state = e911State(saved)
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
  return { busy, error, save, retry: () => void save().catch(() => {}) }
}
