/*
 * Connects the client journey core to the real configuration flag, signed-in requests, session
 * guard, clock and warning log, once, when the module loads.
 */
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { logger } from '#main/core/logger.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createClientJourney } from './clientJourneyCore.ts'

export const clientJourneyService = createClientJourney({
  available: kivoConfig.practiceScope,
  request: signedInRequest,
  epochGuard: sessionEpoch.guard,
  now: Date.now,
  warn: logger.warn,
})
