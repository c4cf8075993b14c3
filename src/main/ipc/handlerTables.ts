import { accountHandlers } from '#main/account/accountIpc.ts'
import { contactHandlers } from '#main/contacts/contactsIpc.ts'
import { coreHandlers } from '#main/core/coreIpc.ts'
import { keyHandlers } from '#main/keys/keysIpc.ts'
import { legalHandlers } from '#main/legal/legalIpc.ts'
import { feedHandlers } from '#main/lines/feed/feedIpc.ts'
import { lineControlHandlers } from '#main/lines/lineControlsIpc.ts'
import { lineHandlers } from '#main/lines/linesIpc.ts'
import { userHandlers } from '#main/lines/usersIpc.ts'
import { messageHandlers } from '#main/messages/messagesIpc.ts'
import { signInHandlers } from '#main/signIn/signInIpc.ts'
import type { Sender } from '#shell/api.ts'

/** One line a feature. A channel that no table names answers NOT_BUILT. */
export const handlerTables: Readonly<Record<string, (argument: never, from: Sender) => unknown>>[] = [
  coreHandlers,
  signInHandlers,
  keyHandlers,
  accountHandlers,
  legalHandlers,
  contactHandlers,
  lineHandlers,
  lineControlHandlers,
  userHandlers,
  feedHandlers,
  messageHandlers,
]
