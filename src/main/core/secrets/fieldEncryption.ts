/*
 * Creates one field encryption over the keychain, so that its importers share the cached practice
 * keys and the nonces.
 */
import { practiceWritesAreClosed } from '#main/core/database/db.ts'
import { logger } from '#main/core/logger.ts'

import { createFieldEncryption } from './fieldEncryptionCore.ts'
import { keychain } from './keychain.ts'

export const { ensureDbMasterKey, encryptField, decryptField, encryptFieldFor, decryptFieldFor, forgetPracticeKeys } =
  createFieldEncryption({ keychain, practiceWritesAreClosed, info: logger.info })
