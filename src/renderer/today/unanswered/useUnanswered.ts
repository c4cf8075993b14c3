/*
 * Gathers texts that were read and voicemails that were heard into one list of items, and keeps
 * those whose phone nobody has reached since. The phones in that list go to `useReachedAt`, and
 * `unansweredOf` compares its answer with the items. What somebody dismissed through
 * `needsNoAnswer` is in a stored list of ids, which is applied last, to the finished rows.
 */
import { useStore } from '#renderer/data/createStore.ts'
import { storedValue } from '#renderer/data/storedValue.ts'
import { useLoad } from '#renderer/data/useLoad.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { useReachedAt } from '#renderer/messages/useReachedAt.ts'
import { useRecentCalls, useRecentVoicemails } from '#renderer/today/recentCalls.ts'
import { addDays, startOfDay } from '#shared/day.ts'
import { linesOfOthers } from '#shared/lines.ts'
import { textsIn } from '#shared/read.ts'

import { unansweredOf, type HeardItem } from './unanswered.ts'

/** What was read on a Friday afternoon is still there on Monday. */
const DAYS = 3
const MOST_DISMISSED = 200

const dismissed = storedValue('kivo.today.needsNoAnswer', textsIn)

/**
 * Ids are appended, so the slice keeps the newest: with 200 stored, one more pushes out the
 * oldest.
 */
export const needsNoAnswer = (id: string) => dismissed.set((ids) => [...ids, id].slice(-MOST_DISMISSED))

/** Clients whose text was read, or whose voicemail was heard, and whom nobody has answered since. */
export function useUnanswered({ admin, knownLines }: Pick<ShellProps, 'admin' | 'knownLines'>, now: number) {
  // Counted from the start of the day, so that the load's key stays the same while `now` moves on
  // within that day.
  const since = addDays(startOfDay(now), -DAYS)
  const texts = useLoad({
    key: ['today', 'readTexts', since],
    load: () => window.kivo.messages.listRead(since),
    live: { signals: ['sms'], pageEvents: ['kivo:need-you-stale'] },
  })
  const { data: calls = [] } = useRecentCalls()
  const { data: voicemails = [] } = useRecentVoicemails()

  // Ids of calls that were marked done. A voicemail that belongs to one is left out below, even if
  // nobody called back.
  const marked = new Set(calls.flatMap(({ id, done_at }) => (done_at === null ? [] : id)))
  const others = linesOfOthers(knownLines, admin)
  const seen = useStore(dismissed)
  const items: HeardItem[] = [
    ...(texts.data ?? []).map(
      ({ id, contact_phone: phone, line_id: lineId, created_at: at, body, conversation_id }) => ({
        id,
        phone,
        lineId,
        at,
        text: body,
        conversationId: conversation_id,
      }),
    ),
    ...voicemails
      .filter(({ listened_at, call_id }) => listened_at !== null && !marked.has(call_id))
      .map(({ id, call_id: callId, from_number: phone, line_id: lineId, created_at: at }) => ({
        id,
        phone,
        lineId,
        at,
        callId,
      })),
  ].filter(({ phone, lineId, at }) => phone && at > since && !others.has(lineId))

  const phones = [...new Set(items.map(({ phone }) => phone))].toSorted()
  const reached = useReachedAt(phones, since)
  // Without the contacts, people who were answered long ago would be listed for a moment.
  const rows = reached.loading ? [] : unansweredOf(items, reached.reachedAt)
  return { rows: rows.filter(({ id }) => !seen.includes(id)), loading: texts.loading || reached.loading }
}
