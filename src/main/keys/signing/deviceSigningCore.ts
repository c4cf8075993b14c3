import { idInPath } from '#main/core/api/paths.ts'
import { succeeded } from '#main/core/api/succeeded.ts'
import { normaliseKeyB64, sameKey, toB64 } from '#main/core/crypto/base64.ts'
import { copyOf } from '#main/core/crypto/secretBytes.ts'
import { signBytes } from '#main/core/crypto/signatures.ts'
import type { KeyScope } from '#main/keys/keyScope.ts'
import type { LinkRequest, TargetDevice } from '#shared/account/keyApi.ts'
import { errorCodeIn } from '#shared/values/read.ts'

import { signApproval } from './deviceRecords.ts'
import { checkTarget, deviceKeyPin, type Target, type TargetDecision } from './deviceTrust.ts'
import { createSigningContext, type CachedListing, type DeviceSigningDeps } from './signingContext.ts'
import { createSigningRoot } from './signingRoot.ts'

const SIGNING_SCOPE = 'device_signing'

export type SigningKeyDecision =
  | { decision: 'ok'; sub: string; signingPublicKeyB64: string }
  | { decision: 'wait' | 'refuse'; reason: string }

export type DeviceSigning = ReturnType<typeof createDeviceSigning>

/**
 * This computer's signing key, with which it vouches for the person's other devices, and the two checks before every
 * hand-over: may a key be sealed to this device, and is its signature trusted.
 */
