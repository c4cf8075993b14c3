import { useStore } from '#renderer/data/createStore.ts'
import { storedValue } from '#renderer/data/storedValue.ts'
import { useLoad } from '#renderer/data/useLoad.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { useReachedAt } from '#renderer/messages/useReachedAt.ts'
import { useRecentCalls, useRecentVoicemails } from '#renderer/today/recentCalls.ts'
import { addDays, startOfDay } from '#shared/day.ts'
import { linesOfOthers } from '#shared/lines.ts'
import { textsIn } from '#shared/read.ts'

import { begunItems, stillOpen } from './stillOpen.ts'

/** What was read on a Friday afternoon is still there on Monday. */
const DAYS = 3
const MOST_CLOSED = 200

const closedIds = storedValue('kivo.today.closed', textsIn)

/** No answer is needed. */
export const closeItem = (id: string) => closedIds.set((ids) => [...ids, id].slice(-MOST_CLOSED))

/** Clients whom somebody began to deal with, and nobody has answered since. */
export function useStillOpen({ admin, knownLines }: Pick<ShellProps, 'admin' | 'knownLines'>, now: number) {
  const since = addDays(startOfDay(now), -DAYS)
  const texts = useLoad({
    key: ['today', 'readTexts', since],
    load: () => window.kivo.messages.listRead(since),
    live: { signals: ['sms'], pageEvents: ['kivo:need-you-stale'] },
  })
  const { data: calls = [] } = useRecentCalls()
  const { data: voicemails = [] } = useRecentVoicemails()
  const others = linesOfOthers(knownLines, admin)
  const closed = useStore(closedIds)
  const begun = begunItems({ texts: texts.data ?? [], voicemails, calls }).filter(
    ({ id, phone, lineId, at }) => phone && at > since && !others.has(lineId) && !closed.includes(id),
  )
  const reached = useReachedAt([...new Set(begun.map(({ phone }) => phone))].toSorted(), since)
  return {
    rows: reached.loading ? [] : stillOpen(begun, reached.reachedAt),
    loading: texts.loading || reached.loading,
  }
}
