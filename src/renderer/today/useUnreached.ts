/*
 * Gathers the texts that failed to reach people and turns them into three lists: refused texts,
 * absences with people to call, and paused group texts. Refused texts have a load of their own;
 * the other two lists are cut from the same group texts. What is done is kept in two ways: the
 * bridge is told about refused texts, while finished absences are remembered in a local store of
 * ids.
 */
import { useStore } from '#renderer/data/kept/createStore.ts'
import { storedValue } from '#renderer/data/kept/storedValue.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { hasStarted } from '#renderer/messages/group/groupTextWords.ts'
import { GROUP_TEXTS } from '#renderer/messages/group/useGroupTexts.ts'
import { callCount, foundCalls } from '#renderer/messages/group/whoToCall.ts'
import { linesOfOthers } from '#shared/lines/lines.ts'
import { isAbsence } from '#shared/messages/bulkTexts.ts'
import type { UnreachedByText } from '#shared/messages/messages.ts'
import { DAY_MS, MINUTE_MS } from '#shared/time/day.ts'
import { textsIn } from '#shared/values/read.ts'
import { useNow } from '#ui/useNow.ts'

const NONE: UnreachedByText[] = []

/**
 * Counted back from the current time to send_at, or to created_at without one: a sending of 13
 * days ago is listed, one of 21 days ago isn't.
 */
const LISTED_MS = 14 * DAY_MS

/** The ids of group texts. */
const doneIds = storedValue('kivo.today.leftOutDone', textsIn, { outlivesSignOut: true })

export type Unreached = ReturnType<typeof useUnreached>

/** Texts that didn't reach everybody, and whom to call about closed days and clinicians who are out. */
export function useUnreached({ admin, knownLines }: Pick<ShellProps, 'admin' | 'knownLines'>) {
  const refused = useLoad({
    key: ['today', 'unreached'],
    load: () => window.kivo.messages.unreachedByTexts(),
    live: { signals: ['sms', 'people'], pollMs: false },
  })
  // Polled every five minutes, unlike the refused texts, which turn polling off and reload on
  // signals.
  const groupTexts = useLoad({ ...GROUP_TEXTS, live: { pollMs: 5 * MINUTE_MS }, freshMs: MINUTE_MS })
  const found = useStore(foundCalls)
  const done = useStore(doneIds)
  const now = useNow().getTime()
  const others = linesOfOthers(knownLines, admin)
  // Both lists are empty while nothing has loaded and also when group texts aren't available.
  const items = groupTexts.data?.available ? groupTexts.data.items : []
  return {
    refused: (refused.data ?? NONE).filter(({ line_id }) => !others.has(line_id)),
    absences: items
      .filter((item) => isAbsence(item.moment) && hasStarted(item) && !done.includes(item.id))
      .filter(({ send_at, created_at }) => Date.parse(send_at ?? created_at ?? '') > now - LISTED_MS)
      .map((item) => ({ item, toCall: callCount(item, found[item.id]) }))
      .filter(({ toCall }) => toCall > 0),
    /** Nobody else gets these until somebody resumes them. */
    paused: items.filter(({ status, remaining }) => status === 'paused' && remaining > 0),
    loading: refused.loading || groupTexts.loading,
    failed: [refused, groupTexts].some(({ failed, stale }) => failed || stale),
    // The reload has to come after the bridge has marked the texts, or the same rows could come
    // back. If marking fails, the error goes to the caller and nothing is reloaded.
    markRefusedDone: async ({ ids }: UnreachedByText) => {
      await window.kivo.messages.markTextsDone(ids)
      await refused.reload()
    },
    // Needs no reload: the hook reads this store, so the row goes on the next render.
    markAbsenceDone: (id: string) => doneIds.set((ids) => [...ids, id]),
  }
}
