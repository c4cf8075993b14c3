import { logger } from '#main/core/logger.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createTeam } from './teamCore.ts'

export const teamService = createTeam({ request: signedInRequest, warn: logger.warn })
