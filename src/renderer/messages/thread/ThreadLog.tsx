/*
 * Joins the stored texts with the one under way, groups them into rows and draws them in two
 * steps: the newest and unread first, the rest a moment later. It also marks where the number
 * passed from one owner to the next. Values that all rows need are gathered in one memoised
 * object, so that rows which didn't change needn't be drawn again.
 */
import { startTransition, useEffect, useMemo, useState } from 'react'

import { usePastOwners } from '#renderer/data/clients/usePastOwners.ts'
import { useStore } from '#renderer/data/kept/createStore.ts'
import { useFeeds } from '#renderer/data/practice/useFeeds.ts'
import { ShowOlder } from '#renderer/data/reading/ShowOlder.tsx'
import { lastOwnerOf } from '#shared/clients/phoneOwners.ts'
import type { DecryptedMessage } from '#shared/messages/messages.ts'
import { shortDate } from '#shared/time/day.ts'
import { possessive } from '#shared/values/words.ts'
import { ChatChip } from '#ui/chat/ChatChip.tsx'
import { ChatLog } from '#ui/chat/ChatLog.tsx'
import type { RunEntry } from '#ui/chat/chatRuns.ts'
import { loadErrorCopy } from '#ui/states/stateCopy.ts'
import { useNow } from '#ui/useNow.ts'

import type { ThreadContext } from './captionOf.tsx'
import { groupThread, threadOrder } from './groupThread.ts'
import { outbox, withSending } from './outbox.ts'
import { TextRow } from './TextRow.tsx'

/** Enough to fill most windows. They are drawn first, with all that are unread. */
const FIRST_ROWS = 12
/** Until then they have been painted, and whatever came meanwhile has had its turn. */
const OLDER_AFTER_MS = 50
/** A picture is as tall as several texts, and takes longer to draw. */
const ROWS_OF_PICTURE = 6

/**
 * Picks the rows for the first drawing. With a picture as the newest and plain texts before it, 12
 * - 6 leaves room for six more, so seven rows are drawn.
 */
function newestRows(rows: RunEntry<DecryptedMessage>[]) {
  let room = FIRST_ROWS
  // Relies on going from the end to the start, as `room` shrinks with each row. It gives -1 if all
  // rows fit.
  const from = rows.findLastIndex(({ item }) => {
    room -= item.attachments_count > 0 ? ROWS_OF_PICTURE : 1
    return room <= 0
  })
  // The oldest unread row pulls the start back. Of 30 plain rows the last 12 begin at 18, but with
  // an unread one at 10 the drawing starts there. `Math.max` turns -1 into 0, which means all
  // rows.
  const unread = rows.findIndex(({ item }) => item.status === 'new')
  return rows.slice(Math.max(unread < 0 ? from : Math.min(from, unread), 0))
}

export interface ThreadLogProps extends Pick<ThreadContext, 'name' | 'refused' | 'lineGone' | 'actions'> {
  conversationId: string
  phone: string
  saved: boolean
  messages: DecryptedMessage[]
  /** Null when all that are stored here are shown. */
  showOlder: (() => Promise<void>) | null
  onAtEnd: (isAtEnd: boolean) => void
}

export function ThreadLog({
  conversationId,
  phone,
  messages,
  showOlder,
  onAtEnd,
  name,
  saved,
  refused,
  lineGone,
  actions,
}: ThreadLogProps) {
  const sending = useStore(outbox, (all) => all[conversationId])
  const shown = useMemo(() => withSending(messages, sending), [messages, sending])
  const rows = useMemo(() => groupThread(threadOrder(shown)), [shown])
  const [isWhole, setWhole] = useState(false)
  // The transition lets input interrupt the drawing of the older rows. It happens once per mount,
  // and leaving before then cancels the timer.
  useEffect(() => {
    const timer = window.setTimeout(() => startTransition(() => setWhole(true)), OLDER_AFTER_MS)
    return () => window.clearTimeout(timer)
  }, [])
  // A number and not a Date, so that the memo below compares it by value.
  const today = useNow('day').getTime()
  // Looks at the stored texts, so a first text still under way doesn't make a stranger known.
  const known = saved || messages.some(({ direction }) => direction === 'outbound')
  // A new object here would make each memoised row draw again.
  const thread = useMemo(
    () => ({ name, known, refused, lineGone, today, actions }),
    [name, known, refused, lineGone, today, actions],
  )
  const owner = lastOwnerOf(usePastOwners(), phone)
  // With a handover at 5 and texts from 4 and 6, the chip goes before the one from 6. If the very
  // first row is already later there is nothing to divide, and if none is later the chip goes to
  // the end.
  const firstSince = owner && rows.find(({ item }) => item.created_at >= owner.until)
  const handedOver = owner && rows.length > 0 && firstSince !== rows[0] && (
    <ChatChip key="owner">
      Until {shortDate(owner.until, today)}, this was {possessive(owner.name || 'someone else')} number
    </ChatChip>
  )
  const { readsHistory } = useFeeds()
  // Scheduled texts are passed over, as they haven't been sent. Below, the comparison with
  // `sending.bubble` is by object, so it holds only while the text under way is the newest.
  const newest = shown.findLast(({ status }) => status !== 'scheduled')

  // The button for older texts waits until all loaded rows are drawn. "No texts" isn't claimed
  // while the history is still being read.
  return (
    <ChatLog
      label={`Texts with ${name}`}
      newestKey={newest?.id}
      newestIsOwn={!!sending && newest === sending.bubble}
      onAtEnd={onAtEnd}
    >
      {rows.length === 0 && !readsHistory && <ChatChip>No texts with {name} yet.</ChatChip>}
      {readsHistory && !showOlder && <ChatChip>{loadErrorCopy('texts').filling}</ChatChip>}
      {isWhole && showOlder && <ShowOlder what="texts" load={showOlder} />}
      {(isWhole ? rows : newestRows(rows)).flatMap((row) => [
        row === firstSince && handedOver,
        <TextRow key={row.item.id} {...row} thread={thread} />,
      ])}
      {!firstSince && handedOver}
    </ChatLog>
  )
}
