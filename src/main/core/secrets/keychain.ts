/*
 * Wires the keychain core to this process: system access is imported when first needed, an access
 * that fails or goes unanswered sets the keychain_locked trouble, and the next answered one clears
 * it.
 */
import { computerTroubles } from '#main/core/computerTroubles.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'

import { createKeychain } from './keychainCore.ts'

export const keychain = createKeychain({
  load: async () => (await import('#shell/os/keychainAccess.ts')).keychainAccess,
  testMode: () => process.env.KIVO_E2E_MODE === '1',
  environment: kivoConfig.environment,
  onAccess: (answered) => computerTroubles.set('keychain_locked', !answered),
  now: () => runtime().now(),
  warn: logger.warn,
})
