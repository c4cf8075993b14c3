import { z } from 'zod'

import { checkedByFirstIssue, recordId, type HandlersOf } from '#main/ipc/handlers.ts'
import type { mailingLists } from '#shared/ipcChannels/newsletters.ts'

const service = async () => (await import('./mailingListsService.ts')).mailingListsService

export const mailingListHandlers: HandlersOf<Pick<typeof mailingLists, 'list' | 'markSeen'>> = {
  MAILING_LISTS_LIST: async () => (await service()).list(),
  MAILING_LISTS_SEEN: checkedByFirstIssue(z.object({ listId: recordId }), async ({ listId }) =>
    (await service()).markSeen(listId),
  ),
}
