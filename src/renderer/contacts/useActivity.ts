/*
 * Gathers what the contact pages show of recent activity from three live reads: the latest calls,
 * the open crises and the conversations. The past owners of numbers are read first, because they
 * shape both the key and the argument of the calls read. The three results are folded into one set
 * of flags, so one slow or failed read marks the whole.
 */
import { useMemo } from 'react'

import { usePastOwners } from '#renderer/data/clients/usePastOwners.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useConversations } from '#renderer/messages/useConversations.ts'
import type { CallHistoryRow } from '#shared/calls/callHistory.ts'
import type { LatestCall } from '#shared/calls/callKind.ts'
import type { KnownLine } from '#shared/lines/lines.ts'
import type { ListedConversation } from '#shared/messages/messages.ts'

/**
 * One shared array, so a read without data yields the same reference on every render and doesn't
 * upset memos that depend on it.
 */
const NONE: never[] = []

export interface Activity {
  /** With each number. */
  latestCalls: readonly LatestCall[]
  openCrises: readonly CallHistoryRow[]
  convs: readonly ListedConversation[]
  loading: boolean
  incomplete: boolean
  filling: boolean
  reload: () => Promise<void>
}

/** The last call and the conversations with each number, and the crises that still wait. */
export function useActivity(): Activity {
  const owners = usePastOwners()
  // Entries whose `until` isn't a finite number are dropped: with ends of 1000 and Infinity, only
  // the first is passed on.
  const handedOn = owners.flatMap(({ phone, until }) => (Number.isFinite(until) ? { phone, until } : []))
  const calls = useLoad({
    key: ['contacts', 'latestCalls', handedOn],
    load: () => window.kivo.calls.latest(handedOn),
    live: { signals: ['calls'], pollMs: false },
    compare: false,
    keepPrevious: true,
  })
  const crises = useLoad({
    key: ['contacts', 'openCrises'],
    load: () => window.kivo.calls.openCrises(),
    // Also polled: a crisis call must show even if its event was missed.
    live: { signals: ['calls'] },
  })
  const conversations = useConversations()
  // Spreading makes a new array each time, so the memo keeps one reference until the conversations
  // change.
  const convs = useMemo(() => [...(conversations.data?.values() ?? [])], [conversations.data])
  const reads = [calls, crises, conversations]
  return {
    latestCalls: calls.data ?? NONE,
    openCrises: crises.data ?? NONE,
    convs,
    loading: reads.some(({ loading }) => loading),
    incomplete: reads.some(({ failed, stale }) => failed || stale),
    filling: reads.some(({ filling }) => filling),
    reload: async () => void (await Promise.all(reads.map(({ reload }) => reload()))),
  }
}

export type LineName = (lineId: string) => string

/** "Front desk line"; empty for a line that the practice doesn't have. */
export function lineNameIn(lines: readonly KnownLine[]): LineName {
  return (lineId) => {
    const line = lines.find(({ id }) => id === lineId)
    if (!line) return ''
    const name = line.display_name.trim() || 'Line'
    // The word boundary matters: "Main Line" stays as it is, while "Online" becomes "Online line".
    // A blank name has become "Line" by now and isn't doubled.
    return /\bline$/i.test(name) ? name : `${name} line`
  }
}
