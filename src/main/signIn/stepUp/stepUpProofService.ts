/*
 * Builds the one step-up instance of the main process from the real session, device, key helper
 * and API client, and ties it to the end of a session. Sharing one instance matters, because a
 * held call can be approved only through the map that holds it.
 */
import { apiClient } from '#main/core/api/apiClient.ts'
import { meta } from '#main/core/database/db.ts'
import { deviceIdentity } from '#main/core/device/deviceIdentityService.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { onSessionEnd } from '#main/core/session/sessionEnd.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { sessionStore } from '#main/core/session/sessionService.ts'
import { createSignedInRequest } from '#main/core/signedInRequest.ts'
import { deviceKeyHelper } from '#main/signIn/deviceKeyHelperService.ts'
import { DESKTOP_PLATFORM } from '#shared/account/devices.ts'

import { createStepUpProof } from './stepUpProofCore.ts'

export const stepUpProof = createStepUpProof({
  platform: () => runtime().platform,
  helper: deviceKeyHelper,
  meta,
  api: apiClient,
  deviceId: async (practiceId) => (await deviceIdentity.ensureDeviceKeypair(practiceId)).deviceId,
  devicePlatform: DESKTOP_PLATFORM,
  session: sessionStore.getActiveSession,
  // Fixes the token the caller has just checked, so a session that changes midway can't lend its
  // own token to the call.
  requestAs: (token) => createSignedInRequest({ client: apiClient, token: async () => token }),
  epochGuard: sessionEpoch.guard,
  now: () => runtime().now(),
  info: logger.info,
  warn: logger.warn,
})

onSessionEnd('leaving', 'step-up proof key', async () => {
  // A session that can't be read must not stop the key from being forgotten, so it counts as no
  // token.
  const session = await sessionStore.getActiveSession().catch(() => null)
  await stepUpProof.forget(session?.token || null)
})
onSessionEnd('left', 'held-back calls', stepUpProof.forgetCalls)
