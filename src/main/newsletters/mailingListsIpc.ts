/*
 * Connects the mailing list channels to the service. Where a channel takes arguments, `checked`
 * pairs a zod schema with the handler, so the service gets values of known shape and limited
 * length. The handlers hold no logic of their own and pass the service's result or rejection on.
 */
import { z } from 'zod'

import { checked, recordId, type HandlersOf } from '#main/ipc/handlers.ts'
import { LIST_LIMITS, LIST_NAME_MISSING, LIST_NOTIFY, MEMBER_STATUSES } from '#shared/email/mailingLists.ts'
import type { mailingLists } from '#shared/ipcChannels/newsletters.ts'

/**
 * The import runs at the first call, so the service isn't loaded at startup. Later calls get the
 * same module from the cache.
 */
const service = async () => (await import('./mailingListsService.ts')).mailingListsService

/**
 * Unknown keys are refused. The name's length is checked before trimming, so outer spaces count
 * towards the limit, while the minimum applies afterwards and a name of spaces is reported as
 * missing. `exactOptional` lets a key be absent but not explicitly undefined.
 */
const listFields = z.strictObject({
  name: z.string().max(LIST_LIMITS.name).trim().min(1, LIST_NAME_MISSING),
  description: z.string().max(LIST_LIMITS.description).nullable().exactOptional(),
  confirm_required: z.boolean().exactOptional(),
  confirm_subject: z.string().max(LIST_LIMITS.confirm_subject).exactOptional(),
  confirm_body: z.string().max(LIST_LIMITS.confirm_body).exactOptional(),
  confirmed_message: z.string().max(LIST_LIMITS.confirmed_message).exactOptional(),
  notify: z.enum(LIST_NOTIFY).exactOptional(),
})
const listSchema = z.object({ listId: recordId })
const memberSchema = listSchema.extend({ memberId: recordId })
/**
 * Null is allowed beside absence, and membersPath leaves out both.
 */
const membersQuery = z.strictObject({
  status: z.enum(MEMBER_STATUSES).nullable().exactOptional(),
  q: z.string().max(LIST_LIMITS.search).nullable().exactOptional(),
  cursor: z.string().max(512).nullable().exactOptional(),
})

/**
 * Create requires a name; the patch of an update makes it optional but holds it to the same rules
 * when given. `confirmName` isn't trimmed.
 */
export const mailingListHandlers: HandlersOf<typeof mailingLists> = {
  MAILING_LISTS_LIST: async () => (await service()).list(),
  MAILING_LISTS_CREATE: checked(listFields, async (fields) => (await service()).create(fields)),
  MAILING_LISTS_UPDATE: checked(
    listSchema.extend({ patch: listFields.extend({ name: listFields.shape.name.exactOptional() }) }),
    async ({ listId, patch }) => (await service()).update(listId, patch),
  ),
  MAILING_LISTS_REMOVE: checked(
    listSchema.extend({ confirmName: z.string().max(LIST_LIMITS.name).exactOptional() }),
    async ({ listId, confirmName }) => (await service()).remove(listId, confirmName),
  ),
  MAILING_LISTS_MEMBERS: checked(listSchema.extend({ query: membersQuery }), async ({ listId, query }) =>
    (await service()).members(listId, query),
  ),
  MAILING_LISTS_UNSUBSCRIBE_MEMBER: checked(memberSchema, async ({ listId, memberId }) =>
    (await service()).unsubscribeMember(listId, memberId),
  ),
  MAILING_LISTS_REMOVE_MEMBER: checked(memberSchema, async ({ listId, memberId }) =>
    (await service()).removeMember(listId, memberId),
  ),
  MAILING_LISTS_EXPORT_CSV: checked(listSchema, async ({ listId }) => (await service()).exportCsv(listId)),
  MAILING_LISTS_SEEN: checked(listSchema, async ({ listId }) => (await service()).markSeen(listId)),
  NEWSLETTERS_STATE: async () => (await service()).newsletterState(),
}
