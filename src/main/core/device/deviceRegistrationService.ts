/*
 * Joins the registration logic to the app's API client, session store, configuration and log, as
 * one shared instance. It uses the same deviceIdentity object as the rest of the app, while its
 * own row store holds no state and queries the database at each call.
 */
import { apiClient } from '#main/core/api/apiClient.ts'
import { getDb } from '#main/core/database/db.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { sessionStore } from '#main/core/session/sessionService.ts'

import { describeComputer } from './computerName.ts'
import { deviceIdentity } from './deviceIdentityService.ts'
import { createDeviceKeysStore } from './deviceKeysStore.ts'
import { createDeviceRegistration } from './deviceRegistrationCore.ts'

export const deviceRegistration = createDeviceRegistration({
  api: apiClient,
  identity: deviceIdentity,
  setKeyId: createDeviceKeysStore(getDb).setKeyId,
  // The platform is read when a registration describes the computer, not at import.
  describeComputer: () => describeComputer(runtime().platform),
  appId: kivoConfig.appId,
  activeSession: sessionStore.getActiveSession,
  lastKnownSignIn: sessionStore.lastKnownSignIn,
  now: () => runtime().now(),
  info: logger.info,
  warn: logger.warn,
})
