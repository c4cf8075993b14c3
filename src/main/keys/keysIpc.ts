/*
 * Connects the IPC channels for recovery codes, line keys, device links and the password change to
 * the services that do the work. Handlers with input go through `checked` with a zod schema and
 * pass on the named fields, and those without are mostly the service's own functions. The two that
 * open keys with a typed password run inside `unlockAttempts.guarded`, together with a test for
 * what counts as a wrong password. Apart from the password change, which also starts a sync of the
 * address keys, a handler holds no logic of its own.
 */
import { z } from 'zod'

import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { checked, strings, type HandlersOf } from '#main/ipc/handlers.ts'
import { unlockAttempts } from '#main/signIn/lockService.ts'
import { failsWith } from '#main/signIn/unlockAttempts.ts'
import type { profile } from '#shared/ipcChannels/account.ts'
import type { deviceLinks, lineKeys, recoveryCodes } from '#shared/ipcChannels/keys.ts'

import { addressKeys } from './addresses/addressKeysService.ts'
import { recoveryCodesService } from './backup/recoveryCodesService.ts'
import {
  changePassword,
  deviceLinksService,
  deviceSigning,
  keyBackup,
  keyBackupPrompt,
  lineKeyManager,
  olderPassword,
  resetRecovery,
} from './keysService.ts'
import { keyVault } from './vault/keyVaultService.ts'

/**
 * `initialize` reports a wrong password by failing with this code, whereas `olderPassword.open`
 * resolves with `ok: false` and a reason. That is why the two guarded handlers use different
 * tests: with the wrong one, a bad password wouldn't be recognised as such.
 */
const wrongPassword = failsWith('INVALID_PASSWORD')

/**
 * These three schemas are shared by several channels. Some extend them with more fields, as
 * approving a request adds `lineIds`, so renaming a field here changes what each of those channels
 * expects from its caller.
 */
const recoveryCode = strings('code')
const ofLine = strings('lineId')
const linkRequest = strings('requestId')

/**
 * Of the profile channels only the password change belongs here, hence the `Pick`. Optional input
 * gets its default in the handler: regenerating codes without `loseKeys` counts as false, so
 * losing keys has to be asked for explicitly.
 */
