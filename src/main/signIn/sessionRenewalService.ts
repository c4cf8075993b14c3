/*
 * Builds the session renewal that the sign-in handlers use, by giving createSessionRenewal its
 * clients, stores, device identity and clock. It holds no logic of its own.
 */
import { apiClient } from '#main/core/api/apiClient.ts'
import { brokerClient } from '#main/core/api/brokerClient.ts'
import { meta } from '#main/core/database/db.ts'
import { deviceIdentity } from '#main/core/device/deviceIdentityService.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { sessionStore } from '#main/core/session/sessionService.ts'
import { DESKTOP_PLATFORM } from '#shared/account/devices.ts'

import { deviceKeyHelper } from './deviceKeyHelperService.ts'
import { createSessionRenewal } from './sessionRenewalCore.ts'
import { wipeService } from './wipeService.ts'

export const sessionRenewal = createSessionRenewal({
  // Platform, encryption and time are functions, so runtime() is asked at each use and not while
  // this module loads.
  platform: () => runtime().platform,
  api: apiClient,
  broker: brokerClient,
  helper: deviceKeyHelper,
  encryption: () => runtime().stringEncryption,
  meta,
  activeSession: sessionStore.getActiveSession,
  storeSession: sessionStore.upsertSession,
  epochGuard: sessionEpoch.guard,
  // The key pair is ensured first, and only its id is handed on.
  deviceId: async (practiceId) => (await deviceIdentity.ensureDeviceKeypair(practiceId)).deviceId,
  devicePlatform: DESKTOP_PLATFORM,
  // Ends in the wipe service, with 'device_revoked' as the fixed reason.
  revoke: () => wipeService.revoke('device_revoked'),
  now: () => runtime().now(),
  info: logger.info,
  warn: logger.warn,
})
