/*
 * Walks through the feed of each line page by page and runs the cards and deletions in it through
 * the usual processors. A stored copy is replaced only if the processors find the feed's version
 * newer, so whoever wants a damaged card replaced must first set its time back.
 */
import { linePath } from '#main/core/api/paths.ts'
import { dataOf, hasAnswered, type ApiRequest } from '#main/core/signedInRequest.ts'
import { pageFromApi } from '#main/lines/feed/feedRecords.ts'
import { oneMoreRun } from '#shared/values/oneMoreRun.ts'

import type { createCardProcessors } from './cardProcessors.ts'

export interface CardRepairDeps {
  request: ApiRequest
  practiceId: () => Promise<string | null>
  lineIds: () => string[]
  processors: ReturnType<typeof createCardProcessors>
  epochGuard: () => () => boolean
  now: () => number
}

/**
 * Reads the cards in the lines' feeds once more, for those whose stored copies are damaged. A card may have come on any
 * line. False when a page can't be had.
 */
export function createCardRepair({ request, processors, ...deps }: CardRepairDeps): () => Promise<boolean> {
  return oneMoreRun(async () => {
    const isCurrent = deps.epochGuard()
    const practiceId = await deps.practiceId()
    if (!practiceId) return false
    for (const lineId of deps.lineIds()) {
      // Undefined asks for the first page, null means that there are no more.
      for (let cursor: string | null | undefined; cursor !== null;) {
        const query = new URLSearchParams({ limit: '50', ...(cursor && { cursor }) })
        const answer = await request(linePath(lineId, `/envelopes?${query.toString()}`))
        // Cards from earlier pages stay stored; the next run starts again from the first page.
        if (!isCurrent() || !hasAnswered(answer)) return false
        const { items, next } = pageFromApi(dataOf(answer), lineId, deps.now())
        for (const item of items) {
          const run = item.type === 'contact_card' || item.type === 'contact_delete' ? processors[item.type] : null
          await run?.(item, { practiceId, announce: false, isCurrent })
        }
        // A cursor that doesn't move would fetch the same page forever, so it ends the line.
        cursor = next === cursor ? null : next
      }
    }
    return true
  })
}
