import { logger } from '#main/core/logger.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createPaymentsCore } from './paymentsCore.ts'

export const paymentsService = createPaymentsCore({ request: signedInRequest, info: logger.info })