export const keyHandlers: HandlersOf<{
  recoveryCodes: typeof recoveryCodes
  lineKeys: typeof lineKeys
  deviceLinks: typeof deviceLinks
  profile: Pick<typeof profile, 'changePassword'>
}> = {
  RECOVERY_CODES_REGENERATE: checked(z.object({ loseKeys: z.boolean().optional() }), ({ loseKeys = false }) =>
    recoveryCodesService.regenerate(loseKeys),
  ),
  RECOVERY_CODES_BACKUP_STATUS: keyBackup.status,
  RECOVERY_CODES_BACKUP_ENABLE: checked(recoveryCode, ({ code }) => recoveryCodesService.enableBackup(code)),
  RECOVERY_CODES_RESTORE_KEYS: checked(recoveryCode, ({ code }) => resetRecovery.restore(code)),
  RECOVERY_CODES_BACKUP_CONFIRM: checked(recoveryCode, ({ code }) => recoveryCodesService.confirmBackup(code)),
  RECOVERY_CODES_PROMPT_CHECK: keyBackupPrompt.check,
  RECOVERY_CODES_PROMPT_ANSWER: checked(z.object({ answer: z.enum(['never', 'later', 'noted']) }), ({ answer }) =>
    keyBackupPrompt.answer(answer),
  ),

  LINE_KEYS_INITIALIZE: checked(strings('password'), ({ password }) =>
    unlockAttempts.guarded(() => lineKeyManager.initialize(password), wrongPassword),
  ),
  // The arrow calls the method on its manager and passes no arguments on. Functions given by
  // reference, such as `keyVault.keysWait` below, are detached from their object and so must work
  // without `this`.
  LINE_KEYS_IS_UNLOCKED: () => lineKeyManager.isUnlocked(),
  LINE_KEYS_WAITING: keyVault.keysWait,
  LINE_KEYS_OLDER_ARE_SHUT: olderPassword.areShut,
  LINE_KEYS_OPEN_OLDER: checked(strings('password'), ({ password }) =>
    unlockAttempts.guarded(
      () => olderPassword.open(password),
      (answer) => answer?.ok === false && answer.reason === 'wrong_password',
    ),
  ),
  LINE_KEYS_BEGIN_ANEW: resetRecovery.beginAnew,
  LINE_KEYS_PASSWORD_OUTDATED: keyVault.passwordIsOutdated,
  LINE_KEYS_HAS_LINES: () => lineKeyManager.hasLines(),
  LINE_KEYS_RECOVERY_STATE: resetRecovery.state,
  LINE_KEYS_RECHECK_RECOVERY: resetRecovery.recheck,
  LINE_KEYS_CREATE_KEYPAIR: checked(ofLine, ({ lineId }) => lineKeyManager.createLineKeypair(lineId)),

  DEVICE_LINKS_PENDING: deviceLinksService.listPending,
  DEVICE_LINKS_APPROVE: checked(linkRequest.extend({ lineIds: z.array(z.string()) }), ({ requestId, lineIds }) =>
    deviceLinksService.approve(requestId, lineIds),
  ),
  DEVICE_LINKS_SHUT_TOO: deviceLinksService.listShutToo,
  DEVICE_LINKS_REOPEN_OTHER: checked(linkRequest, ({ requestId }) => deviceLinksService.reopenOther(requestId)),
  DEVICE_LINKS_DENY: checked(linkRequest, ({ requestId }) => deviceLinksService.deny(requestId)),
  DEVICE_LINKS_LIST: checked(
    z.object({ lineId: z.string().optional(), includeRevoked: z.boolean().optional() }),
    ({ lineId, includeRevoked }) => deviceLinksService.list(lineId, includeRevoked),
  ),
  DEVICE_LINKS_REVOKE: checked(strings('linkId'), ({ linkId }) => deviceLinksService.revoke(linkId)),
  DEVICE_LINKS_ROTATE_LINE_KEY: checked(ofLine, ({ lineId }) => lineKeyManager.rotateLineKeypair(lineId)),
  DEVICE_LINKS_LINES_FOR_REQUESTER: checked(
    strings('requesterSub').extend({ excludeLineId: z.string().optional() }),
    ({ requesterSub, excludeLineId }) => deviceLinksService.linesForRequester(requesterSub, excludeLineId),
  ),
  DEVICE_LINKS_APPROVAL_STATUS: deviceLinksService.approvalStatus,
  DEVICE_LINKS_REQUEST_OWN: deviceLinksService.requestOwn,
  DEVICE_LINKS_REQUEST_IN_BACKGROUND: deviceLinksService.requestInBackground,
  DEVICE_LINKS_OWN_CODE: deviceLinksService.ownCode,
  DEVICE_LINKS_POLL_OWN: checked(linkRequest, ({ requestId }) => deviceLinksService.pollOwn(requestId)),
  DEVICE_LINKS_CANCEL_OWN: checked(linkRequest, ({ requestId }) => deviceLinksService.cancelOwn(requestId)),
  DEVICE_LINKS_RECOVER: checked(
    recoveryCode.extend({ removeOtherDevices: z.boolean() }),
    ({ code, removeOtherDevices }) => deviceLinksService.recover(code, { removeOtherDevices }),
  ),
  DEVICE_LINKS_OTHER_DEVICES: deviceLinksService.otherDevices,
  DEVICE_LINKS_SIGNING_WARNINGS: () => deviceSigning.warnings(),

  ME_PASSWORD_CHANGE: checked(strings('current', 'next'), async ({ current, next }) => {
    // Has to finish first, because the address keys are wrapped again for the new password. If the
    // change rejects, the sync doesn't start and the caller gets the error.
    const changed = await changePassword(current, next)
    // The service keeps the copies of the address keys as they are, so they are wrapped again here.
    addressKeys.sync().catch(warnOf(logger.warn, 'address_keys_sync_failed'))
    // Answers without waiting for the address keys. If their sync fails, that is logged, and the
    // password change still counts as done.
    return changed
  }),
}
