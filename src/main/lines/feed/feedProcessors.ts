import type { LineEnvelope } from './feedRecords.ts'

export interface FeedContext {
  practiceId: string
  /** Whether a notice may tell of the item. */
  announce: boolean
  /**
   * False once the person has signed out or left the practice. Ask it after every wait, right before writing: the tables
   * have been emptied by then.
   */
  isCurrent: () => boolean
}

/** Stores an item, which it may have met before: "new" or "known". Null when it can't tell. */
export type FeedProcessor = (item: LineEnvelope, context: FeedContext) => Promise<'new' | 'known' | null>

const processors = new Map<string, FeedProcessor>()

/** Each feature names the kinds of items that it stores. */
export function processFeedItems(table: Readonly<Record<string, FeedProcessor>>): void {
  for (const [type, processor] of Object.entries(table)) processors.set(type, processor)
}

export const processorOf = (type: string): FeedProcessor | undefined => processors.get(type)
