// The reads that the "need you" model and the rest of Today share.
import { createStore } from '#renderer/data/createStore.ts'
import { sameSession } from '#renderer/data/resets.ts'
import type { LiveOptions } from '#renderer/data/useLiveRefresh.ts'
import { useLoad } from '#renderer/data/useLoad.ts'
import { withTimeout } from '#renderer/data/withTimeout.ts'

/** Texts arrive in bursts and change nothing about calls or forms. */
export const LIVE: LiveOptions = {
  signals: ({ type }) => type !== 'team-messages' && type !== 'practice-todos' && type !== 'sms',
  pageEvents: ['kivo:need-you-stale'],
}

/** When the calls were last read while online. The read is local, so it also succeeds offline, with old data. */
export const loadedAt = createStore<number | null>(null)

async function readCalls() {
  const isCurrent = sameSession()
  const calls = await withTimeout(window.kivo.calls.listAll({ limit: 500 }))
  if (navigator.onLine && isCurrent()) loadedAt.set(Date.now())
  return calls
}

/** The provider keeps this live; other callers share its result. */
export const useRecentCalls = (live?: LiveOptions) => useLoad({ key: ['today', 'calls'], load: readCalls, live })
