/*
 * The app's one instance of the legal service, wired to the real session, hold and log.
 */
import { legalHold } from '#main/core/api/legalHold.ts'
import { logger } from '#main/core/logger.ts'
import { currentToken } from '#main/core/session/currentSession.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createLegal } from './legalCore.ts'

export const legalService = createLegal({
  request: signedInRequest,
  // A token that can't be read counts as signed out, so the status is then null without a request.
  signedIn: async () => (await currentToken().catch(() => null)) !== null,
  follow: legalHold.follow,
  info: logger.info,
  warn: logger.warn,
})
