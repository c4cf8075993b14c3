import { getDb, meta } from './db.ts'
import { createDeviceIdentity } from './deviceIdentityCore.ts'
import { createDeviceKeysStore } from './deviceKeysStore.ts'
import { forgetPracticeKeys } from './fieldEncryption.ts'
import { keychain } from './keychain.ts'
import { logger } from './logger.ts'
import { runtime } from './runtime.ts'

export const deviceIdentity = createDeviceIdentity({
  keychain,
  rows: createDeviceKeysStore(getDb),
  meta,
  forgetPracticeKeys,
  now: () => runtime().now(),
  info: logger.info,
  warn: logger.warn,
})
