/*
 * Wires the port-out service from the signed-in request and download functions, the desktop save,
 * a help address under the configured help site, and the logger's warning.
 */
import { startSaving } from '#main/core/desktop/startSaving.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { logger } from '#main/core/logger.ts'
import { signedInDownload } from '#main/core/signedInDownload.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createPortOut } from './portOutCore.ts'

export const portOutService = createPortOut({
  request: signedInRequest,
  download: signedInDownload,
  startSaving,
  helpUrl: `${kivoConfig.helpUrl}/move-a-number-away`,
  warn: logger.warn,
})
