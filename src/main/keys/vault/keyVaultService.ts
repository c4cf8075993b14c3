/*
 * Wires the key vault of the main process to the real key derivation, password check, idle lock,
 * keychain and field encryption. The session is read through whoIsSignedIn, which the vault uses
 * just for the practice. Sealed keys are kept as base64 text in keychain entries.
 */
import { deriveLineKey } from '#main/core/crypto/lineCrypto.ts'
import { deviceIdentity } from '#main/core/device/deviceIdentityService.ts'
import { getActiveSession } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { push } from '#main/core/push.ts'
import { decryptFieldFor, encryptFieldFor } from '#main/core/secrets/fieldEncryption.ts'
import { keychain } from '#main/core/secrets/keychain.ts'
import { SCOPE_KEY_PREFIX } from '#main/core/secrets/keychainCore.ts'
import { KEYCHAIN_SERVICE } from '#main/core/secrets/keychainCore.ts'
import { tokenSub } from '#main/core/session/sessionClaims.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { signedInAs, type SignedIn } from '#main/keys/signedIn.ts'
import { idleLockService } from '#main/signIn/lockService.ts'
import { verifyPassword } from '#main/signIn/passwordCheckService.ts'
import { practiceOrNull } from '#shared/account/session.ts'

import { createKeyVault } from './keyVaultCore.ts'

export async function whoIsSignedIn(): Promise<SignedIn | null> {
  // Taken before the first await, so that the guard dates from before the session is read.
  const isCurrent = sessionEpoch.guard()
  const session = await getActiveSession.run()
  if (!session?.token) return null
  const practiceId = practiceOrNull(session.practiceId)
  const device = practiceId ? deviceIdentity.ownDeviceRow(practiceId) : null
  // Without a practice or a device row both device fields are null. An empty public key becomes
  // null too.
  const who = {
    practiceId,
    sub: tokenSub(session.token),
    deviceId: device?.device_id ?? null,
    devicePublicKeyB64: device?.public_key_b64 || null,
  }
  return signedInAs(who, signedInRequest, isCurrent)
}

/**
 * Any failure but INVALID_CREDENTIALS gives "unknown". If no wrapped copy was found either, unlock
 * then reports KEY_SALT_UNAVAILABLE instead of INVALID_PASSWORD.
 */
export const verifyAccountPassword = (password: string) =>
  verifyPassword(password).then(
    () => 'accepted' as const,
    (error: Error) => (error.message === 'INVALID_CREDENTIALS' ? 'rejected' : 'unknown'),
  )

export const keyVault = createKeyVault({
  derive: deriveLineKey,
  verifyAccountPassword,
  practiceId: async () => (await whoIsSignedIn())?.practiceId ?? null,
  isBehindLock: idleLockService.isLocked,
  onPasswordOutdated: () => push.toMain('LINE_KEYS_PASSWORD_OUTDATED_NOW'),
  store: {
    // set and remove use the name unchanged, so only names that start with the prefix are listed
    // again.
    list: async () =>
      (await keychain.findCredentials(KEYCHAIN_SERVICE))
        .filter(({ account }) => account.startsWith(SCOPE_KEY_PREFIX))
        .map(({ account, password }) => ({ name: account, value: password })),
    set: (name, value) => keychain.setPassword(KEYCHAIN_SERVICE, name, value),
    remove: (name) => keychain.deletePassword(KEYCHAIN_SERVICE, name),
  },
  // The keychain takes strings, hence base64. unseal must use the same "scope_keys" label and
  // encoding.
  seal: async (practice, plaintext) => (await encryptFieldFor(practice, 'scope_keys', plaintext)).toString('base64'),
  unseal: (practice, sealed) => decryptFieldFor(practice, 'scope_keys', Buffer.from(sealed, 'base64')),
  info: logger.info,
})
