import { signedInRequest } from '#main/core/signedInRequest.ts'
import { openSealedOrNull } from '#main/lines/feed/lineSyncService.ts'

import { createBlockedCalls } from './blockedCallsCore.ts'
import { createBlockedNumbers } from './blockedNumbersCore.ts'

export const blockedNumbersService = createBlockedNumbers({ request: signedInRequest })
export const blockedCallsService = createBlockedCalls({ request: signedInRequest, openOrNull: openSealedOrNull })
