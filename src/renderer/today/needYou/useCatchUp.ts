import { markNeedYouStale } from '#renderer/data/markNeedYouStale.ts'
import { useLiveRefresh } from '#renderer/data/useLiveRefresh.ts'
import { useLoad } from '#renderer/data/useLoad.ts'
import { reloadRecentCalls } from '#renderer/today/recentCalls.ts'
import type { LineRecord } from '#shared/lines.ts'

async function catchUpOnce(lineIds: readonly string[]): Promise<null> {
  if (lineIds.length === 0) return null
  const { calls, lineSync } = window.kivo
  // The history only adds marks to older calls. Whatever is new comes on the feeds.
  await Promise.allSettled(lineIds.map((id) => calls.fetchHistory(id, { limit: 100 })))
  const allRead = await lineSync.syncAll()
  markNeedYouStale()
  await reloadRecentCalls()
  if (!allRead) throw new Error('FEEDS_NOT_READ')
  return null
}

/**
 * Fetches what happened while Kivo was closed or locked, once for each set of lines, and again only after a failure.
 * Until it has succeeded, an empty local history doesn't mean that nobody is waiting.
 */
export function useCatchUp(lines: readonly LineRecord[]) {
  const lineIds = lines.map(({ id }) => id).toSorted()
  const { loading, failed, reload } = useLoad({
    key: ['today', 'catchUp', lineIds],
    load: () => catchUpOnce(lineIds),
    freshMs: Infinity,
  })
  useLiveRefresh(reload, {}, failed)
  return { loading, failed, stale: false, reload: async () => failed && reload() }
}
