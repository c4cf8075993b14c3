/*
 * Builds the accountRequests object from the app's real services. createAccountRequests runs when
 * this module loads, but its sources are passed as functions, so they are read when a method such
 * as diagnostics asks for them. The feed store, too, is given getDb itself and not an open
 * database. Several methods are handed over without their object, so they must not depend on this.
 */
import { release } from 'node:os'

import { getApiHealth } from '#main/core/api/apiHealth.ts'
import { getDb } from '#main/core/database/db.ts'
import { deviceIdentity } from '#main/core/device/deviceIdentityService.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { getActiveSession } from '#main/core/lateBound.ts'
import { getLastError } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { sessionStore } from '#main/core/session/sessionService.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { inboxKeys } from '#main/keys/keysService.ts'
import { createFeedStore } from '#main/lines/feed/feedStore.ts'
import { lineControls } from '#main/lines/lineControlsService.ts'
import { signalClient } from '#main/lines/signal/signalClient.ts'
import { updateChannel } from '#main/updates/updatesService.ts'

import { createAccountRequests } from './accountRequestsCore.ts'

export const accountRequests = createAccountRequests({
  request: signedInRequest,
  activeSession: getActiveSession.run,
  computer: () => {
    // Read for each report, not at load, so the module can be imported before anyone needs these
    // facts.
    const { version, platform, arch } = runtime()
    return {
      appVersion: version,
      updateChannel: updateChannel(),
      platform,
      osRelease: release(),
      arch,
      environment: kivoConfig.environment,
    }
  },
  deviceIdFor: deviceIdentity.ownDeviceIdFor,
  apiHealth: getApiHealth,
  lastError: getLastError,
  sessionRenewedAt: sessionStore.getSessionRenewedAt,
  lastSyncAt: createFeedStore(getDb).lastSyncAt,
  signalConnected: signalClient.isConnected,
  inboxKey: inboxKeys.status,
  emergencyAddresses: lineControls.emergencyAddresses,
})
