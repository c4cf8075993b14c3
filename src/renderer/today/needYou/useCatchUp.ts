import { markNeedYouStale } from '#renderer/data/kept/markNeedYouStale.ts'
import { useLiveRefresh } from '#renderer/data/reading/useLiveRefresh.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { reloadRecentCalls } from '#renderer/today/recentCalls.ts'
import { currentLines, type KnownLine } from '#shared/lines/lines.ts'

async function catchUpOnce(known: readonly string[], current: readonly string[]): Promise<null> {
  if (known.length === 0) return null
  const { calls, lineSync } = window.kivo
  // The history only adds marks to older calls. Whatever is new comes on the feeds.
  await Promise.allSettled(current.map((id) => calls.fetchHistory(id, { limit: 100 })))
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
export function useCatchUp(lines: readonly KnownLine[]) {
  // Clients may still wait on a line that was given up, also if it was the only one.
  const known = lines.map(({ id }) => id).toSorted()
  const current = currentLines(lines).map(({ id }) => id)
  const { loading, failed, reload } = useLoad({
    key: ['today', 'catchUp', known],
    load: () => catchUpOnce(known, current),
    freshMs: Infinity,
  })
  useLiveRefresh(reload, {}, failed)
  return { loading, failed, stale: false, reload: async () => failed && reload() }
}
