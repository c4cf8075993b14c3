import { useDeferredValue, useState } from 'react'

import { useContactNames } from '#renderer/data/clients/useContactNames.ts'

import type { Conversations } from './useConversations.ts'

/** Contact names by phone. Thousands of numbers take a while to sort, so they are gathered only when one is new. */
export function useConversationNames(conversations: Conversations): Record<string, string> {
  const [asked, setAsked] = useState(() => ({ of: conversations, phones: phonesOf(conversations) }))
  if (asked.of !== conversations) {
    const hasNew = [...conversations.keys()].some((id) => !asked.of.has(id))
    setAsked({ of: conversations, phones: hasNew ? phonesOf(conversations) : asked.phones })
  }
  return useContactNames(useDeferredValue(asked.phones))
}

const phonesOf = (conversations: Conversations) => [...conversations.values()].map((one) => one.contact_phone)
