import { compactDatabase, recreateDatabase, snapshotDeviceRows } from '#main/core/database/db.ts'
import { logger } from '#main/core/logger.ts'
import { forgetPracticeKeys } from '#main/core/secrets/fieldEncryption.ts'
import { keychain } from '#main/core/secrets/keychain.ts'

import { createKeyErasure } from './keyErasureCore.ts'

export const { practicesWithKeys, cryptoErase } = createKeyErasure({
  keychain,
  forgetPracticeKeys,
  compactDatabase,
  snapshotDeviceRows,
  recreateDatabase,
  info: logger.info,
  warn: logger.warn,
})
