import type { HandlersOf } from '#main/ipc/handlers.ts'
import type { teamChat } from '#shared/ipcChannels/teamChat.ts'
import { listOf, numberOrNull, recordOf, textOf, textsIn } from '#shared/read.ts'
import { MAX_CARDS, MAX_FILES, type TeamChatCard } from '#shared/teamChat.ts'

export const loadTeamChat = async () => (await import('./teamChatService.ts')).teamChat

const MOST_MENTIONS = 20
const LATEST_MESSAGES = 200

export const teamChatHandlers: HandlersOf<{ teamChat: typeof teamChat }> = {
  TEAMCHAT_STATE: async () => (await loadTeamChat()).state(),
  TEAMCHAT_OVERVIEW: async () => (await loadTeamChat()).overview(),
  TEAMCHAT_MESSAGES: async ({ thread, limit }) =>
    (await loadTeamChat()).messages(textOf(thread), numberOrNull(limit) || LATEST_MESSAGES),
  TEAMCHAT_PEOPLE: async ({ thread }) => (await loadTeamChat()).people(textOf(thread)),
  TEAMCHAT_PICK_FILES: async () => (await loadTeamChat()).pickFiles(),
  TEAMCHAT_SEND: async ({ thread, msg }) => {
    const { body, mentions, files, cards } = recordOf(msg)
    return (await loadTeamChat()).send(textOf(thread), {
      body: textOf(body),
      mentions: textsIn(mentions).slice(0, MOST_MENTIONS),
      files: textsIn(files).slice(0, MAX_FILES),
      // Whoever receives a card reads only the fields that it should have.
      cards: listOf(cards).slice(0, MAX_CARDS) as TeamChatCard[],
    })
  },
  TEAMCHAT_IMAGE: async ({ messageId, blobId }) => (await loadTeamChat()).image(textOf(messageId), textOf(blobId)),
  TEAMCHAT_SAVE_FILE: async ({ messageId, blobId }) =>
    (await loadTeamChat()).saveFile(textOf(messageId), textOf(blobId)),
  TEAMCHAT_MARK_READ: async ({ thread, at }) =>
    (await loadTeamChat()).markRead(textOf(thread), numberOrNull(at) || Date.now()),
  TEAMCHAT_COUNTS: async () => (await loadTeamChat()).counts(),
  TEAMCHAT_REMOVE: async ({ messageId }) => (await loadTeamChat()).remove(textOf(messageId)),
  TEAMCHAT_CREATE_CHANNEL: async ({ name, visibility, members }) =>
    (await loadTeamChat()).createChannel(
      textOf(name),
      visibility === 'private' ? 'private' : 'general',
      textsIn(members),
    ),
}
