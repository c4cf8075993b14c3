import { useEffect, useEffectEvent } from 'react'

import { useStore } from '#renderer/data/kept/createStore.ts'
import { createDraftStore } from '#renderer/data/saving/drafts.ts'
import { isSent, type SecureChatMessage } from '#shared/messages/secureChat.ts'

interface Draft {
  text: string
  /** A send of this text that isn't known to have arrived. */
  unsent?: { messageId: string; typed: string }
}

/** By session id. In memory only, and outside the pane, so that a look at another chat loses nothing. */
const drafts = createDraftStore<Record<string, Draft>>({})

/** Takes along what was written elsewhere. */
export const beginSecureDraft = (sessionId: string, text: string): void =>
  drafts.set((all) => ({ ...all, [sessionId]: { text } }))

export function useSecureDraft(sessionId: string, messages: SecureChatMessage[]) {
  const draft = useStore(drafts, (all) => all[sessionId])
  const change = (next: (current: Draft) => Draft) =>
    drafts.set((all) => ({ ...all, [sessionId]: next(all[sessionId] ?? { text: '' }) }))

  /** What was typed after the send stays. */
  const remove = (typed: string) =>
    change(({ text }) => ({ text: text.startsWith(typed) ? text.slice(typed.length).trimStart() : text }))

  // Once the thread shows the message as sent, pressing Send again would send it a second time.
  const unsent = draft?.unsent
  const arrived = messages.some(({ message_id, status }) => message_id === unsent?.messageId && isSent(status))
  const settle = useEffectEvent(() => change(({ text }) => ({ text: text === unsent?.typed ? '' : text })))
  useEffect(() => {
    if (arrived) settle()
  }, [arrived])

  return {
    text: draft?.text ?? '',
    set: (text: string) => change((current) => ({ ...current, text })),
    remove,
    removeOnceSent: (messageId: string, typed: string) =>
      change((current) => ({ ...current, unsent: { messageId, typed } })),
  }
}
