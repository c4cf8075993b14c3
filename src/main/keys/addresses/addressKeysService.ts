/*
 * Connects the address key manager to the running app: its vault, device signing, clock, notices
 * and a pins file in the user data folder. If the configuration has a practice scope, loading this
 * module also registers the addresses with the key vault and passes their changes on to it.
 * Otherwise the manager is exported but not registered here.
 */
import { join } from 'node:path'

import { serviceClock } from '#main/core/api/serviceClock.ts'
import { notify } from '#main/core/desktop/notify.ts'
import { linkApproval } from '#main/core/device/linkApproval.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { untilDone } from '#main/core/session/untilDone.ts'
import { ADDRESS_KEY_PINS_FILE } from '#main/core/wipeClasses.ts'
import { adminUnlink, deviceSigning, openBytesForDevice } from '#main/keys/keysService.ts'
import { createRecordFile } from '#main/keys/recordFile.ts'
import { addressScope } from '#main/keys/vault/keyScopes.ts'
import { keyVault, whoIsSignedIn } from '#main/keys/vault/keyVaultService.ts'
import { EMAIL_KEYS_COPY } from '#shared/email/emailSenders.ts'

import { createAddressKeyManager } from './addressKeyManagerCore.ts'

const { info, warn } = logger

function showWrapRefusedNotice(): void {
  const words = { title: 'Kivo', body: EMAIL_KEYS_COPY.wrapRefused }
  notify({ kind: 'other', ...words, generic: words, key: 'address_wrap_refused', evenWhenFocused: true })
}

export const addressKeys = createAddressKeyManager({
  whoIsSignedIn,
  appId: () => kivoConfig.appId,
  vault: keyVault,
  openForDevice: openBytesForDevice,
  signing: deviceSigning,
  pins: createRecordFile(() => join(runtime().userData, ADDRESS_KEY_PINS_FILE), 'address_key_pins', warn),
  adminUnlink,
  // Read at each call, so an approval counts at once. A link required for any other reason doesn't
  // hold back the making of keys.
  awaitsApproval: () => linkApproval.isRequired() && linkApproval.reason() === 'other_device',
  notice: showWrapRefusedNotice,
  now: serviceClock.now,
  info,
})

if (kivoConfig.practiceScope) {
  const startUnlock = untilDone('address_keys_unlock_failed', addressKeys.unlock)
  keyVault.register(addressScope(addressKeys, { isUnlinked: adminUnlink.has, startUnlock }))
  addressKeys.onChange(keyVault.changed)
}
