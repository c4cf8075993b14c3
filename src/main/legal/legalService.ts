import { legalHold } from '#main/core/api/legalHold.ts'
import { getActiveSession } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createLegal } from './legalCore.ts'

export const legalService = createLegal({
  request: signedInRequest,
  signedIn: async () => Boolean((await getActiveSession.run().catch(() => null))?.token),
  follow: legalHold.follow,
  info: logger.info,
  warn: logger.warn,
})
