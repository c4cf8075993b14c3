import { decoded } from '#renderer/frame/shell/resolveNavPath.ts'
import { isConversationId } from '#shared/messages/messages.ts'

/** What a path of the Messages page asks to be opened: one of these. */
export interface MessagesAddress {
  initialConversationId?: string
  initialPhone?: string
  /** The line to text that number from. */
  initialLineId?: string
  initialSecureChatId?: string
  initialGroupTextId?: string
}

export function messagesAddress(address: string): MessagesAddress {
  const [path = '', query] = address.split('?')
  const [, secure, group, asked] =
    /^\/messages\/(?:secure\/(.+)|group\/(.+)|(.+))$/.exec(path)?.map((part) => part && decoded(part)) ?? []
  if (secure) return { initialSecureChatId: secure }
  if (group) return { initialGroupTextId: group }
  if (!asked) return {}
  if (isConversationId(asked)) return { initialConversationId: asked }
  const initialLineId = new URLSearchParams(query).get('line')
  return { initialPhone: asked, ...(initialLineId && { initialLineId }) }
}
