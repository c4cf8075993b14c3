import { practiceWritesAreClosed } from './db.ts'
import { createFieldEncryption } from './fieldEncryptionCore.ts'
import { keychain } from './keychain.ts'
import { logger } from './logger.ts'

export const { ensureDbMasterKey, encryptField, decryptField, encryptFieldFor, decryptFieldFor, forgetPracticeKeys } =
  createFieldEncryption({ keychain, practiceWritesAreClosed, info: logger.info })
