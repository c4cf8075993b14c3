import { kivoConfig } from '#main/core/kivoConfig.ts'
import { addressKeys } from '#main/keys/addresses/addressKeysService.ts'
import { onLineSync } from '#main/lines/feed/feedSteps.ts'
import { onSignal } from '#main/lines/signal/signalWork.ts'

if (kivoConfig.practiceScope) {
  onSignal('email_address_wrap_pending', addressKeys.fulfilPendingWraps)
  onSignal('email_address_rotation_required', addressKeys.sync)
  onLineSync('beside', 'address_keys_sync_failed', addressKeys.sync)
}
