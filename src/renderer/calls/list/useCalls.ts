import { useMemo } from 'react'

import { buildCallItems, type CallItem } from '#renderer/calls/model/callItems.ts'
import { markNeedYouStale } from '#renderer/data/markNeedYouStale.ts'
import { reloadQueries } from '#renderer/data/queryClient.ts'
import { useAction } from '#renderer/data/useAction.ts'
import { useLoad } from '#renderer/data/useLoad.ts'

const PAGE = { limit: 200 }

export const reloadCalls = (): Promise<void> => reloadQueries(['calls', 'list'])

export function callsChanged(): void {
  markNeedYouStale()
  void reloadCalls()
}

async function readCalls(lineId: string | null) {
  const { kivo } = window
  const [calls, voicemails] = await Promise.all([
    lineId ? kivo.calls.list(lineId, PAGE) : kivo.calls.listAll(PAGE),
    // The calls are worth showing without their voicemails.
    (lineId ? kivo.voicemails.list(lineId, PAGE) : kivo.voicemails.listAll(PAGE)).catch(() => []),
  ])
  return { calls, voicemails }
}

/** Marks and deletions on older calls come only with the service's own history. Offline, the local one stands. */
async function catchUp(lineIds: string[]): Promise<null> {
  await Promise.allSettled(lineIds.map((id) => window.kivo.calls.fetchHistory(id, { limit: 100 })))
  await Promise.allSettled([window.kivo.lineSync.syncAll()])
  callsChanged()
  return null
}

/** The newest calls of one line, or of all. */
export function useCalls(lineId: string | null, lineIds: string[]) {
  // A call log on the feed is announced as a change of its line.
  const load = useLoad({
    key: ['calls', 'list', lineId],
    load: () => readCalls(lineId),
    live: { signals: ['calls', 'line'] },
  })
  useLoad({ key: ['calls', 'catchUp', lineIds], load: () => catchUp(lineIds) })
  const { data } = load
  const items = useMemo(() => (data ? buildCallItems(data.calls, data.voicemails) : []), [data])

  const markDone = useAction(
    async ({ call }: CallItem) => {
      // The ticked row comes back into the list now, and must not flash up as new while the request runs.
      load.set((held) => ({
        ...held,
        calls: held.calls.map((row) => (row.id === call.id ? { ...row, done_at: Date.now() } : row)),
      }))
      return window.kivo.calls.markDone(call.line_id, call.id).finally(callsChanged)
    },
    { failure: 'Couldn’t mark it done. Try again.', keyOf: ({ call }) => call.id },
  )

  return { load, items, markDone: markDone.attempt }
}
