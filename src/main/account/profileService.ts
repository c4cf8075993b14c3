/*
 * Builds the profile core on the app's real requests, file storage, session guard and log.
 */
import { putToStorage } from '#main/core/api/fileStorage.ts'
import { logger } from '#main/core/logger.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createProfile } from './profileCore.ts'

export const profileMe = createProfile({
  request: signedInRequest,
  putToStorage,
  epochGuard: sessionEpoch.guard,
  warn: logger.warn,
})
