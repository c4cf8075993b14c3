/*
 * Answers the screens' team chat calls: arguments are checked first, then the chat is loaded and
 * given the values. The chat module is imported on the first call, so registering the handlers
 * doesn't build it. Later calls get the same module and with it the same state in memory.
 */
import { z } from 'zod'

import { checked, optionalNumber, strings, type HandlersOf } from '#main/ipc/handlers.ts'
import type { teamChat } from '#shared/ipcChannels/teamChat.ts'
import { MAX_CARDS, MAX_FILES } from '#shared/team/teamChat.ts'

export const loadTeamChat = async () => (await import('./teamChatService.ts')).teamChat

const MOST_MENTIONS = 20
const LATEST_MESSAGES = 200

const ofThread = strings('thread')
const fileOfMessage = strings('messageId', 'blobId')
/**
 * Shortens a long list and doesn't refuse the call: of 25 mentions the first 20 go on, and a
 * missing list becomes an empty one. Items are checked before the cut, so a wrong one fails the
 * call even beyond the limit.
 */
const upTo = <Item extends z.ZodType>(most: number, item: Item) =>
  z
    .array(item)
    .optional()
    .transform((items = []) => items.slice(0, most))
/**
 * The phone may be null but can't be left out.
 */
const card = strings('person_id', 'name', 'line').extend({ type: z.literal('contact'), phone: z.string().nullable() })
const draft = z.object({
  body: z.string(),
  mentions: upTo(MOST_MENTIONS, z.string()),
  files: upTo(MAX_FILES, z.string()),
  cards: upTo(MAX_CARDS, card),
})

/**
 * A 0 is treated like a value not given: a limit of 0 reads 200 messages, and an at of 0 marks the
 * thread as read up to now.
 */
export const teamChatHandlers: HandlersOf<{ teamChat: typeof teamChat }> = {
  TEAMCHAT_STATE: async () => (await loadTeamChat()).state(),
  TEAMCHAT_OVERVIEW: async () => (await loadTeamChat()).overview(),
  TEAMCHAT_MESSAGES: checked(ofThread.extend({ limit: optionalNumber }), async ({ thread, limit }) =>
    (await loadTeamChat()).messages(thread, limit || LATEST_MESSAGES),
  ),
  TEAMCHAT_PEOPLE: checked(ofThread, async ({ thread }) => (await loadTeamChat()).people(thread)),
  TEAMCHAT_PICK_FILES: async () => (await loadTeamChat()).pickFiles(),
  TEAMCHAT_SEND: checked(ofThread.extend({ msg: draft }), async ({ thread, msg }) =>
    (await loadTeamChat()).send(thread, msg),
  ),
  TEAMCHAT_IMAGE: checked(fileOfMessage, async ({ messageId, blobId }) =>
    (await loadTeamChat()).image(messageId, blobId),
  ),
  TEAMCHAT_SAVE_FILE: checked(fileOfMessage, async ({ messageId, blobId }) =>
    (await loadTeamChat()).saveFile(messageId, blobId),
  ),
  TEAMCHAT_MARK_READ: checked(ofThread.extend({ at: optionalNumber }), async ({ thread, at }) =>
    (await loadTeamChat()).markRead(thread, at || Date.now()),
  ),
  TEAMCHAT_COUNTS: async () => (await loadTeamChat()).counts(),
  TEAMCHAT_REMOVE: checked(strings('messageId'), async ({ messageId }) => (await loadTeamChat()).remove(messageId)),
  TEAMCHAT_CREATE_CHANNEL: checked(
    z.object({ name: z.string(), visibility: z.enum(['general', 'private']), members: z.array(z.string()) }),
    async ({ name, visibility, members }) => (await loadTeamChat()).createChannel(name, visibility, members),
  ),
}
