/*
 * Builds the app's one set of group text functions from the signed-in request, the session and the
 * shared store of unsettled sends, with sent copies read through the same request.
 */
import { serviceClock } from '#main/core/api/serviceClock.ts'
import { requireSession } from '#main/core/session/currentSession.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { unsettled } from '#main/core/unsettled.ts'
import { openSealedForLine } from '#main/lines/feed/lineSyncService.ts'
import { createSentCopies } from '#main/lines/sentCopies.ts'

import { createBroadcasts } from './broadcastsCore.ts'

export const broadcasts = createBroadcasts({
  request: signedInRequest,
  requireSession,
  unsettled,
  sentCopies: createSentCopies({ request: signedInRequest, openSealedForLine, serviceClock }),
})
