import { textOf } from '#shared/values/read.ts'

import { createReceivePhotos, type ReceivePhotosDeps } from './photos/receivePhotosCore.ts'
import { createSendPhotos, type SendPhotosDeps } from './photos/sendPhotosCore.ts'
import { createSecureDelivery } from './secureDeliveryCore.ts'
import { createSecureHistory, type SecureHistoryDeps } from './secureHistoryCore.ts'
import { createSecureMessages } from './secureMessagesCore.ts'
import { createSecureSessions, type SecureSessionsDeps } from './secureSessionsCore.ts'
import { createSessionKeys, type SessionKeysDeps } from './sessionKeysCore.ts'

export type SecureChatDeps = SessionKeysDeps &
  SecureHistoryDeps &
  SecureSessionsDeps &
  SendPhotosDeps &
  ReceivePhotosDeps

/**
 * End-to-end encrypted chats with clients. Each has a key of its own: the client gets it in the fragment of the invite
 * link, and the server keeps a copy sealed to the line, so that every computer on that line can read the chat.
 */
export function createSecureChat(deps: SecureChatDeps) {
  const keys = createSessionKeys(deps)
  const history = createSecureHistory(deps, keys)
  const delivery = createSecureDelivery(deps, history)
  const { clear: clearSessions, ...sessions } = createSecureSessions(deps, { keys, history, delivery })
  const { clear: clearPhotos, prefetchImages, ...photos } = createReceivePhotos(deps, keys)

  return {
    ...sessions,
    ...photos,
    ...createSendPhotos(deps, keys, delivery),
    ...createSecureMessages(deps, { keys, history, delivery, prefetchImages }),
    handleReadReceipt: history.handleReadReceipt,
    /** False when the message has to be read from the chat's history, because the service couldn't be reached. */
    async handleIncomingMessage(frame: Record<string, unknown>): Promise<boolean> {
      const sessionId = textOf(frame.session_id)
      const payload = await history.handleIncomingMessage(frame)
      if (payload?.image) void prefetchImages(sessionId)
      return payload !== null || !keys.isUnreached(sessionId)
    },
    clearCaches: (): void => {
      for (const clear of [keys.clear, history.clear, clearSessions, clearPhotos]) clear()
    },
  }
}
