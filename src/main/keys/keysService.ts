import { join } from 'node:path'

import { getDb, meta } from '#main/core/db.ts'
import { deviceIdentity } from '#main/core/deviceIdentityService.ts'
import { decryptFieldFor, encryptFieldFor } from '#main/core/fieldEncryption.ts'
import { keychain } from '#main/core/keychain.ts'
import { KEYCHAIN_SERVICE } from '#main/core/keychainCore.ts'
import {
  getActiveSession,
  keysAreOpen,
  noteServiceLines,
  openKeysFromTransfer,
  openKeysWithPassword,
  rendererMayRead,
  restoreKeyVault as restoreKeyVaultHook,
  wipeKeyScopes,
} from '#main/core/lateBound.ts'
import { linkApproval } from '#main/core/linkApproval.ts'
import { logger } from '#main/core/logger.ts'
import { notify } from '#main/core/notify.ts'
import { onQuit } from '#main/core/quitting.ts'
import { runtime } from '#main/core/runtime.ts'
import { tokenSub } from '#main/core/sessionClaims.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { DEVICE_APPROVAL_PINS_FILE } from '#main/core/wipeClasses.ts'
import { idleLockService, unlockAttempts } from '#main/signIn/lockService.ts'
import { verifyPassword } from '#main/signIn/passwordService.ts'
import { ONBOARDING_PRACTICE } from '#shared/session.ts'

import { deriveLineKey } from './crypto/lineCrypto.ts'
import { resetDecryptedViews } from './decryptedViews.ts'
import type { DeviceLinkOperations, KeyBackupOperations } from './keyOperations.ts'
import { createLineKeyCache } from './lines/lineKeyCache.ts'
import { createLineKeyManager } from './lines/lineKeyManagerCore.ts'
import { createLinkRevoked } from './links/linkRevokedCore.ts'
import { createRecordFile } from './recordFile.ts'
import { signedInAs, type SignedIn } from './signedIn.ts'
import { createDeviceSigning } from './signing/deviceSigningCore.ts'
import { createPendingRewrap, createRootPins } from './signing/signingFiles.ts'
import { lineScope } from './vault/keyScopes.ts'
import { createKeyVault } from './vault/keyVaultCore.ts'
import { SCOPE_KEY_PREFIX } from './vault/sealedCopies.ts'

const { info, warn } = logger
const inUserData = (name: string) => () => join(runtime().userData, name)

export async function whoIsSignedIn(): Promise<SignedIn | null> {
  const session = await getActiveSession.run()
  if (!session?.token) return null
  const practiceId = session.practiceId && session.practiceId !== ONBOARDING_PRACTICE ? session.practiceId : null
  const device = practiceId ? deviceIdentity.ownDeviceRow(practiceId) : null
  const who = {
    practiceId,
    sub: tokenSub(session.token),
    deviceId: device?.device_id ?? null,
    devicePublicKeyB64: device?.public_key_b64 || null,
  }
  return signedInAs(who, signedInRequest)
}

const practiceId = async () => (await whoIsSignedIn())?.practiceId ?? null

export const keyVault = createKeyVault({
  derive: deriveLineKey,
  verifyAccountPassword: (password) =>
    verifyPassword(password).then(
      () => 'accepted',
      (error: Error) => (error.message === 'INVALID_CREDENTIALS' ? 'rejected' : 'unknown'),
    ),
  practiceId,
  store: {
    list: async () =>
      (await keychain.findCredentials(KEYCHAIN_SERVICE))
        .filter(({ account }) => account.startsWith(SCOPE_KEY_PREFIX))
        .map(({ account, password }) => ({ name: account, value: password })),
    set: (name, value) => keychain.setPassword(KEYCHAIN_SERVICE, name, value),
    remove: (name) => keychain.deletePassword(KEYCHAIN_SERVICE, name),
  },
  seal: async (practice, plaintext) => (await encryptFieldFor(practice, 'scope_keys', plaintext)).toString('base64'),
  unseal: (practice, sealed) => decryptFieldFor(practice, 'scope_keys', Buffer.from(sealed, 'base64')),
  log: info,
})

export const lineKeyCache = createLineKeyCache()

export const { linkRevoked, noteAdminUnlink, noteLinkRevoked, adminUnlinkHook } = createLinkRevoked({
  meta,
  notify,
  forgetLine: lineKeyCache.forgetLine,
  lineName: (lineId) =>
    getDb().prepare<[string], string | null>('SELECT display_name FROM lines WHERE id = ?').pluck().get(lineId) ?? null,
  log: info,
})

/** What an administrator took from this computer. */
const adminUnlink = adminUnlinkHook(deviceIdentity.currentOwnDeviceId)

const notBuilt = async () => {
  throw new Error('NOT_BUILT')
}
const deviceLinks: DeviceLinkOperations = {
  distributeLineKey: notBuilt,
  applyKeyUpdates: notBuilt,
  selfDeclare: notBuilt,
}
const keyBackup: KeyBackupOperations = { onKeysUnlocked: notBuilt, refreshKeyBackupSoon: () => {} }

export const lineKeyManager = createLineKeyManager({
  whoIsSignedIn,
  vault: keyVault,
  cache: lineKeyCache,
  derive: deriveLineKey,
  restoreKeys: keyVault.restore,
  approval: linkApproval,
  linkRevoked,
  noteLinkRevoked,
  clearIdentityRetiredNote: deviceIdentity.clearIdentityRetiredNote,
  deviceLinks,
  keyBackup,
  passwordProven: idleLockService.passwordProven,
  noteLines: noteServiceLines.run,
  guarded: unlockAttempts.guarded,
  resetDecryptedViews,
  info,
  warn,
})

export const deviceSigning = createDeviceSigning({
  now: () => runtime().now(),
  whoIsSignedIn,
  vault: keyVault,
  pins: createRootPins(createRecordFile(inUserData(DEVICE_APPROVAL_PINS_FILE), warn)),
  pendingRewrap: createPendingRewrap(inUserData('device-signing-pending-rewrap.json')),
  whenRestored: keyVault.restore,
  log: info,
})

// The order in which a password is proven and the scopes open.
keyVault.register(
  lineScope({ manager: lineKeyManager, cache: lineKeyCache, whoIsSignedIn, isUnlinked: adminUnlink.has }),
)
keyVault.register(deviceSigning.scope)

onQuit(lineKeyManager.clear)
wipeKeyScopes.bind(lineKeyManager.wipe)
rendererMayRead.bind(keyVault.rendererMayRead)
keysAreOpen.bind(keyVault.canWrap)
openKeysWithPassword.bind(async (password) => void (await lineKeyManager.initialize(password)))
openKeysFromTransfer.bind(async (transfer, code) => void (await lineKeyManager.initializeFromTransfer(transfer, code)))
restoreKeyVaultHook.bind(async () => void (await keyVault.restore()))
