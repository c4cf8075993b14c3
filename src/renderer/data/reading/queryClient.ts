import { notifyManager, QueryClient, type Query, type QueryKey } from '@tanstack/react-query'

import { onReset } from '#renderer/data/kept/resets.ts'

import { keepUnchanged } from './keepUnchanged.ts'

// Requests go to the main process, which also answers offline. In the library's default mode a query would hang while
// offline, and a mutation would run by itself once the network is back.
export const queryClient = new QueryClient({
  defaultOptions: {
    queries: { networkMode: 'always', retry: 1, refetchOnWindowFocus: false, structuralSharing: keepUnchanged },
    mutations: { networkMode: 'always' },
  },
})

// By default readers hear of a change in a later task. After a save, a field would show the old text until then, and its
// caret would jump to the end.
notifyManager.setScheduler(queueMicrotask)

onReset(() => queryClient.clear())

const queuedReloads = new WeakMap<Query, Promise<void>>()

/** A read that is already running may have missed the change, so exactly one more follows it. */
function reloadQuery(query: Query): Promise<void> {
  const queued = queuedReloads.get(query) ?? run()
  queuedReloads.set(query, queued)
  return queued

  async function run() {
    await query.promise?.catch(() => {})
    queuedReloads.delete(query)
    await queryClient.invalidateQueries({ predicate: (other) => other === query }, { cancelRefetch: false })
  }
}

/** Reloads the queries on screen whose key starts with `key`; the others reload when next shown. Never rejects. */
export async function reloadQueries(key: QueryKey, { exact = false } = {}): Promise<void> {
  await Promise.all(queryClient.getQueryCache().findAll({ queryKey: key, exact }).map(reloadQuery))
}

/** For a question that does its work itself: whatever became of it, the page behind reads again. */
export async function andReload<Result>(key: QueryKey, work: Promise<Result>): Promise<Result> {
  try {
    return await work
  } finally {
    await reloadQueries(key)
  }
}

/** Shows the result of a write at once. A read that started before the write is dropped and repeated. */
export function setQuery<Data>(key: QueryKey, next: Data | ((current: Data) => Data)): void {
  const filter = { queryKey: key, exact: true }
  const wasReading = queryClient.isFetching(filter) > 0
  if (wasReading) void queryClient.cancelQueries(filter)
  queryClient.setQueryData<Data>(key, (current) => {
    if (!(next instanceof Function)) return next
    return current === undefined ? undefined : next(current)
  })
  if (wasReading) void reloadQueries(key, { exact: true })
}

/**
 * Forgets what was read under the key. Queries on screen read again. At a lock nothing that was read before stays in
 * memory, so everything is forgotten.
 */
export const forgetQueries = (key: QueryKey = []): void => void queryClient.resetQueries({ queryKey: key })

/** For when the reason may be gone: most reads aren't repeated by themselves. */
export function retryFailedQueries(): void {
  const failed = queryClient.getQueryCache().findAll({ predicate: ({ state }) => state.status === 'error' })
  for (const query of failed) void reloadQuery(query)
}
