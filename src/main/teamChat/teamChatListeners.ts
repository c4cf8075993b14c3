import { kivoConfig } from '#main/core/kivoConfig.ts'
import { syncTeamChat } from '#main/core/lateBound.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { practiceKeys } from '#main/keys/keysService.ts'
import { onLineSync } from '#main/lines/feed/feedSteps.ts'
import { signalOpened } from '#main/lines/signal/signalClient.ts'
import { onSignal } from '#main/lines/signal/signalWork.ts'
import { textOrNull } from '#shared/read.ts'

import { loadTeamMessages } from './lineOnly/teamMessagesIpc.ts'
import { loadTeamChat } from './teamChatIpc.ts'

const sync = async () => (await loadTeamChat()).sync()
const quietly = (work: Promise<unknown>) => void work.catch(warnOf(logger.warn, 'team_chat_sync_failed'))

syncTeamChat.bind(sync)

if (kivoConfig.practiceScope) {
  onSignal('team_message', sync)
  onSignal('team_message_deleted', async ({ envelope_id }) => {
    const messageId = textOrNull(envelope_id)
    if (messageId) (await loadTeamChat()).forget(messageId)
    else await sync()
  })
  // After a start and after each gap of the socket.
  signalOpened.add(() => quietly(loadTeamChat().then((teamChat) => teamChat.keepCatchingUp())))
  // Messages that waited for a key can be read now.
  practiceKeys.onChange(() => quietly(sync()))
} else {
  onSignal('team_message_deleted', async ({ envelope_id }) => {
    const messageId = textOrNull(envelope_id)
    if (messageId) (await loadTeamMessages()).forget(messageId)
  })
  onLineSync('after', 'line_team_sync_failed', (lineId) => {
    if (lineId) quietly(loadTeamMessages().then((teamMessages) => teamMessages.sync(lineId)))
  })
}
