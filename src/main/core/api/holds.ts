import { recordOf } from '#shared/read.ts'

/** Whether what was read back shows the change that was asked for, so that a lost answer needn't stay a riddle. */
export function holds(shown: unknown, change: unknown): boolean {
  if (Array.isArray(change)) return JSON.stringify(shown) === JSON.stringify(change)
  if (typeof change !== 'object' || change === null) return (shown ?? null) === (change ?? null)
  return Object.entries(change).every(([name, value]) => holds(recordOf(shown)[name], value))
}
