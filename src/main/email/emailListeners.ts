/*
 * Ties the address keys to signals and line syncs when `practiceScope` is set: pending wraps get
 * fulfilled, while a required rotation or a line sync runs `sync`.
 */
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { addressKeys } from '#main/keys/addresses/addressKeysService.ts'
import { onLineSync } from '#main/lines/feed/feedSteps.ts'
import { onSignal } from '#main/lines/signal/signalRegistry.ts'

if (kivoConfig.practiceScope) {
  onSignal('email_address_wrap_pending', { run: addressKeys.fulfilPendingWraps })
  onSignal('email_address_rotation_required', { run: addressKeys.sync })
  onLineSync('beside', 'address_keys_sync_failed', addressKeys.sync)
}
