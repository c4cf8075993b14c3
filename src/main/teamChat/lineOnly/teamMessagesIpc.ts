/*
 * Checks what the screens ask of team messages and passes it to the service, whose answer goes
 * back as it is. Requests with input run through a schema first, and the handler gets the parsed
 * values, with empty optional ids already turned into undefined. The two that only list contacts
 * or channels take no input and go straight to the service.
 */
import { z } from 'zod'

import { checked, optionalNumber, strings, type HandlersOf } from '#main/ipc/handlers.ts'
import type { teamMessages } from '#shared/ipcChannels/teamChat.ts'

/**
 * The import waits for the first request, so registering the handlers doesn't load the database
 * and key modules behind the service. Later calls get the same module instance from the module
 * cache.
 */
export const loadTeamMessages = async () => (await import('./teamMessagesService.ts')).teamMessagesService

const ofLine = strings('lineId')
/** An empty id means none. */
const optionalId = z
  .string()
  .optional()
  .transform((id) => id || undefined)

/**
 * Sending and listing take `lineId` out and pass on the remaining fields as one object, so a field
 * added to either schema reaches the service without a change to the handler. A missing
 * `lastReadAt` becomes 0, which counts from the beginning.
 */
export const teamMessageHandlers: HandlersOf<{ teamMessages: typeof teamMessages }> = {
  TEAM_MESSAGES_SEND: checked(
    strings('lineId', 'body').extend({ channelId: optionalId, recipientId: optionalId }),
    async ({ lineId, body, ...to }) => (await loadTeamMessages()).send(lineId, body, to),
  ),
  TEAM_MESSAGES_SYNC: checked(ofLine, async ({ lineId }) => (await loadTeamMessages()).sync(lineId)),
  TEAM_MESSAGES_LIST: checked(
    ofLine.extend({ limit: optionalNumber, offset: optionalNumber, dmWith: optionalId, channelId: optionalId }),
    async ({ lineId, ...query }) => (await loadTeamMessages()).list(lineId, query),
  ),
  TEAM_MESSAGES_UNREAD: checked(ofLine.extend({ lastReadAt: optionalNumber }), async ({ lineId, lastReadAt = 0 }) =>
    (await loadTeamMessages()).unread(lineId, lastReadAt),
  ),
  TEAM_MESSAGES_MARK_SEEN: checked(strings('messageId'), async ({ messageId }) =>
    (await loadTeamMessages()).markSeen(messageId),
  ),
  TEAM_MESSAGES_DM_CONTACTS: async () => (await loadTeamMessages()).listDmContacts(),
  TEAM_CHANNELS_LIST: async () => (await loadTeamMessages()).listChannels(),
  TEAM_CHANNELS_CREATE: checked(
    z.object({
      name: z.string().regex(/\S/, 'Channel name required'),
      visibility: optionalId,
      members: z.array(z.string()).optional(),
    }),
    async ({ name, visibility, members = [] }) =>
      (await loadTeamMessages()).createChannel(name, { visibility, members }),
  ),
  TEAM_MESSAGES_DELETE: checked(z.object({ messageId: z.string().min(1) }), async ({ messageId }) =>
    (await loadTeamMessages()).deleteMessage(messageId),
  ),
}
