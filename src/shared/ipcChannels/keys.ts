import type {
  ApprovalStatus,
  OtherDevice,
  OwnLinkProgress,
  OwnLinkRequest,
  PendingLinkRequest,
  RecoverAnswer,
} from '#shared/account/deviceLinks.ts'
import type { DeviceLink } from '#shared/account/keyApi.ts'
import type { CodeOrigin, KeyBackupAnswer, KeyBackupStatus, RecoveryState } from '#shared/account/keyBackup.ts'
import type { EmailKeysStatus } from '#shared/email/emailSenders.ts'

import { call, nothing, push } from './define.ts'

export const recoveryCodes = {
  /** `loseKeys`: the person agreed to lose what only the present backup holds. */
  regenerate: call('RECOVERY_CODES_REGENERATE', (loseKeys?: boolean) => ({ loseKeys })).gives<{
    codes: string[]
    backed_up: boolean
  }>(),
  backupStatus: call('RECOVERY_CODES_BACKUP_STATUS').gives<KeyBackupStatus>(),
  enableBackup: call('RECOVERY_CODES_BACKUP_ENABLE', (code: string) => ({ code })).gives<KeyBackupAnswer>(),
  restoreKeys: call('RECOVERY_CODES_RESTORE_KEYS', (code: string) => ({ code })).gives<KeyBackupAnswer>(
    'the recovery screen brings the keys back',
  ),
  confirmBackup: call('RECOVERY_CODES_BACKUP_CONFIRM', (code: string) => ({ code })).gives<KeyBackupAnswer>(),
  promptCheck: call('RECOVERY_CODES_PROMPT_CHECK').gives<{
    show: boolean
    codeOrigin: CodeOrigin
    /** Kivo was closed while it showed a new code. */
    isUnnoted: boolean
  }>(),
  promptAnswer: call('RECOVERY_CODES_PROMPT_ANSWER', (answer: 'never' | 'later' | 'noted') => ({
    answer,
  })).gives<void>(),
}

export const lineKeys = {
  initialize: call('LINE_KEYS_INITIALIZE', (password: string) => ({ password })).gives<number>('this opens the keys'),
  isUnlocked: call('LINE_KEYS_IS_UNLOCKED').gives<boolean>('whether the password is needed'),
  hasLines: call('LINE_KEYS_HAS_LINES').gives<boolean>('whether there is anything to open'),
  recoveryState: call('LINE_KEYS_RECOVERY_STATE').gives<RecoveryState>('whether the recovery screen is needed'),
  recheckRecovery: call('LINE_KEYS_RECHECK_RECOVERY').gives<{ needed: boolean }>('the recovery screen looks again'),
  keysWait: call('LINE_KEYS_WAITING').gives<boolean>('whether a sign-out would delete keys that a reset has shut'),
  /** Some of the person's keys open only with a password that was forgotten. */
  olderAreShut: call('LINE_KEYS_OLDER_ARE_SHUT').gives<boolean>(),
  openOlder: call('LINE_KEYS_OPEN_OLDER', (password: string) => ({ password })).gives<KeyBackupAnswer>(
    'the recovery screen takes a password that opens the keys',
  ),
  /** New keys for the practice and its lines, where nobody has the old ones any more. */
  beginAnew: call('LINE_KEYS_BEGIN_ANEW').gives<KeyBackupAnswer>('it opens nothing from before'),
  /** The password was changed elsewhere: this computer makes no keys until `initialize` gets the new one. */
  passwordOutdated: call('LINE_KEYS_PASSWORD_OUTDATED').gives<boolean>(),
  onPasswordOutdated: push('LINE_KEYS_PASSWORD_OUTDATED_NOW', nothing),
  unbridged: {
    createKeypair: call('LINE_KEYS_CREATE_KEYPAIR', (lineId: string) => ({ lineId })).gives<{
      publicKeyB64: string
      keyVersion: number
      rotated: boolean
    }>(),
  },
}

export const deviceLinks = {
  listPending: call('DEVICE_LINKS_PENDING').gives<PendingLinkRequest[]>(),
  approve: call('DEVICE_LINKS_APPROVE', (requestId: string, lineIds: string[]) => ({ requestId, lineIds })).gives<{
    links: DeviceLink[]
  }>(),
  /** After a forgotten password: other computers of the person whose keys are shut as well, and that ask this one. */
  listShutToo: call('DEVICE_LINKS_SHUT_TOO').gives<PendingLinkRequest[]>('the recovery screen names them'),
  reopenOther: call('DEVICE_LINKS_REOPEN_OTHER', (requestId: string) => ({ requestId })).gives<void>(
    'only a computer that has the same keys gets them',
  ),
  deny: call('DEVICE_LINKS_DENY', (requestId: string) => ({ requestId })).gives<void>(),
  list: call('DEVICE_LINKS_LIST', (lineId?: string, includeRevoked?: boolean) => ({ lineId, includeRevoked })).gives<
    DeviceLink[]
  >(),
  revoke: call('DEVICE_LINKS_REVOKE', (linkId: string) => ({ linkId })).gives<void>(),
  rotateLineKey: call('DEVICE_LINKS_ROTATE_LINE_KEY', (lineId: string) => ({ lineId })).gives<{
    keyVersion: number
    devices: number
  }>(),
  linesForRequester: call('DEVICE_LINKS_LINES_FOR_REQUESTER', (requesterSub: string, excludeLineId?: string) => ({
    requesterSub,
    excludeLineId,
  })).gives<{ id: string; name: string }[]>(),
  approvalStatus: call('DEVICE_LINKS_APPROVAL_STATUS').gives<ApprovalStatus>('linking this computer'),
  requestOwn: call('DEVICE_LINKS_REQUEST_OWN').gives<OwnLinkRequest>('linking this computer'),
  requestInBackground: call('DEVICE_LINKS_REQUEST_IN_BACKGROUND').gives<{ started: boolean }>(),
  /** The code of the request in the background; null when none waits. */
  ownCode: call('DEVICE_LINKS_OWN_CODE').gives<string | null>(),
  onOwnCodeChanged: push('DEVICE_LINKS_OWN_CODE_CHANGED', nothing),
  pollOwn: call('DEVICE_LINKS_POLL_OWN', (requestId: string) => ({ requestId })).gives<OwnLinkProgress>(
    'linking this computer',
  ),
  cancelOwn: call('DEVICE_LINKS_CANCEL_OWN', (requestId: string) => ({ requestId })).gives<void>(
    'linking this computer',
  ),
  recover: call('DEVICE_LINKS_RECOVER', (code: string, options?: { removeOtherDevices?: boolean }) => ({
    code,
    removeOtherDevices: options?.removeOtherDevices === true,
  })).gives<RecoverAnswer>('linking this computer'),
  otherDevices: call('DEVICE_LINKS_OTHER_DEVICES').gives<OtherDevice[] | null>(
    'names the person’s own computers that can approve',
  ),
  signingWarnings: call('DEVICE_LINKS_SIGNING_WARNINGS').gives<{ sub: string; kind: string }[]>(),
}

export const emailKeys = {
  status: call('EMAIL_KEYS_STATUS').gives<EmailKeysStatus>(),
}
