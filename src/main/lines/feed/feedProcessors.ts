import { noteRegistration } from '#main/core/wiring.ts'

import type { LineEnvelope } from './feedRecords.ts'

export interface FeedContext {
  practiceId: string
  /** Whether the item may raise a notice. */
  announce: boolean
  /** From a page below the newest. These come newest first; the items of the newest page come oldest first. */
  older?: boolean
  /** False once the person has signed out or left the practice. Check it after every await, right before writing. */
  isCurrent: () => boolean
}

/**
 * Items that are fetched again, by id: "unreadable" when no key opened them, "failed" when they couldn't be stored, and
 * after so many milliseconds if they may still change.
 */
export type StillOpen = Map<string, 'unreadable' | 'failed' | number>

/** Stores an item, which it may have met before. To get it again later, it rejects or resolves with "unreadable". */
export type FeedProcessor = (item: LineEnvelope, context: FeedContext) => Promise<unknown>
/** Processes adjacent items of a page as a batch, for kinds that arrive in large numbers. */
export type FeedRunProcessor = (items: LineEnvelope[], context: FeedContext) => Promise<StillOpen>

const processors = new Map<string, FeedRunProcessor>()
const inRuns = new Set<string>()

/** Each feature names the kinds of items that it stores. */
export function processFeedItems(table: Readonly<Record<string, FeedProcessor>>): void {
  for (const [type, process] of Object.entries(table)) {
    noteRegistration(`feed ${type}`)
    processors.set(type, async (items, context) => {
      const failures: StillOpen = new Map()
      for (const item of items)
        if ((await process(item, context)) === 'unreadable') failures.set(item.envelope_id, 'unreadable')
      return failures
    })
    inRuns.delete(type)
  }
}

export function processFeedRuns(table: Readonly<Record<string, FeedRunProcessor>>): void {
  for (const [type, process] of Object.entries(table)) {
    noteRegistration(`feed ${type}`)
    processors.set(type, process)
    inRuns.add(type)
  }
}

export const processorOf = (type: string): FeedRunProcessor | undefined => processors.get(type)

/** Pictures and sound take long to open, so each such item is a run of its own. */
const isShort = ({ ciphertext_b64 }: LineEnvelope) => (ciphertext_b64?.length ?? 0) < 20_000

/** Groups the items into batches, in order; only adjacent short items of a batched kind stay together. */
export function runsOf(
  items: LineEnvelope[],
  announces: (item: LineEnvelope) => boolean,
): [LineEnvelope, ...LineEnvelope[]][] {
  const runs: [LineEnvelope, ...LineEnvelope[]][] = []
  for (const item of items) {
    const run = runs.at(-1)
    const alike = run && run[0].type === item.type && announces(run[0]) === announces(item)
    if (alike && inRuns.has(item.type) && isShort(run[0]) && isShort(item)) run.push(item)
    else runs.push([item])
  }
  return runs
}
