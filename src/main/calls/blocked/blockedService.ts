/*
 * Builds the block list and the blocked-call log on the same signed-in requests. The list follows
 * the session epoch and tells `blockedChanged` of news; the log opens sealed contacts through line
 * sync.
 */
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { openSealedOrNull } from '#main/lines/feed/lineSyncService.ts'

import { createBlockedCalls } from './blockedCallsCore.ts'
import { blockedChanged } from './blockedChanged.ts'
import { createBlockedNumbers } from './blockedNumbersCore.ts'

export const blockedNumbersService = createBlockedNumbers({
  request: signedInRequest,
  epochGuard: sessionEpoch.guard,
  changed: blockedChanged.tell,
})
export const blockedCallsService = createBlockedCalls({ request: signedInRequest, openOrNull: openSealedOrNull })
