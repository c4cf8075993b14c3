import type { HandlersOf } from '#main/ipc/handlers.ts'
import type { teamMessages } from '#shared/ipcChannels/teamChat.ts'
import { numberOrNull, textOf, textOrNull, textsIn } from '#shared/read.ts'

export const loadTeamMessages = async () => (await import('./teamMessagesService.ts')).teamMessagesService

const given = (value: unknown) => textOrNull(value) ?? undefined

export const teamMessageHandlers: HandlersOf<{ teamMessages: typeof teamMessages }> = {
  TEAM_MESSAGES_SEND: async ({ lineId, body, channelId, recipientId }) =>
    (await loadTeamMessages()).send(textOf(lineId), textOf(body), {
      channelId: given(channelId),
      recipientId: given(recipientId),
    }),
  TEAM_MESSAGES_SYNC: async ({ lineId }) => (await loadTeamMessages()).sync(textOf(lineId)),
  TEAM_MESSAGES_LIST: async ({ lineId, limit, offset, dmWith, channelId }) =>
    (await loadTeamMessages()).list(textOf(lineId), {
      limit: numberOrNull(limit) ?? undefined,
      offset: numberOrNull(offset) ?? undefined,
      dmWith: given(dmWith),
      channelId: given(channelId),
    }),
  TEAM_MESSAGES_UNREAD: async ({ lineId, lastReadAt }) =>
    (await loadTeamMessages()).unread(textOf(lineId), numberOrNull(lastReadAt) ?? 0),
  TEAM_MESSAGES_DM_CONTACTS: async () => (await loadTeamMessages()).listDmContacts(),
  TEAM_CHANNELS_LIST: async () => (await loadTeamMessages()).listChannels(),
  TEAM_CHANNELS_CREATE: async ({ name, visibility, members }) => {
    if (!textOf(name).trim()) throw new Error('Channel name required')
    return (await loadTeamMessages()).createChannel(name, {
      visibility: given(visibility),
      members: textsIn(members),
    })
  },
  TEAM_MESSAGES_DELETE: async ({ messageId }) => {
    if (!textOf(messageId)) throw new Error('messageId required')
    return (await loadTeamMessages()).deleteMessage(messageId)
  },
}
