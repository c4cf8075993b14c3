import { call } from './define.ts'

interface TeamChatDraft {
  body: string
  mentions?: string[]
  files?: string[]
  cards?: unknown[]
}

export const teamChat = {
  state: call('TEAMCHAT_STATE'),
  overview: call('TEAMCHAT_OVERVIEW'),
  messages: call('TEAMCHAT_MESSAGES', (thread: string, limit?: number) => ({ thread, limit })),
  people: call('TEAMCHAT_PEOPLE', (thread: string) => ({ thread })),
  pickFiles: call('TEAMCHAT_PICK_FILES'),
  send: call('TEAMCHAT_SEND', (thread: string, msg: TeamChatDraft) => ({ thread, msg })),
  image: call('TEAMCHAT_IMAGE', (messageId: string, blobId: string) => ({ messageId, blobId })),
  saveFile: call('TEAMCHAT_SAVE_FILE', (messageId: string, blobId: string) => ({ messageId, blobId })),
  markRead: call('TEAMCHAT_MARK_READ', (thread: string, at?: number) => ({ thread, at })),
  counts: call('TEAMCHAT_COUNTS'),
  remove: call('TEAMCHAT_REMOVE', (messageId: string) => ({ messageId })),
  createChannel: call(
    'TEAMCHAT_CREATE_CHANNEL',
    (name: string, visibility: 'general' | 'private', members: string[]) => ({ name, visibility, members }),
  ),
}

export const teamMessages = {
  send: call(
    'TEAM_MESSAGES_SEND',
    (lineId: string, body: string, to?: { channelId?: string; recipientId?: string }) => ({
      lineId,
      body,
      channelId: to?.channelId,
      recipientId: to?.recipientId,
    }),
  ),
  sync: call('TEAM_MESSAGES_SYNC', (lineId: string) => ({ lineId })),
  list: call(
    'TEAM_MESSAGES_LIST',
    (lineId: string, options?: { limit?: number; offset?: number; dmWith?: string; channelId?: string }) => ({
      lineId,
      ...options,
    }),
  ),
  listDmContacts: call('TEAM_MESSAGES_DM_CONTACTS'),
  listChannels: call('TEAM_CHANNELS_LIST'),
  createChannel: call(
    'TEAM_CHANNELS_CREATE',
    (name: string, options?: { visibility?: string; members?: string[] }) => ({ name, ...options }),
  ),
  deleteMessage: call('TEAM_MESSAGES_DELETE', (messageId: string) => ({ messageId })),
  unbridged: {
    unread: call('TEAM_MESSAGES_UNREAD', (lineId: string, lastReadAt?: string) => ({ lineId, lastReadAt })),
  },
}
