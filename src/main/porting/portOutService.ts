import { apiDownload } from '#main/core/api/apiDownload.ts'
import { saveAs } from '#main/core/desktop/saveAs.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { getActiveSession } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createPortOut } from './portOutCore.ts'

export const portOutService = createPortOut({
  request: signedInRequest,
  download: apiDownload,
  token: async () => (await getActiveSession.run())?.token || null,
  saveAs,
  helpUrl: `${kivoConfig.helpUrl}/move-a-number-away`,
  warn: logger.warn,
})
