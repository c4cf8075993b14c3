/*
 * Ties the chats to what happens elsewhere: signals, line syncs, and requests to close the chats
 * of a line. For a signal, run does the work in the chat service, while event describes the same
 * frame by type and ids, without any message content. Importing the module is what registers all
 * of this.
 */
import { closeSecureChats } from '#main/core/lateBound.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { onLineSync } from '#main/lines/feed/feedSteps.ts'
import { idIn, type SignalMessage } from '#main/lines/signal/signalRecords.ts'
import { onSignal } from '#main/lines/signal/signalRegistry.ts'
import { listOf } from '#shared/values/read.ts'

import { loadSecureChat } from './secureChatIpc.ts'

closeSecureChats.bind(async (lineId) => (await loadSecureChat()).closeSessionsOf(lineId))

const chatOf = ({ session_id }: SignalMessage) => idIn(session_id)

onSignal('secure-chat:message', {
  run: async (frame) => {
    const service = await loadSecureChat()
    // Without a usable session id the message can't be placed in a chat, so a general catch-up
    // takes its place.
    return chatOf(frame) ? service.handleIncomingMessage(frame) : service.catchUp()
  },
  event: (frame) => ({
    type: 'secure-chat:message',
    sessionId: chatOf(frame),
    messageId: idIn(frame.message_id),
  }),
})
onSignal('secure-chat:read', {
  run: async (frame) => {
    if (chatOf(frame)) (await loadSecureChat()).handleReadReceipt(frame)
    return true
  },
  // An id that idIn turns down is dropped, since flatMap flattens the empty array away.
  event: (frame) => ({
    type: 'secure-chat:read',
    sessionId: chatOf(frame),
    messageIds: listOf(frame.message_ids).flatMap((id) => idIn(id) ?? []),
  }),
})
onSignal('secure-chat:session-closed', {
  run: async (frame) => {
    const sessionId = chatOf(frame)
    if (sessionId) (await loadSecureChat()).handleSessionClosed(sessionId)
    return true
  },
  event: (frame) => ({ type: 'secure-chat:session-closed', sessionId: chatOf(frame) }),
})
// There is no run here, so joining is reported without a call to the chat service.
onSignal('secure-chat:session-joined', {
  event: (frame) => ({ type: 'secure-chat:session-joined', sessionId: chatOf(frame) }),
})

// Feeds are also read at each unlock, and every minute while the socket is down. They don't wait for the chats.
onLineSync('after', 'secure_chat_catch_up_failed', (lineId) => {
  // Nobody awaits this promise, so it needs its own catch, or a failure would be an unhandled
  // rejection.
  if (lineId)
    void loadSecureChat()
      .then((service) => service.catchUpLine(lineId))
      .catch(warnOf(logger.warn, 'secure_chat_catch_up_failed'))
})
