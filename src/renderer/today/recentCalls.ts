import { sameSession } from '#renderer/data/kept/resets.ts'
import { storedValue } from '#renderer/data/kept/storedValue.ts'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import type { LiveOptions } from '#renderer/data/reading/useLiveRefresh.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { withTimeout } from '#renderer/data/reading/withTimeout.ts'
import { numberOrNull } from '#shared/values/read.ts'

const CALLS_KEY = ['today', 'calls'] as const

/** Texts arrive in bursts and change nothing about calls or forms. */
export const TODAY_RELOADS: LiveOptions = {
  signals: ({ type }) => type !== 'team-messages' && type !== 'practice-todos' && type !== 'sms',
  pageEvents: ['kivo:need-you-stale'],
}

/**
 * When the calls were last read while online. The read is local, so it also succeeds offline, with old data. Stored,
 * because Kivo may be started offline.
 */
export const callsReadAt = storedValue('kivo.today.loadedAt', numberOrNull)

/** The same for calls and voicemails: a call whose voicemail isn't among them would look like one without any. */
const RECENT_CALLS = { limit: 500, withWaiting: true, withOpen: true }

async function readCalls() {
  const isCurrent = sameSession()
  const calls = await withTimeout(window.kivo.calls.listAll(RECENT_CALLS))
  if (navigator.onLine && isCurrent()) callsReadAt.set(Date.now())
  return calls
}

/** The provider keeps these live; whoever passes nothing shares its result. */
const shared = (live?: LiveOptions) => ({ live, freshMs: live ? 0 : Infinity })

export const useRecentCalls = (live?: LiveOptions) => useLoad({ key: CALLS_KEY, load: readCalls, ...shared(live) })

export const useRecentVoicemails = (live?: LiveOptions) =>
  useLoad({
    key: ['today', 'voicemails'],
    load: () => withTimeout(window.kivo.voicemails.listAll(RECENT_CALLS)),
    ...shared(live),
  })

export const reloadRecentCalls = () => reloadQueries(CALLS_KEY)
