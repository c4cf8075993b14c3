/*
 * Connects the opening of the agreement to the real download, session guard, shell and log.
 */
import { join } from 'node:path'

import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInDownload } from '#main/core/signedInDownload.ts'
import { BAA_FOLDER } from '#main/core/wipeClasses.ts'

import { createBaaDocument } from './baaDocumentCore.ts'

export const openBaaDocument = createBaaDocument({
  download: signedInDownload,
  // Worked out at each opening, so runtime isn't needed when this module loads.
  folder: () => join(runtime().temp, BAA_FOLDER),
  epochGuard: sessionEpoch.guard,
  open: (path) => runtime().shell.openExternal(path),
  info: logger.info,
  warn: logger.warn,
})
