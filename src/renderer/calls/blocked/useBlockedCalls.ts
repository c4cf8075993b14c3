/*
 * Loads the log of hung-up calls and the block list as two reads that share the same signals. The
 * log's key includes the line ids, so another set of lines is a separate read.
 */
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { BLOCKED_CALLS_DAYS } from '#shared/calls/callHistory.ts'

import { BLOCKED_NUMBERS_KEY } from './useConfirmBlock.tsx'

/** The block list, and the calls that it hung up on these lines. */
export function useBlockedCalls(lineIds: string[]) {
  const reads = { live: { signals: ['calls', 'blocked-numbers'] }, ofFeeds: false } as const
  const log = useLoad({
    key: ['calls', 'blocked', 'log', lineIds],
    load: async () => (await window.kivo.blockedCalls.list(lineIds, BLOCKED_CALLS_DAYS)).items,
    ...reads,
  })
  const list = useLoad({ key: BLOCKED_NUMBERS_KEY, load: () => window.kivo.blockedNumbers.list(), ...reads })
  return { log, list }
}

export type BlockedLoads = ReturnType<typeof useBlockedCalls>
