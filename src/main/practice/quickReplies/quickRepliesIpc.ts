/*
 * Passes the quick reply channels to their service, which is imported when a handler runs. The
 * checks cover only the shape, such as ids being strings; limits and refusals come from the
 * service.
 */
import { z } from 'zod'

import { checked, strings, type HandlersOf } from '#main/ipc/handlers.ts'
import type { quickReplies } from '#shared/ipcChannels/practice.ts'

const service = async () => (await import('./quickRepliesService.ts')).quickRepliesService

export const quickReplyHandlers: HandlersOf<typeof quickReplies> = {
  QUICK_REPLIES_STATE: async () => (await service()).state(),
  // Gives only the replies, while the state channel also tells where they came from and whether
  // they can be edited.
  QUICK_REPLIES_LIST: async () => (await service()).list(),
  QUICK_REPLIES_CREATE: checked(strings('label', 'body'), async ({ label, body }) =>
    (await service()).create(label, body),
  ),
  QUICK_REPLIES_UPDATE: checked(strings('id', 'label', 'body'), async ({ id, label, body }) =>
    (await service()).update(id, label, body),
  ),
  QUICK_REPLIES_REMOVE: checked(strings('id'), async ({ id }) => (await service()).remove(id)),
  QUICK_REPLIES_REORDER: checked(z.object({ ids: z.array(z.string()) }), async ({ ids }) =>
    (await service()).reorder(ids),
  ),
}
