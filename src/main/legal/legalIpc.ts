import type { HandlersOf } from '#main/ipc/handlers.ts'
import type { Areas } from '#shared/ipcChannels/index.ts'
import { textOr } from '#shared/read.ts'

import { legalDocumentsIn } from './legalRecords.ts'
import { legalService } from './legalService.ts'

export const legalHandlers: HandlersOf<Areas['legal']> = {
  LEGAL_STATUS: legalService.status,
  LEGAL_ACCEPT: ({ documents }) => legalService.accept(legalDocumentsIn(documents)),
  LEGAL_SUBPROCESSORS: legalService.subprocessors,
  LEGAL_OPEN_BAA: async ({ version }) => {
    const { openBaaDocument } = await import('#main/account/openBaaDocument.ts')
    return openBaaDocument(textOr(version, null))
  },
}
