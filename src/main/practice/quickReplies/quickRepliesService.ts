/*
 * Builds the one quick replies service from the signed-in request, the session guard and this
 * computer's store. The clock is looked up anew at each reading.
 */
import { getDb } from '#main/core/database/db.ts'
import { runtime } from '#main/core/runtime.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createQuickReplies } from './quickRepliesCore.ts'
import { createQuickRepliesStore } from './quickRepliesStore.ts'

export const quickRepliesService = createQuickReplies({
  api: signedInRequest,
  epochGuard: sessionEpoch.guard,
  ...createQuickRepliesStore(getDb, () => runtime().now()),
})
