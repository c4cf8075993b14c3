import { recordOf } from '#shared/values/read.ts'
import { stableStringify } from '#shared/values/stableStringify.ts'

/** Whether a record that was read back contains the requested change. Settles a lost response. */
export function holds(shown: unknown, change: unknown): boolean {
  if (Array.isArray(change)) return stableStringify(shown) === stableStringify(change)
  if (typeof change !== 'object' || change === null) return (shown ?? null) === (change ?? null)
  return Object.entries(change).every(([name, value]) => holds(recordOf(shown)[name], value))
}
