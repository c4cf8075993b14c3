/*
 * Builds the email settings and setup objects once, at module load, over the same signed-in
 * request and logger.
 */
import { logger } from '#main/core/logger.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createEmailSettings } from './emailSettingsCore.ts'
import { createEmailSetup } from './emailSetupCore.ts'

const deps = { request: signedInRequest, info: logger.info }

export const emailSettings = createEmailSettings(deps)
export const emailSetup = createEmailSetup(deps)
