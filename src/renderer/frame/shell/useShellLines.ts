import { replaceEqualDeep } from '@tanstack/react-query'
import { useCallback, useEffect, useState } from 'react'

import { useLiveRefresh, useRetry } from '#renderer/data/reading/useLiveRefresh.ts'
import type { KnownLine } from '#shared/lines/lines.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { createLatest } from '#ui/createLatest.ts'

export interface ShellLines {
  known: KnownLine[]
  /** "unknown" when neither the service nor this computer could tell. */
  status: 'loading' | 'known' | 'unknown'
}

/** The practice's lines: at once as this computer keeps them, then as the service does. */
export function useShellLines(given: KnownLine[] = []) {
  const [state, setState] = useState<ShellLines>({ known: given, status: given.length > 0 ? 'known' : 'loading' })
  const [start] = useState(createLatest)

  const reload = useCallback(async () => {
    const isLatest = start()
    const show = (next: (before: ShellLines) => ShellLines) => isLatest() && setState(next)
    const { lines } = window.kivo
    const stored = lines.listKnown().catch(() => [])
    // An empty store proves nothing; the service may know lines.
    void stored.then((kept) => {
      if (kept.length > 0) show((before) => (before.status === 'known' ? before : { known: kept, status: 'known' }))
    })
    try {
      await lines.refresh()
      const fresh = await lines.listKnown()
      show((before) => replaceEqualDeep(before, { known: fresh, status: 'known' } as const))
    } catch {
      const kept = await stored
      show((before) => {
        if (kept.length > 0) return replaceEqualDeep(before, { known: kept, status: 'known' } as const)
        return before.status === 'known' ? before : { known: [], status: 'unknown' }
      })
    }
  }, [start])

  useEffect(() => void reload(), [reload])
  // Kivo stays open for weeks, in which carriers may approve a line for texting. No signal says that a colleague has
  // added this person to a line, or deleted one. It is often done when their new computer is approved.
  useLiveRefresh(reload, {
    signals: ['line'],
    subscribe: (changed) => window.kivo.deviceLinks.onOwnCodeChanged(changed),
    pollMs: 5 * MINUTE_MS,
  })
  useRetry(reload, state.status === 'unknown')
  return { ...state, reload }
}
