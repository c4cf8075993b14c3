/*
 * Connects the legal channels to the service; the two that take arguments have them checked
 * against a schema first, so a document kind outside `LEGAL_DOCUMENTS` doesn't reach the service.
 */
import { z } from 'zod'

import { checked, type HandlersOf } from '#main/ipc/handlers.ts'
import { LEGAL_DOCUMENTS } from '#shared/account/legal.ts'
import type { Areas } from '#shared/ipcChannels/index.ts'

import { legalService } from './legalService.ts'

export const legalHandlers: HandlersOf<Areas['legal']> = {
  LEGAL_STATUS: legalService.status,
  LEGAL_ACCEPT: checked(z.object({ documents: z.array(z.enum(LEGAL_DOCUMENTS)) }), ({ documents }) =>
    legalService.accept(documents),
  ),
  LEGAL_SUBPROCESSORS: legalService.subprocessors,
  LEGAL_OPEN_BAA: checked(z.object({ version: z.string().nullable() }), async ({ version }) => {
    // Imported on the first call, so that the module isn't loaded at startup just for this
    // channel.
    const { openBaaDocument } = await import('#main/account/openBaaDocument.ts')
    return openBaaDocument(version)
  }),
}
