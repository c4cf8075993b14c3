/*
 * Builds the mailing address service from the signed-in request and the logger's warning.
 */
import { logger } from '#main/core/logger.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createMailingAddress } from './mailingAddressCore.ts'

export const mailingAddressService = createMailingAddress({ request: signedInRequest, warn: logger.warn })
