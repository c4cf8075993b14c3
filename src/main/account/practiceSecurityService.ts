/*
 * Builds the practice security core on signed-in requests, and asks for a session before each
 * request goes out.
 */
import { requireSession } from '#main/core/session/currentSession.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createPracticeSecurity } from './practiceSecurityCore.ts'

export const practiceSecurityService = createPracticeSecurity({
  request: async (path) => {
    await requireSession()
    return signedInRequest(path)
  },
})
