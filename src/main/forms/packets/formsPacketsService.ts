/*
 * Builds the packets service from its core, with the signed-in request, the session check and the
 * service's clock filled in.
 */
import { serviceClock } from '#main/core/api/serviceClock.ts'
import { requireSession } from '#main/core/session/currentSession.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { unsettled } from '#main/core/unsettled.ts'

import { createFormsPacketsCore } from './formsPacketsCore.ts'

export const formsPacketsService = createFormsPacketsCore({
  request: signedInRequest,
  requireSession,
  unsettled,
  earliestAt: serviceClock.earliestAt,
})
