import { kivoConfig } from '#main/core/kivoConfig.ts'
import { logger } from '#main/core/logger.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createMailingListsService } from './mailingListsCore.ts'

export const mailingListsService = createMailingListsService({
  request: signedInRequest,
  practiceScope: kivoConfig.practiceScope,
  warn: logger.warn,
})
