import { useEffect, useMemo, useState } from 'react'

import { retryFeeds, useFeeds } from '#renderer/data/practice/useFeeds.ts'
import { useShutLines } from '#renderer/data/practice/useShutLines.ts'
import { useLiveRefresh } from '#renderer/data/reading/useLiveRefresh.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { SOURCE_TIMEOUT_MS, withTimeout } from '#renderer/data/reading/withTimeout.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { useSecureChats } from '#renderer/messages/secure/useSecureChats.ts'
import { useConversations } from '#renderer/messages/useConversations.ts'
import { useWaitingVisitors } from '#renderer/messages/website/useWebChats.ts'
import { TODAY_RELOADS, useRecentCalls, useRecentVoicemails } from '#renderer/today/recentCalls.ts'
import { linesOfOthers } from '#shared/lines/lines.ts'
import { useNow } from '#ui/useNow.ts'
import { useStableCallback } from '#ui/useStableCallback.ts'

import { buildNeedYou } from './buildNeedYou.ts'
import { needCounts } from './needYouRow.ts'
import { useCatchUp } from './useCatchUp.ts'

type LinesOfShell = Pick<ShellProps, 'admin' | 'knownLines' | 'linesStatus' | 'onLinesChanged'>

/** Loads every source on its own. One that fails keeps its last good answer, and sets `failed`. */
export function useNeedYouSources({ admin, knownLines, linesStatus, onLinesChanged }: LinesOfShell) {
  const { kivo } = window
  const calls = useRecentCalls(TODAY_RELOADS)
  const voicemails = useRecentVoicemails(TODAY_RELOADS)
  const callbacks = useLoad({
    key: ['today', 'callbacks'],
    load: () => withTimeout(kivo.callbacks.listOpen()),
    live: TODAY_RELOADS,
  })
  const optOuts = useLoad({
    key: ['today', 'optOuts'],
    load: () => withTimeout(kivo.messages.optOutHints()),
    live: { ...TODAY_RELOADS, signals: ['sms'] },
  })
  const journeys = useLoad({
    key: ['today', 'journeys'],
    load: () => withTimeout(readJourneys()),
    live: { ...TODAY_RELOADS, subscribe: (changed) => kivo.formsInbox.onChange(changed) },
  })
  const conversations = useConversations()
  const { visitors } = useWaitingVisitors()
  const secureChats = useSecureChats(knownLines)
  const catchUp = useCatchUp(knownLines)
  const shutLines = useShutLines()
  const feeds = useFeeds()
  useLiveRefresh(() => Promise.all([conversations.reload(), secureChats.reload()]), {
    pageEvents: ['kivo:need-you-stale'],
    focus: false,
    pollMs: false,
  })

  const now = useNow().getTime()
  const rows = useMemo(() => {
    return buildNeedYou({
      calls: calls.data ?? [],
      voicemails: voicemails.data ?? [],
      callbacks: callbacks.data ?? [],
      optOuts: optOuts.data ?? [],
      conversations: conversations.data?.values() ?? [],
      ...journeys.data,
      visitors,
      secureChats: secureChats.sessions,
      linesOfOthers: linesOfOthers(knownLines, admin),
      admin,
      now,
    })
  }, [
    admin,
    knownLines,
    calls.data,
    voicemails.data,
    callbacks.data,
    optOuts.data,
    conversations.data,
    journeys.data,
    visitors,
    secureChats.sessions,
    now,
  ])

  const unknownLines = { loading: false, failed: true, stale: false, reload: onLinesChanged }
  const sources = [calls, voicemails, callbacks, optOuts, journeys, conversations, secureChats, catchUp, shutLines]
  if (linesStatus === 'unknown') sources.push(unknownLines)
  if (feeds.isBehind) sources.push({ loading: false, failed: true, stale: false, reload: retryFeeds })
  const reloadAll = useStableCallback(() => Promise.all(sources.map(({ reload }) => reload())))
  const reopening = useReloadAfterLock(reloadAll)
  const waiting = reopening || sources.some(({ loading }) => loading)
  const overdue = useOverdue(waiting)
  const loading = waiting && !overdue
  const failed = overdue || (!reopening && sources.some((source) => source.failed || source.stale))
  const refresh = useStableCallback(async () => void (await reloadAll()))
  /** Somebody may be waiting on a line that nobody can read here, so nothing says that all is handled. */
  const shut = shutLines.lines.length > 0
  /** Nor while a new computer may still lack the text of somebody who waits. */
  const filling = feeds.readsHistory
  return useMemo(
    () => ({ rows, counts: needCounts(rows), loading, failed, shut, filling, refresh }),
    [rows, loading, failed, shut, filling, refresh],
  )
}

/** The inquiries that wait for this person, with the submissions that say whose they are. */
async function readJourneys() {
  const { items: journeys } = await window.kivo.clientJourney.listWaiting()
  // Without the inbox, an inquiry still shows, as "A new client".
  const submissions = journeys.length > 0 ? await window.kivo.formsInbox.list().catch(() => []) : []
  return { journeys, submissions }
}

/** Reads that the lock refused say nothing about the day, so it counts as loading until they have been repeated. */
function useReloadAfterLock(reload: () => Promise<unknown>): boolean {
  const [reloading, setReloading] = useState(false)
  useEffect(
    () =>
      window.kivo.session.onUnlocked(() => {
        setReloading(true)
        void reload().finally(() => setReloading(false))
      }),
    [reload],
  )
  return reloading
}

/** The conversations and the catch-up have no time-out of their own. */
function useOverdue(waiting: boolean): boolean {
  const [overdue, setOverdue] = useState(false)
  useEffect(() => {
    if (!waiting) return
    const timer = window.setTimeout(() => setOverdue(true), SOURCE_TIMEOUT_MS)
    return () => {
      window.clearTimeout(timer)
      setOverdue(false)
    }
  }, [waiting])
  return overdue
}
