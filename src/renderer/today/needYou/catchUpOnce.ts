import { createStore } from '#renderer/data/createStore.ts'

const caughtUpLines = createStore('')

/** Fetches what happened while Kivo was closed, once for each set of lines. Resolves with whether it ran. */
export async function catchUpOnce(lineIds: readonly string[]): Promise<boolean> {
  const key = lineIds.toSorted().join(',')
  if (!key || key === caughtUpLines.get()) return false
  caughtUpLines.set(key)
  const { calls, lineSync } = window.kivo
  const histories = await Promise.allSettled(lineIds.map((id) => calls.fetchHistory(id, { limit: 100 })))
  const feeds = await Promise.allSettled([lineSync.syncAll()])
  // An attempt that failed, or was made offline, is repeated.
  if (!navigator.onLine || [...histories, ...feeds].some(({ status }) => status === 'rejected')) caughtUpLines.reset()
  return true
}
