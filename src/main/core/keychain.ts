import { createKeychain } from './keychainCore.ts'
import { kivoConfig } from './kivoConfig.ts'
import { logger } from './logger.ts'
import { runtime } from './runtime.ts'

export const keychain = createKeychain({
  load: async () => (await import('#shell/os/keychainAccess.ts')).keychainAccess,
  testMode: () => process.env.KIVO_E2E_MODE === '1',
  environment: kivoConfig.environment,
  now: () => runtime().now(),
  warn: logger.warn,
})
