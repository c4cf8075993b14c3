import { apiClient } from './apiClient.ts'
import { describeComputer } from './computerName.ts'
import { getDb } from './db.ts'
import { deviceIdentity } from './deviceIdentityService.ts'
import { createDeviceKeysStore } from './deviceKeysStore.ts'
import { createDeviceRegistration } from './deviceRegistrationCore.ts'
import { kivoConfig } from './kivoConfig.ts'
import { logger } from './logger.ts'
import { runtime } from './runtime.ts'
import { sessionStore } from './sessionService.ts'

export const deviceRegistration = createDeviceRegistration({
  api: apiClient,
  identity: deviceIdentity,
  setKeyId: createDeviceKeysStore(getDb).setKeyId,
  describeComputer: () => describeComputer(runtime().platform),
  appId: kivoConfig.appId,
  activeSession: sessionStore.getActiveSession,
  lastKnownSignIn: sessionStore.lastKnownSignIn,
  now: () => runtime().now(),
  info: logger.info,
  warn: logger.warn,
})
