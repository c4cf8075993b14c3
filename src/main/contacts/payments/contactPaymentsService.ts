import { people } from '#main/contacts/peopleService.ts'
import { getActiveSession } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { tokenSub } from '#main/core/session/sessionClaims.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createContactPaymentsCore } from './contactPaymentsCore.ts'

export const contactPayments = createContactPaymentsCore({
  request: signedInRequest,
  people,
  sub: async () => tokenSub((await getActiveSession.run())?.token),
  log: logger.info,
  now: () => runtime().now(),
})
