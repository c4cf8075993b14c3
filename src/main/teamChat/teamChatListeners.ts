/*
 * Ties signals, opened keys and line syncs to the team messages. The practiceScope setting decides
 * once, at load, between the whole team chat and the messages of single lines. The chat modules
 * themselves are loaded when an event needs them.
 */
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { onKeysOpened } from '#main/keys/keysOpened.ts'
import { onLineSync } from '#main/lines/feed/feedSteps.ts'
import { eventOfLine } from '#main/lines/signal/signalRecords.ts'
import { kindOf, onSignal } from '#main/lines/signal/signalRegistry.ts'
import { textOrNull } from '#shared/values/read.ts'

import { loadTeamMessages } from './lineOnly/teamMessagesIpc.ts'
import { loadTeamChat } from './teamChatIpc.ts'

/** Repeats by itself what it can't finish. */
async function sync(): Promise<boolean> {
  await (await loadTeamChat()).sync()
  return true
}
/**
 * For work that nobody waits for: a failure becomes a logged warning and not an unhandled
 * rejection.
 */
const quietly = (work: Promise<unknown>) => void work.catch(warnOf(logger.warn, 'team_chat_sync_failed'))

if (kivoConfig.practiceScope) {
  onSignal(['team_message', 'team_message_deleted'], {
    run: async (frame) => {
      const teamChat = await loadTeamChat()
      const messageId = textOrNull(frame.envelope_id)
      // A deletion that names its message needs no request. One without an id doesn't tell what is
      // gone, so catchUp compares with the service, and its false is passed on as unfinished.
      if (kindOf(frame) === 'team_message') await teamChat.sync()
      else if (messageId) teamChat.forget(messageId)
      else return teamChat.catchUp()
      return true
    },
    event: eventOfLine('team-messages'),
  })
  // Messages that waited for a key can be read now.
  onKeysOpened('practice', 'team_chat_sync_failed', sync)
  // A computer that starts afresh has its keys before it knows its lines, whose messages would stay away.
  onLineSync('last', 'team_chat_sync_failed', sync)
} else {
  const event = eventOfLine('team-messages')
  onSignal('team_message', { ofLine: true, event })
  onSignal('team_message_deleted', {
    run: async ({ envelope_id }) => {
      const messageId = textOrNull(envelope_id)
      const teamMessages = await loadTeamMessages()
      if (messageId) teamMessages.forget(messageId)
      else teamMessages.lookForDeleted()
      return true
    },
    ofLine: true,
    event,
  })
  onLineSync('after', 'line_team_sync_failed', (lineId) => {
    // Not awaited, so the line's own sync isn't held up by its team messages.
    if (lineId) quietly(loadTeamMessages().then((teamMessages) => teamMessages.sync(lineId)))
  })
}
