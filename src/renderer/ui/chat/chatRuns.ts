import { MINUTE_MS, startOfDay } from '#shared/time/day.ts'

export const RUN_GAP_MS = 5 * MINUTE_MS

export interface RunEntry<T> {
  item: T
  /** A day chip goes above it. */
  newDay: boolean
  first: boolean
  /** The last bubble of a run carries the tail. */
  last: boolean
}

const sameDay = (one: number, other: number): boolean => startOfDay(one) === startOfDay(other)

/** Joins one speaker's consecutive messages, oldest first, into runs. */
export function chatRuns<T>(
  items: readonly T[],
  speaker: (item: T) => unknown,
  at: (item: T) => number,
  longestGapMs = RUN_GAP_MS,
): RunEntry<T>[] {
  function joins(earlier: T | undefined, later: T | undefined): boolean {
    if (earlier === undefined || later === undefined || speaker(earlier) !== speaker(later)) return false
    const gap = at(later) - at(earlier)
    return gap >= 0 && gap <= longestGapMs && sameDay(at(earlier), at(later))
  }
  return items.map((item, index) => {
    const before = items[index - 1]
    return {
      item,
      newDay: before === undefined || !sameDay(at(before), at(item)),
      first: !joins(before, item),
      last: !joins(item, items[index + 1]),
    }
  })
}
