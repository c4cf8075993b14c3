import { decoded } from '#renderer/frame/shell/resolveNavPath.ts'
import { isConversationId } from '#shared/messages.ts'

/** What a path of the Messages page asks to be opened: one of these. */
export interface MessagesAddress {
  initialConversationId?: string
  initialPhone?: string
  initialSecureChatId?: string
}

export function messagesAddress(path: string): MessagesAddress {
  const [, secure, asked] = /^\/messages\/(?:secure\/(.+)|(.+))$/.exec(path)?.map((part) => part && decoded(part)) ?? []
  if (secure) return { initialSecureChatId: secure }
  if (!asked) return {}
  return isConversationId(asked) ? { initialConversationId: asked } : { initialPhone: asked }
}
