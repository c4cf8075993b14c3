/*
 * Binds the payments core to the app's contact store, session, signed-in requests and logger.
 */
import { people } from '#main/contacts/peopleService.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { currentSub } from '#main/core/session/currentSession.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createContactPaymentsCore } from './contactPaymentsCore.ts'

export const contactPayments = createContactPaymentsCore({
  request: signedInRequest,
  people,
  sub: currentSub,
  log: logger.info,
  // Asks the runtime at each call, not once at load.
  now: () => runtime().now(),
})
