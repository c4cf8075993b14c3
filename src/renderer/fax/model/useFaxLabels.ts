/*
 * Loads the saved fax labels, listening for fax changes instead of polling, and gives an empty
 * list while disabled or without data.
 */
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { SavedFaxLabel } from '#shared/practice/fax.ts'

const NONE: never[] = []

export function useFaxLabels(enabled = true): SavedFaxLabel[] {
  const { data } = useLoad({
    key: ['fax', 'labels'],
    load: () => window.kivo.fax.labels(),
    enabled,
    live: { subscribe: (changed) => window.kivo.fax.onChange(changed), focus: false, pollMs: false },
  })
  return (enabled && data) || NONE
}
