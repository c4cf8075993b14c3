import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { ComputerPrefsPatch } from '#shared/account/computerPrefs.ts'
import { useToast } from '#ui/useToast.ts'

import { useSaved } from './useSaved.ts'

export const SETTING_FAILED = 'That setting couldn’t be changed.'

/** This computer's preferences (null until read), a function that saves a change, and the state of the read. */
export function usePrefs() {
  const saved = useSaved()
  const toast = useToast()
  const read = useLoad({
    key: ['account', 'prefs'],
    load: () => window.kivo.computerPrefs.get(),
    live: { subscribe: (changed) => window.kivo.computerPrefs.onChange(changed), focus: false, pollMs: false },
  })

  /** The patch holds only what changed, so that it can't undo another change still on its way. */
  function save(patch: ComputerPrefsPatch, onSettled?: () => void): void {
    void window.kivo.computerPrefs
      .update(patch)
      .then(
        (prefs) => {
          read.set(prefs)
          saved()
        },
        () => toast.error(SETTING_FAILED),
      )
      .finally(onSettled)
  }

  return [read.data ?? null, save, read] as const
}
