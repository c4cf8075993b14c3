import { createRetries } from '#main/core/async/retries.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { onLineSync } from '#main/lines/feed/feedSteps.ts'
import { signalOpened } from '#main/lines/signal/signalClient.ts'
import { onSignal } from '#main/lines/signal/signalWork.ts'
import { textOf } from '#shared/read.ts'

import { loadSecureChat } from './secureChatIpc.ts'

type Service = Awaited<ReturnType<typeof loadSecureChat>>

const withService = (failure: string, work: (service: Service) => unknown) =>
  loadSecureChat().then(work).catch(warnOf(logger.warn, failure))

const catchUp = createRetries(async () => (await loadSecureChat()).catchUp(), sessionEpoch.guard)

onSignal('secure-chat:message', (frame) =>
  withService('secure_chat_message_failed', async (service) => {
    if (!(await service.handleIncomingMessage(frame))) catchUp()
  }),
)
onSignal('secure-chat:read', (frame) =>
  withService('secure_chat_receipt_failed', (service) => service.handleReadReceipt(frame)),
)
onSignal('secure-chat:session-closed', (frame) =>
  withService('secure_chat_close_failed', (service) => service.handleSessionClosed(textOf(frame.session_id))),
)

signalOpened.add(catchUp)
// Feeds are also read at each unlock, and every minute while the socket is down. They don't wait for the chats.
onLineSync('after', 'secure_chat_catch_up_failed', (lineId) => {
  if (lineId) void withService('secure_chat_catch_up_failed', (service) => service.catchUpLine(lineId))
})
