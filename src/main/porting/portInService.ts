/*
 * Builds the one `portingService` of the main process by giving `createPortIn` the real session,
 * request, clock, key and log functions. It holds no logic, so behaviour is changed in the core.
 */
import { serviceClock } from '#main/core/api/serviceClock.ts'
import { logger } from '#main/core/logger.ts'
import { requireSession } from '#main/core/session/currentSession.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { unsettled } from '#main/core/unsettled.ts'
import { lineKeyManager } from '#main/keys/keysService.ts'

import { createPortIn } from './portInCore.ts'

export const portingService = createPortIn({
  request: signedInRequest,
  requireSession,
  unsettled,
  ensureLineKeypair: lineKeyManager.ensureLineKeypair,
  earliestAt: serviceClock.earliestAt,
  epochGuard: sessionEpoch.guard,
  warn: logger.warn,
})
