import type { HandlersOf } from '#main/ipc/handlers.ts'
import { unlockAttempts } from '#main/signIn/lockService.ts'
import { failsWith } from '#main/signIn/unlockAttempts.ts'
import type { deviceLinks, lineKeys } from '#shared/ipcChannels/keys.ts'

import { deviceSigning, lineKeyManager } from './keysService.ts'

const wrongPassword = failsWith('INVALID_PASSWORD')

export const keyHandlers: HandlersOf<{
  lineKeys: Omit<typeof lineKeys, 'recoveryState' | 'recheckRecovery'>
  deviceLinks: Pick<typeof deviceLinks, 'rotateLineKey' | 'signingWarnings'>
}> = {
  LINE_KEYS_INITIALIZE: ({ password }) =>
    unlockAttempts.guarded(() => lineKeyManager.initialize(password), wrongPassword),
  // A page can make up both the record and its code, so the password in it counts as a typed one.
  LINE_KEYS_INITIALIZE_FROM_TRANSFER: ({ transferBlob, deviceCode }) =>
    unlockAttempts.guarded(() => lineKeyManager.initializeFromTransfer(transferBlob, deviceCode, true), wrongPassword),
  LINE_KEYS_IS_UNLOCKED: () => lineKeyManager.isUnlocked(),
  LINE_KEYS_HAS_LINES: () => lineKeyManager.hasLines(),
  LINE_KEYS_CREATE_KEYPAIR: ({ lineId }) => lineKeyManager.createLineKeypair(lineId),

  DEVICE_LINKS_ROTATE_LINE_KEY: ({ lineId }) => lineKeyManager.rotateLineKeypair(lineId),
  DEVICE_LINKS_SIGNING_WARNINGS: () => deviceSigning.warnings(),
}
