import { markCallDone } from '#renderer/data/kept/markCallDone.ts'
import { markNeedYouStale } from '#renderer/data/kept/markNeedYouStale.ts'
import { markVisitorDone } from '#renderer/messages/website/useWebChats.ts'

import type { NeedYouRow } from './needYouRow.ts'
import { QUOTED } from './needYouWords.ts'

export interface NeedYouDoneAction {
  id: 'callback' | 'journey' | 'message' | 'missed' | 'optout' | 'visitor'
  label: string
  /** Rejects with the sentence to show. */
  run: () => Promise<void>
}

const action = (id: NeedYouDoneAction['id'], run: NeedYouDoneAction['run']) => ({ id, label: 'Marked done', run })

function throwUnlessOk(result: { ok: true } | { ok: false; error: string }): void {
  if (!result.ok) throw new Error(result.error)
}

/**
 * Null for rows that only an answer settles: crisis calls and secure chats. Also while nobody here can see who called: the
 * mark would take a client whom nobody served from everybody's list.
 */
export function doneActionFor({
  kind,
  callback,
  journey,
  optOut,
  message,
  visitor,
  shut,
  doneCalls = [],
}: NeedYouRow): NeedYouDoneAction | null {
  const { kivo } = window
  if (shut) return null
  // Of several texts, or a long one, the row may hide some. Whoever opens the conversation reads it all, and that settles it.
  const isHidden = message && (message.unread > 1 || message.texts.some(({ body }) => body.length > QUOTED))
  if (kind === 'message' && isHidden) return null
  if (kind === 'message' && message)
    return action(kind, async () => {
      for (const { conversationId, until } of message.all)
        await kivo.conversations.markRead(conversationId, until, true)
    })
  // Without a message, what they wrote stands only in their chat.
  if (kind === 'visitor' && visitor?.message)
    return action(kind, async () => {
      for (const id of visitor.allIds) await markVisitorDone(id, true)
    })
  if (kind === 'callback' && callback)
    return action(kind, async () => {
      for (const id of callback.allIds) await kivo.callbacks.markDone(id)
    })
  if (kind === 'journey' && journey)
    return action(kind, async () => throwUnlessOk(await kivo.clientJourney.markDone(journey.id)))
  if (kind === 'optout' && optOut)
    return action(kind, async () => {
      await kivo.messages.markOptOutHandled([optOut.messageId])
      // "Still open" may hold the same text.
      markNeedYouStale()
    })
  if (kind !== 'missed' || doneCalls.length === 0) return null
  return action(kind, async () => {
    for (const call of doneCalls) throwUnlessOk(await markCallDone(call))
  })
}
