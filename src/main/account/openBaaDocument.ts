import { join } from 'node:path'

import { apiDownload } from '#main/core/api/apiDownload.ts'
import { getActiveSession } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { BAA_FOLDER } from '#main/core/wipeClasses.ts'

import { createBaaDocument } from './baaDocumentCore.ts'

export const openBaaDocument = createBaaDocument({
  token: async () => (await getActiveSession.run())?.token || null,
  download: apiDownload,
  folder: () => join(runtime().temp, BAA_FOLDER),
  epochGuard: sessionEpoch.guard,
  open: (path) => runtime().shell.openExternal(path),
  info: logger.info,
  warn: logger.warn,
})
