import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import type { HandlersOf } from '#main/ipc/handlers.ts'
import { unlockAttempts } from '#main/signIn/lockService.ts'
import { failsWith } from '#main/signIn/unlockAttempts.ts'
import type { profile } from '#shared/ipcChannels/account.ts'
import type { deviceLinks, lineKeys, recoveryCodes } from '#shared/ipcChannels/keys.ts'
import { textOf, textsIn } from '#shared/read.ts'

import { addressKeys } from './addresses/addressKeysService.ts'
import { recoveryCodesService } from './backup/recoveryCodesService.ts'
import {
  changePassword,
  deviceLinksService,
  deviceSigning,
  keyBackup,
  keyBackupPrompt,
  lineKeyManager,
  resetRecovery,
} from './keysService.ts'
import { keyVault } from './vault/keyVaultService.ts'

const wrongPassword = failsWith('INVALID_PASSWORD')

export const keyHandlers: HandlersOf<{
  recoveryCodes: typeof recoveryCodes
  lineKeys: typeof lineKeys
  deviceLinks: typeof deviceLinks
  profile: Pick<typeof profile, 'changePassword'>
}> = {
  RECOVERY_CODES_REMAINING: () => recoveryCodesService.remaining(),
  RECOVERY_CODES_REGENERATE: (argument) => recoveryCodesService.regenerate(argument?.loseKeys === true),
  RECOVERY_CODES_BACKUP_STATUS: keyBackup.status,
  RECOVERY_CODES_BACKUP_ENABLE: ({ code }) => recoveryCodesService.enableBackup(textOf(code)),
  RECOVERY_CODES_RESTORE_KEYS: ({ code }) => resetRecovery.restore(textOf(code)),
  RECOVERY_CODES_BACKUP_CONFIRM: ({ code }) => recoveryCodesService.confirmBackup(textOf(code)),
  RECOVERY_CODES_PROMPT_CHECK: keyBackupPrompt.check,
  RECOVERY_CODES_PROMPT_ANSWER: ({ answer }) => keyBackupPrompt.answer(answer === 'never' ? 'never' : 'later'),

  LINE_KEYS_INITIALIZE: ({ password }) =>
    unlockAttempts.guarded(() => lineKeyManager.initialize(password), wrongPassword),
  // A page can make up both the record and its code, so the password in it counts as a typed one.
  LINE_KEYS_INITIALIZE_FROM_TRANSFER: ({ transferBlob, deviceCode }) =>
    unlockAttempts.guarded(() => lineKeyManager.initializeFromTransfer(transferBlob, deviceCode, true), wrongPassword),
  LINE_KEYS_IS_UNLOCKED: () => lineKeyManager.isUnlocked(),
  LINE_KEYS_PASSWORD_OUTDATED: keyVault.passwordIsOutdated,
  LINE_KEYS_HAS_LINES: () => lineKeyManager.hasLines(),
  LINE_KEYS_RECOVERY_STATE: resetRecovery.state,
  LINE_KEYS_RECHECK_RECOVERY: resetRecovery.recheck,
  LINE_KEYS_CREATE_KEYPAIR: ({ lineId }) => lineKeyManager.createLineKeypair(lineId),

  DEVICE_LINKS_PENDING: deviceLinksService.listPending,
  DEVICE_LINKS_APPROVE: ({ requestId, lineIds }) => deviceLinksService.approve(requestId, textsIn(lineIds)),
  DEVICE_LINKS_SHUT_TOO: deviceLinksService.listShutToo,
  DEVICE_LINKS_REOPEN_OTHER: ({ requestId }) => deviceLinksService.reopenOther(textOf(requestId)),
  DEVICE_LINKS_DENY: ({ requestId }) => deviceLinksService.deny(textOf(requestId)),
  DEVICE_LINKS_LIST: ({ lineId, includeRevoked }) => deviceLinksService.list(lineId, Boolean(includeRevoked)),
  DEVICE_LINKS_REVOKE: ({ linkId }) => deviceLinksService.revoke(linkId),
  DEVICE_LINKS_ROTATE_LINE_KEY: ({ lineId }) => lineKeyManager.rotateLineKeypair(textOf(lineId)),
  DEVICE_LINKS_LINES_FOR_REQUESTER: ({ requesterSub, excludeLineId }) =>
    deviceLinksService.linesForRequester(textOf(requesterSub), excludeLineId),
  DEVICE_LINKS_APPROVAL_STATUS: deviceLinksService.approvalStatus,
  DEVICE_LINKS_REQUEST_OWN: deviceLinksService.requestOwn,
  DEVICE_LINKS_REQUEST_IN_BACKGROUND: deviceLinksService.requestInBackground,
  DEVICE_LINKS_OWN_CODE: deviceLinksService.ownCode,
  DEVICE_LINKS_POLL_OWN: ({ requestId }) => deviceLinksService.pollOwn(textOf(requestId)),
  DEVICE_LINKS_CANCEL_OWN: ({ requestId }) => deviceLinksService.cancelOwn(textOf(requestId)),
  DEVICE_LINKS_RECOVER: ({ code, removeOtherDevices }) =>
    deviceLinksService.recover(textOf(code), { removeOtherDevices }),
  DEVICE_LINKS_OTHER_DEVICES: deviceLinksService.otherDevices,
  DEVICE_LINKS_SIGNING_WARNINGS: () => deviceSigning.warnings(),

  ME_PASSWORD_CHANGE: async ({ current, next }) => {
    const changed = await changePassword(textOf(current), textOf(next))
    // The service keeps the copies of the address keys as they are, so they are wrapped again here.
    addressKeys.sync().catch(warnOf(logger.warn, 'address_keys_sync_failed'))
    return changed
  },
}