export function createDeviceSigning(deps: DeviceSigningDeps) {
  const { info } = deps
  const context = createSigningContext(deps)
  const root = createSigningRoot(context)
  const { held, self: whoAmI, register, listing } = context

  /** Registers the key before someone else is asked to approve this computer. */
  async function prepareRequest(): Promise<void> {
    try {
      const self = await whoAmI()
      if (self) await register(self)
    } catch (error) {
      info('device_signing_prepare_failed', { error: String(error) })
    }
  }

  /** Approves another device of the same person; the devices of others are never approved by a device. */
  async function signApprovalFor(asking: Partial<LinkRequest>): Promise<boolean> {
    const target = asking.device_id ?? ''
    try {
      const self = await whoAmI()
      if (!self || asking.requester_sub !== self.sub) return false
      const signingPublicKeyB64 = normaliseKeyB64(asking.device_signing_public_key_b64)
      if (!signingPublicKeyB64) {
        info('device_approval_target_key_missing', { device_id: target })
        return false
      }
      if (!(await register(self))) return false
      const device = { deviceId: target, publicKeyB64: asking.device_public_key_b64 ?? '', signingPublicKeyB64 }
      // It may have signed this computer, and two that vouch only for each other are trusted by nobody.
      const known = await decide({ deviceId: target, expectedPublicKeyB64: device.publicKeyB64, expectedSub: self.sub })
      if (known.decision === 'ok' && sameKey(known.signingPublicKeyB64, signingPublicKeyB64)) return true
      const record = context.recordFor(self, device, self.deviceId)
      const { secretKey } = await context.ensureKey(self.deviceId)
      const answer = await self.request(`/devices/${idInPath(target)}/approval`, {
        method: 'POST',
        body: { record, signature_b64: signApproval(record, secretKey) },
      })
      if (!succeeded(answer)) {
        info('device_approval_sign_failed', {
          device_id: target,
          status: answer.status,
          code: errorCodeIn(answer.data),
        })
        return false
      }
      context.dropListing()
      info('device_approval_signed', { device_id: target, signer_device_id: self.deviceId })
      return true
    } catch (error) {
      info('device_approval_sign_failed', { device_id: target, error: String(error) })
      return false
    }
  }

  async function signWithDeviceKey(message: Buffer) {
    await root.settled()
    try {
      const self = await whoAmI()
      if (!self || !(await register(self))) return null
      const { publicKey, secretKey } = await context.ensureKey(self.deviceId)
      return {
        signature_b64: signBytes(message, secretKey),
        signer_device_id: self.deviceId,
        signing_public_key_b64: toB64(publicKey),
      }
    } catch (error) {
      info('device_signing_sign_failed', { error: String(error) })
      return null
    }
  }

  /** Only a positive decision may rely on a cached listing. */
  async function decide(target: Target): Promise<TargetDecision> {
    const self = await whoAmI()
    if (!self) return { decision: 'wait', reason: 'no_session' }
    const check = ({ listing: listed, evaluation }: CachedListing) =>
      checkTarget(listed, self.practiceId, evaluation.trusted, target)
    const recent = await context.readListing(self, false)
    if (!recent || recent === 'email_off') return { decision: 'wait', reason: recent ?? 'listing_unavailable' }
    const decision = check(recent)
    if (decision.decision === 'ok') return decision
    const fresh = await listing(self, true)
    return fresh ? check(fresh) : decision
  }

  /** An "ok" names the only key to seal to. */
  async function verifyTarget(
    deviceId: string,
    expectedPublicKeyB64: string | null,
    expectedSub: string,
  ): Promise<TargetDecision> {
    const decision = await decide({ deviceId, expectedPublicKeyB64, expectedSub })
    if (decision.decision === 'refuse')
      info('wrap_refused_unsigned', { target_device_id: deviceId, reason: decision.reason })
    return decision
  }

  /**
   * Of these devices, those that the service gives another key than the one signed for them: whoever sealed to it would
   * hand the keys to someone else. What this computer has pinned counts more than what the service says now. A device that
   * nobody has signed yet isn't among them. Rejects without a listing.
   */
  async function swappedKeys(devices: readonly TargetDevice[]): Promise<ReadonlySet<string>> {
    if (devices.length === 0) return new Set()
    const self = await whoAmI()
    const read = self && (await context.readListing(self, true))
    if (!read) throw new Error('Kivo couldn’t check that device’s key. Try again in a moment.')
    const pins = await deps.pins.read(self.practiceId)
    const listed = read === 'email_off' ? [] : read.listing.devices
    // Whatever the verdict on the chain: it breaks for every later device once a person's first one is retired.
    const signedKey = (id: string) =>
      listed.find(({ deviceId }) => deviceId === id)?.approval?.record.device_public_key_b64
    const isSwapped = ({ device_id, public_key_b64 }: TargetDevice) => {
      const known = pins.get(deviceKeyPin(device_id)) ?? signedKey(device_id)
      return known !== undefined && !sameKey(known, public_key_b64)
    }
    return new Set(devices.filter(isSwapped).map((device) => device.device_id))
  }

  async function trustedSigningKey(deviceId: string, expectedSub: string): Promise<SigningKeyDecision> {
    const decision = await decide({ deviceId, expectedSub })
    if (decision.decision === 'refuse')
      info('reader_list_signer_refused', { signer_device_id: deviceId, reason: decision.reason })
    return decision
  }

  async function ownApprovalState(): Promise<'signed' | 'not_yet_signed' | 'unknown'> {
    const self = await whoAmI()
    if (!self) return 'unknown'
    const stateIn = (read: CachedListing | null) =>
      read?.listing.devices.find((one) => one.deviceId === self.deviceId)?.state
    const recent = await listing(self, false)
    const state = stateIn(stateIn(recent) === 'signed' ? recent : ((await listing(self, true)) ?? recent))
    return state === 'signed' || state === 'not_yet_signed' ? state : 'unknown'
  }

  const scope: KeyScope = {
    type: SIGNING_SCOPE,
    protectsContent: false,
    open: async () => void root.afterUnlock(),
    held: () =>
      [...held].map(([scope_id, { publicKey, secretKey }]) => ({
        scope_type: SIGNING_SCOPE,
        scope_id,
        keys: [{ key_version: 1, pub: toB64(publicKey), priv: copyOf(secretKey) }],
      })),
    restore: (deviceId, keys) => {
      const key = keys.find((one) => one.key_version === 1) ?? keys[0]
      // The secret key ends with the public one.
      const publicKey = key?.priv.subarray(32)
      if (!key || publicKey?.length !== 32 || toB64(publicKey) !== normaliseKeyB64(key.pub)) return 0
      context.hold(deviceId, { publicKey, secretKey: key.priv })
      return 1
    },
    clear: () => {
      context.reset()
      root.reset()
    },
  }

  return {
    afterUnlock: root.afterUnlock,
    /** Resolves when this computer has tried to approve itself. */
    settled: root.settled,
    noteRecovered: root.noteRecovered,
    prepareRootRewrap: root.prepareRootRewrap,
    abandonRootRewrap: root.abandonRootRewrap,
    commitRootRewrap: root.commitRootRewrap,
    prepareRequest,
    signApprovalFor,
    signWithDeviceKey,
    verifyTarget,
    swappedKeys,
    trustedSigningKey,
    ownApprovalState,
    /** People whose signing root changed without anyone vouching for it. */
    warnings: context.warnings,
    scope,
  }
}
