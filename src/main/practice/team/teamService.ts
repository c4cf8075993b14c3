import { getActiveSession, syncLines } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { tokenSub } from '#main/core/session/sessionClaims.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createTeam } from './teamCore.ts'

export const teamService = createTeam({
  request: signedInRequest,
  mySub: async () => tokenSub((await getActiveSession.run())?.token),
  // Flagged keys are replaced before the feeds are read.
  replaceKeys: syncLines.run,
  warn: logger.warn,
})
