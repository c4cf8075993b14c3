/*
 * Builds the app's users service from the signed-in request, the session, the local database and
 * the logger.
 */
import { getDb } from '#main/core/database/db.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { requireSession } from '#main/core/session/currentSession.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createUsers } from './usersCore.ts'
import { createUsersStore } from './usersStore.ts'

export const usersService = createUsers({
  request: signedInRequest,
  requireSession,
  store: createUsersStore(getDb),
  // Read at each call, not while this module loads.
  packaged: () => runtime().packaged,
  warn: logger.warn,
})
