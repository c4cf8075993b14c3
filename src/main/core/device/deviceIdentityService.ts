/*
 * Joins the device identity logic to the app's keychain, device_keys rows, meta store, clock and
 * log, as one instance that its importers share.
 */
import { computerTroubles } from '#main/core/computerTroubles.ts'
import { getDb, meta } from '#main/core/database/db.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { forgetPracticeKeys } from '#main/core/secrets/fieldEncryption.ts'
import { keychain } from '#main/core/secrets/keychain.ts'

import { createDeviceIdentity } from './deviceIdentityCore.ts'
import { createDeviceKeysStore } from './deviceKeysStore.ts'

export const deviceIdentity = createDeviceIdentity({
  keychain,
  rows: createDeviceKeysStore(getDb),
  meta,
  forgetPracticeKeys,
  noteKeyMissing: (isMissing) => computerTroubles.set('device_key_missing', isMissing),
  // Asks the runtime at each call, so importing this module does not read it yet.
  now: () => runtime().now(),
  info: logger.info,
  warn: logger.warn,
})
