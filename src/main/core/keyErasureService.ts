import { compactDatabase, recreateDatabase, snapshotDeviceRows } from './db.ts'
import { forgetPracticeKeys } from './fieldEncryption.ts'
import { keychain } from './keychain.ts'
import { createKeyErasure } from './keyErasureCore.ts'
import { logger } from './logger.ts'

export const { practicesWithKeys, cryptoErase } = createKeyErasure({
  keychain,
  forgetPracticeKeys,
  compactDatabase,
  snapshotDeviceRows,
  recreateDatabase,
  info: logger.info,
  warn: logger.warn,
})
