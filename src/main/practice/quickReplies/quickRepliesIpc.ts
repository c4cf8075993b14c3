import type { HandlersOf } from '#main/ipc/handlers.ts'
import type { quickReplies } from '#shared/ipcChannels/practice.ts'
import { textOf, textsIn } from '#shared/read.ts'

const service = async () => (await import('./quickRepliesService.ts')).quickRepliesService

export const quickReplyHandlers: HandlersOf<typeof quickReplies> = {
  QUICK_REPLIES_STATE: async () => (await service()).state(),
  QUICK_REPLIES_LIST: async () => (await service()).list(),
  QUICK_REPLIES_CREATE: async ({ label, body }) => (await service()).create(textOf(label), textOf(body)),
  QUICK_REPLIES_UPDATE: async ({ id, label, body }) =>
    (await service()).update(textOf(id), textOf(label), textOf(body)),
  QUICK_REPLIES_REMOVE: async ({ id }) => (await service()).remove(textOf(id)),
  QUICK_REPLIES_REORDER: async ({ ids }) => (await service()).reorder(textsIn(ids)),
}
