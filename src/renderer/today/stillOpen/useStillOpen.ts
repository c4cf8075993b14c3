import { usePastOwners } from '#renderer/data/clients/usePastOwners.ts'
import { useStore } from '#renderer/data/kept/createStore.ts'
import { storedValue } from '#renderer/data/kept/storedValue.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { useSecureChats } from '#renderer/messages/secure/useSecureChats.ts'
import { begunItems, stillOpen, type OpenItem } from '#renderer/messages/stillOpen.ts'
import { quotedTexts } from '#renderer/today/needYou/needYouWords.ts'
import { useRecentCalls } from '#renderer/today/recentCalls.ts'
import { phoneKey, samePhone } from '#shared/clients/phone.ts'
import { phoneNowOf } from '#shared/clients/phoneOwners.ts'
import { linesOfOthers } from '#shared/lines/lines.ts'
import { groupBy } from '#shared/values/groupBy.ts'
import { textsIn } from '#shared/values/read.ts'

import { useOpenSince } from './useOpenSince.ts'

const MOST_CLOSED = 200

const closedIds = storedValue('kivo.today.closed', textsIn)

/** No answer is needed. */
export function closeItem({ kind, lineId, id }: OpenItem): void {
  const { calls, messages } = window.kivo
  closedIds.set((ids) => [...ids, id].slice(-MOST_CLOSED))
  void (kind === 'text' || kind === 'secure' ? messages.markTextsDone([id]) : calls.markDone(lineId, id)).catch(
    reportError,
  )
}

/** Clients whom somebody began to deal with, and nobody has answered since, less those who stand further up. */
export function useStillOpen(
  { admin, knownLines }: Pick<ShellProps, 'admin' | 'knownLines'>,
  now: number,
  rowsAbove: readonly { phone: string }[],
) {
  const since = useOpenSince(now)
  const { data: calls = [] } = useRecentCalls()
  const { data: openedTexts = [] } = useLoad({
    key: ['today', 'openedTexts', since],
    load: () => window.kivo.messages.openedSince(since),
    live: { signals: ['sms', 'calls', 'people'], pollMs: false },
  })
  const { sessions } = useSecureChats(knownLines)
  const owners = usePastOwners()
  const others = linesOfOthers(knownLines, admin)
  const closed = useStore(closedIds)
  const begun = [
    ...begunItems(calls, since),
    ...openedTexts.map(({ id, phone, line_id, created_at, texts }) => ({
      id,
      phone,
      lineId: line_id,
      at: created_at,
      kind: 'text' as const,
      words: quotedTexts(texts, created_at),
    })),
    // A chat with something new stands further up.
    ...sessions.flatMap(({ session_id, line_id, patient_phone, unread_count, missed_by_client, unanswered }) =>
      unanswered && unread_count === 0 && !missed_by_client && unanswered.readAt > since
        ? {
            id: unanswered.id,
            phone: patient_phone ?? '',
            lineId: line_id,
            at: unanswered.at,
            kind: 'secure' as const,
            chatId: session_id,
            answerUnread: unanswered.answerUnread,
          }
        : [],
    ),
  ].filter(({ id, lineId }) => !others.has(lineId) && !closed.includes(id))
  /** Whoever has given the number up since is answered at another. */
  const phonesOf = ({ phone, at }: OpenItem) => [phone, phoneNowOf(owners, phone, at)].filter(Boolean)
  // A call says itself whether a talk has ended the wait.
  const asked = begun.map((item: OpenItem) => {
    const { id, lineId, at, heardAt } = item
    return { id, lineId, phones: phonesOf(item), at, heardAt }
  })
  const { data: answered = {} } = useLoad({
    key: ['today', 'answered', asked],
    load: () => window.kivo.messages.answered(asked),
    enabled: asked.length > 0,
    keepPrevious: true,
    live: { signals: ['sms', 'calls', 'people'], pollMs: false },
  })
  /** What is private is answered in a secure chat, where their answer counts. */
  const wasInvited = (item: OpenItem) =>
    sessions.some(
      ({ patient_phone, led_nowhere, created_at }) =>
        !led_nowhere &&
        created_at > (item.heardAt ?? item.at) &&
        phonesOf(item).some((phone) => samePhone(patient_phone, phone)),
    )
  const open = stillOpen(begun.filter((item) => answered[item.id] === false && !wasInvited(item)))
  const above = groupBy(rowsAbove, (row) => phoneKey(row.phone))
  const isAbove = (phone: string) => above.get(phoneKey(phone))?.some((row) => samePhone(row.phone, phone)) === true
  return open.filter(({ phone }) => !isAbove(phone))
}
