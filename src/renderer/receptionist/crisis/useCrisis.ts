import { useRef, useState } from 'react'

import { useLoad, type Load } from '#renderer/data/reading/useLoad.ts'
import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import { usePatched } from '#renderer/data/saving/usePatched.ts'
import { crisisConfigOf, mergeCrisis, type CrisisConfig } from '#shared/calls/crisis.ts'
import { MINUTE_MS } from '#shared/time/day.ts'

import { CRISIS_SAVE_WORDS, sentence } from './crisisErrorText.ts'

type StoredCrisis = Awaited<ReturnType<typeof window.kivo.lines.getCrisis>>

/** What the service does with a line's callers in crisis. Only this tells it, so it is unknown after a failed read. */
export function useStoredCrisis(lineId: string): Load<StoredCrisis> {
  const load = useLoad({
    key: ['receptionist', 'crisis', lineId],
    load: () => window.kivo.lines.getCrisis(lineId),
    live: { signals: ['line'], pollMs: 5 * MINUTE_MS },
  })
  return load.stale ? { ...load, data: undefined, stale: false, failed: true } : load
}

/** Makes the change from `before` to `after` in what the service has now. */
export async function saveCrisis(lineId: string, before: CrisisConfig, after: CrisisConfig): Promise<CrisisConfig> {
  const { lines } = window.kivo
  const config = await changeNewest(
    () => lines.getCrisis(lineId),
    ({ config: newest }) => mergeCrisis(before, after, newest),
  )
  return lines.updateCrisis(lineId, config)
}

export type Crisis = ReturnType<typeof useCrisis>

/** A line's crisis settings, each change of which is sent at once. */
export function useCrisis(lineId: string) {
  const load = useStoredCrisis(lineId)
  const { value, patch, saving, error } = usePatched<CrisisConfig>(
    {
      data: load.data?.config,
      reload: load.reload,
      set: (next) =>
        load.set((current) => ({ ...current, config: next instanceof Function ? next(current.config) : next })),
    },
    (changes, shown) => {
      const before = crisisConfigOf(shown)
      return saveCrisis(lineId, before, { ...before, ...changes })
    },
    { ...CRISIS_SAVE_WORDS, inline: true },
  )
  /** On-call people are to come first, but nobody is listed. The service can't store that choice. */
  const [open, setOpen] = useState<CrisisConfig | null>(null)
  const shown = open && value?.oncall.length === 0 ? open : value
  const [saved, setSaved] = useState(false)
  const saves = useRef(Promise.resolve(true))

  function change(fields: Partial<CrisisConfig>) {
    if (!shown || !value) return
    const next = { ...shown, ...fields }
    const isOpen = next.mode === 'oncall_then_988' && next.oncall.length === 0
    setOpen(isOpen ? next : null)
    setSaved(false)
    if (isOpen && value.oncall.length === 0) return
    // Whoever was taken off the list must not go on being called.
    const earlier = saving ? saves.current : Promise.resolve(true)
    const all = [earlier, patch(isOpen ? { ...next, mode: '988_only' } : next)]
    saves.current = Promise.all(all).then((stored) => stored.every(Boolean))
    void saves.current.then(setSaved)
  }

  return {
    load,
    /** What callers get; null while that isn't known. */
    stored: load.data?.config ?? null,
    shown,
    change,
    /** The choice that can't be stored goes with the page on which it was made. */
    leave: () => setOpen(null),
    saving,
    saved: saved && !saving,
    /** Resolves whether all that was being saved is stored. */
    finish: () => saves.current,
    error: error && sentence(error),
  }
}
