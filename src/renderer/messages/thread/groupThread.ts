import type { DecryptedMessage } from '#shared/messages/messages.ts'
import { chatRuns, type RunEntry } from '#ui/chat/chatRuns.ts'

import { isNotSent } from './threadWords.ts'

const isScheduled = ({ status }: DecryptedMessage) => status === 'scheduled'

/** Oldest first, with the scheduled texts last, in the order in which they will go out. */
export function threadOrder(messages: readonly DecryptedMessage[]): DecryptedMessage[] {
  const scheduled = messages.filter(isScheduled).sort((one, other) => (one.send_at ?? 0) - (other.send_at ?? 0))
  return [...messages.filter((message) => !isScheduled(message)), ...scheduled]
}

/** A scheduled or failed text stands alone, and a scheduled one opens no day. */
export function groupThread(messages: readonly DecryptedMessage[]): RunEntry<DecryptedMessage>[] {
  const speaker = (message: DecryptedMessage) =>
    isScheduled(message) || isNotSent(message.status) ? message : message.direction
  return chatRuns(messages, speaker, (message) => message.created_at).map((row) =>
    isScheduled(row.item) ? { ...row, newDay: false } : row,
  )
}
