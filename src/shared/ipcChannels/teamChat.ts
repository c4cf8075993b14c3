/*
 * Declares the calls of two separate messaging areas. `teamChat` addresses a conversation by its
 * `thread`, while `teamMessages` sends and lists by line. Each has its own channels, message types
 * and way to create a channel, so ids and results of one shouldn't be handed to the other.
 */
import type {
  PickedFile,
  TeamChannel,
  TeamChatCard,
  TeamChatCounts,
  TeamChatMessage,
  TeamChatOverview,
  TeamChatState,
} from '#shared/team/teamChat.ts'
import type { DmContact, LineChannel, TeamMessageQuery, TeamMessageRecord } from '#shared/team/teamMessages.ts'

import { call } from './define.ts'

/**
 * Only `body` is required, so a message of files or cards alone still passes a string there.
 */
interface TeamChatDraft {
  body: string
  mentions?: string[]
  files?: string[]
  cards?: TeamChatCard[]
}

/**
 * `image` and `saveFile` need the message's id as well as the blob's. `createChannel` requires a
 * visibility and a member list, unlike its namesake below.
 */
export const teamChat = {
  state: call('TEAMCHAT_STATE').gives<TeamChatState>(),
  overview: call('TEAMCHAT_OVERVIEW').gives<TeamChatOverview>(),
  messages: call('TEAMCHAT_MESSAGES', (thread: string, limit?: number) => ({ thread, limit })).gives<
    TeamChatMessage[]
  >(),
  people: call('TEAMCHAT_PEOPLE', (thread: string) => ({ thread })).gives<string[]>(),
  pickFiles: call('TEAMCHAT_PICK_FILES').gives<PickedFile[]>(),
  send: call('TEAMCHAT_SEND', (thread: string, msg: TeamChatDraft) => ({ thread, msg })).gives<TeamChatMessage>(),
  image: call('TEAMCHAT_IMAGE', (messageId: string, blobId: string) => ({ messageId, blobId })).gives<string>(),
  saveFile: call('TEAMCHAT_SAVE_FILE', (messageId: string, blobId: string) => ({ messageId, blobId })).gives<boolean>(),
  markRead: call('TEAMCHAT_MARK_READ', (thread: string, at?: number) => ({ thread, at })).gives<void>(),
  counts: call('TEAMCHAT_COUNTS').gives<TeamChatCounts>(),
  remove: call('TEAMCHAT_REMOVE', (messageId: string) => ({ messageId })).gives<void>(),
  createChannel: call(
    'TEAMCHAT_CREATE_CHANNEL',
    (name: string, visibility: 'general' | 'private', members: string[]) => ({ name, visibility, members }),
  ).gives<TeamChannel>(),
}

/**
 * `send` without `to` leaves both `channelId` and `recipientId` undefined. `list` spreads its
 * options beside `lineId`, so they lie flat in the payload, and missing options add nothing. The
 * `messageId` that `send` gives may be null even though `ok` is true.
 */
export const teamMessages = {
  send: call(
    'TEAM_MESSAGES_SEND',
    (lineId: string, body: string, to?: { channelId?: string; recipientId?: string }) => ({
      lineId,
      body,
      channelId: to?.channelId,
      recipientId: to?.recipientId,
    }),
  ).gives<{ ok: true; messageId: string | null }>(),
  sync: call('TEAM_MESSAGES_SYNC', (lineId: string) => ({ lineId })).gives<number>(),
  list: call('TEAM_MESSAGES_LIST', (lineId: string, options?: TeamMessageQuery) => ({ lineId, ...options })).gives<
    TeamMessageRecord[]
  >(),
  markSeen: call('TEAM_MESSAGES_MARK_SEEN', (messageId: string) => ({ messageId })).gives<void>(),
  listDmContacts: call('TEAM_MESSAGES_DM_CONTACTS').gives<DmContact[]>(),
  listChannels: call('TEAM_CHANNELS_LIST').gives<LineChannel[]>(),
  createChannel: call(
    'TEAM_CHANNELS_CREATE',
    (name: string, options?: { visibility?: string; members?: string[] }) => ({ name, ...options }),
  ).gives<Pick<LineChannel, 'id' | 'name' | 'visibility'>>(),
  deleteMessage: call('TEAM_MESSAGES_DELETE', (messageId: string) => ({ messageId })).gives<{ ok: true }>(),
  unbridged: {
    unread: call('TEAM_MESSAGES_UNREAD', (lineId: string, lastReadAt?: number) => ({
      lineId,
      lastReadAt,
    })).gives<number>(),
  },
}
