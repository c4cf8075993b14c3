import { useMemo, useRef, useState } from 'react'

import { buildCallItems, type CallItem } from '#renderer/calls/model/callItems.ts'
import { markCallDone } from '#renderer/data/kept/markCallDone.ts'
import { markNeedYouStale } from '#renderer/data/kept/markNeedYouStale.ts'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { CallHistoryRow } from '#shared/calls/callHistory.ts'

const CALLS_READ = 200
/** Older calls are read in pages, so that none holds up a running call. */
const PAGE = 400

export const reloadCalls = (): Promise<void> => reloadQueries(['calls', 'list'])

export function callsChanged(): void {
  markNeedYouStale()
  void reloadCalls()
}

/** The newest calls, and older ones whose callers wait. */
async function readCalls(lineId: string | null) {
  const limit = CALLS_READ
  const page = { limit, withWaiting: true }
  const { kivo } = window
  const [calls, voicemails] = await Promise.all([
    lineId ? kivo.calls.list(lineId, page) : kivo.calls.listAll(page),
    // The calls are worth showing without their voicemails.
    (lineId ? kivo.voicemails.list(lineId, { limit }) : kivo.voicemails.listAll(page)).catch(() => []),
  ])
  return { calls, voicemails, hasOlder: calls.length >= limit }
}

type Read = Awaited<ReturnType<typeof readCalls>>

async function readOlder(lineId: string | null, limit: number): Promise<Read> {
  const { kivo } = window
  const calls: CallHistoryRow[] = []
  let hasOlder = true
  while (hasOlder && calls.length < limit) {
    const page = { limit: PAGE, offset: calls.length }
    const rows = await (lineId ? kivo.calls.list(lineId, page) : kivo.calls.listAll(page))
    calls.push(...rows)
    hasOlder = rows.length >= PAGE
  }
  const voicemails = lineId ? kivo.voicemails.list(lineId, { limit }) : kivo.voicemails.listAll({ limit })
  return { calls, voicemails: await voicemails.catch(() => []), hasOlder }
}

const byId = <Row extends { id: string }>(rows: readonly Row[]): Row[] => [
  ...new Map(rows.map((row) => [row.id, row])).values(),
]

/** What is in both is taken from the newest calls, which are read more often. */
const joined = (newest: Read, older: Read): Read => ({
  calls: byId([...older.calls, ...newest.calls]),
  voicemails: byId([...older.voicemails, ...newest.voicemails]),
  hasOlder: older.hasOlder,
})

async function readCall(callId: string) {
  const { kivo } = window
  const [call, voicemail] = await Promise.all([
    kivo.calls.get(callId),
    kivo.voicemails.getByCallId(callId).catch(() => null),
  ])
  return { call, voicemail }
}

/** Marks and deletions on older calls come only with the service's own history. Offline, the local one stands. */
async function catchUp(lineIds: string[]): Promise<null> {
  await Promise.allSettled(lineIds.map((id) => window.kivo.calls.fetchHistory(id, { limit: 100 })))
  await Promise.allSettled([window.kivo.lineSync.syncAll()])
  callsChanged()
  return null
}

/** The newest calls of one line, or of all, and the opened one. */
export function useCalls(
  lineId: string | null,
  lineIds: string[],
  openId: string | null,
  others: ReadonlySet<string>,
  admin: boolean,
) {
  // A call log on the feed is announced as a change of its line.
  const load = useLoad({
    key: ['calls', 'list', lineId],
    load: () => readCalls(lineId),
    live: { signals: ['calls', 'line'] },
  })
  // Read apart, so that a new call doesn't wait for thousands of old ones.
  const limit = useRef(CALLS_READ)
  const [showsOlder, setShowsOlder] = useState(false)
  const olderLoad = useLoad({
    key: ['calls', 'older', lineId],
    load: () => readOlder(lineId, limit.current),
    live: { signals: ['calls', 'line'], pollMs: false, rests: true },
    enabled: showsOlder,
    compare: false,
  })
  useLoad({ key: ['calls', 'catchUp', lineIds], load: () => catchUp(lineIds) })
  const data = useMemo(
    () => load.data && (olderLoad.data ? joined(load.data, olderLoad.data) : load.data),
    [load.data, olderLoad.data],
  )
  const items = useMemo(
    () => (data ? buildCallItems(data.calls, data.voicemails, others, admin) : []),
    [data, others, admin],
  )

  // A call that just ended here stays open when the service's row replaces this computer's.
  const isOpen = ({ call }: CallItem) => call.id === openId || call.merged_local_id === openId
  const listed = openId ? items.find(isOpen) : undefined
  // Today and the contacts also link to calls that are older than the list.
  const { data: older } = useLoad({
    key: ['calls', 'list', 'opened', openId],
    load: () => readCall(openId ?? ''),
    live: { signals: ['calls', 'line'] },
    enabled: openId !== null && lineId === null && data !== undefined && !listed,
  })
  const unlisted = useMemo(() => {
    const { call, voicemail } = older ?? {}
    if (!data || !call || lineId !== null) return undefined
    return buildCallItems([call], voicemail ? [voicemail] : [], others, admin)[0]
  }, [data, older, lineId, others, admin])

  async function showOlder(): Promise<void> {
    limit.current *= 2
    setShowsOlder(true)
    await olderLoad.reload()
  }
  const asDone = (id: string) => (held: Read) => ({
    ...held,
    calls: held.calls.map((row) => (row.id === id ? { ...row, done_at: Date.now(), waits: null } : row)),
  })

  const markDone = useAction(
    async ({ call, voicemail }: CallItem) => {
      // The ticked row comes back into the list now, and must not flash up as new while the request runs.
      for (const one of [load, olderLoad]) one.set(asDone(call.id))
      const done = { lineId: call.line_id, callId: call.id, voicemailId: voicemail?.id }
      return markCallDone(done).finally(callsChanged)
    },
    { failure: 'Couldn’t mark it done. Try again.', keyOf: ({ call }) => call.id },
  )

  return {
    load,
    items,
    hasOlder: data?.hasOlder === true,
    showOlder,
    opened: listed ?? unlisted,
    markDone: markDone.attempt,
  }
}
