import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { idInPath } from '#main/core/api/paths.ts'
import { succeeded } from '#main/core/api/succeeded.ts'
import { normaliseKeyB64, toB64 } from '#main/core/crypto/base64.ts'
import { copyOf, zero } from '#main/core/crypto/secretBytes.ts'
import { generateSigningKeypair, signingKeypairFrom, type SigningKeyPair } from '#main/core/crypto/signatures.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { WrappingVault } from '#main/keys/lines/keySalt.ts'
import type { SignedIn, WhoIsSignedIn } from '#main/keys/signedIn.ts'
import type { KeyVault } from '#main/keys/vault/keyVaultCore.ts'
import type { WrappedPrivateKey } from '#shared/account/keyApi.ts'
import type { ApprovalRecord } from '#shared/account/keyApi.ts'
import { errorCodeIn, recordOf } from '#shared/values/read.ts'

import { approvalListingFromApi, type ApprovalListing } from './approvalListing.ts'
import { evaluateRoots, type RootEvaluation, type Pins, type RootWarning } from './deviceTrust.ts'

/** The signing root under a new password, until the service has taken it. */
export interface PendingRewrap {
  sub: string
  public_key_b64: string
  wrapped_private: WrappedPrivateKey
  prepared_at: string
}

const LISTING_TTL_MS = 15_000

/** Someone who is signed in to a practice on a computer that has a device identity. */
export type Self = SignedIn & Record<'practiceId' | 'sub' | 'deviceId' | 'devicePublicKeyB64', string>

export interface DeviceSigningDeps {
  now: () => number
  whoIsSignedIn: WhoIsSignedIn
  vault: WrappingVault & Pick<KeyVault, 'unwrap' | 'persist'>
  /** What this computer has pinned of the devices and signing roots, by practice. */
  pins: {
    read: (practiceId: string) => Promise<Pins>
    /** One change at a time; a write that fails is logged and otherwise ignored. */
    update: <T extends { pins: Pins }>(practiceId: string, change: (pins: Pins) => T) => Promise<T>
  }
  /** Survives a crash between a password change and the service's new copy of the root. Rejects when it can't be kept. */
  pendingRewrap: { read: () => Promise<PendingRewrap | null>; write: (record: PendingRewrap | null) => Promise<void> }
  /** The same after every sign-in, for the caller to zero. Null when this computer has lost its device key. */
  signingSeed: (deviceId: string) => Promise<Buffer | null>
  /** Keys of the last run are back in memory. */
  whenRestored: () => Promise<unknown>
  info: LogEvent
}

export interface CachedListing {
  at: number
  practiceId: string
  listing: ApprovalListing
  evaluation: RootEvaluation
}

export type SigningContext = ReturnType<typeof createSigningContext>

/** What vouching for devices and the signing root share: this computer's key and what the service lists. */
export function createSigningContext(deps: DeviceSigningDeps) {
  const { info } = deps
  const held = new Map<string, SigningKeyPair>()
  let warnings: RootWarning[] = []
  let cache: CachedListing | null = null
  let resets = 0

  /**
   * Only a service without the e-mail feature has no signed devices. Once this computer has seen one, such a response is
   * a failed read: whoever believed it would hand keys to a device whose own key was swapped.
   */
  async function saysEmailOff(practiceId: string | null, answer: ApiResponse): Promise<boolean> {
    if (answer.status !== 404 || ['NO_ROOT', 'DEVICE_NOT_FOUND'].includes(errorCodeIn(answer.data) ?? '')) return false
    const isOff = practiceId === null || (await deps.pins.read(practiceId)).size === 0
    info(isOff ? 'device_signing_email_off' : 'device_signing_missing', {})
    return isOff
  }

  function hold(deviceId: string, { publicKey, secretKey }: SigningKeyPair): SigningKeyPair {
    const pair = { publicKey: Buffer.from(publicKey), secretKey: copyOf(secretKey) }
    zero(held.get(deviceId)?.secretKey)
    held.set(deviceId, pair)
    return pair
  }

  async function ensureKey(deviceId: string): Promise<SigningKeyPair> {
    const resetsBefore = resets
    if (!held.has(deviceId)) await deps.whenRestored().catch(() => {})
    if (resets === resetsBefore && !held.has(deviceId)) await makeKey(deviceId)
    const pair = held.get(deviceId)
    if (resets !== resetsBefore || !pair) throw new Error('SESSION_ENDED_MEANWHILE')
    return pair
  }

  /**
   * The service accepts only one signing key for each device, and a sign-out removes it from here. So it is derived from
   * the device's own key, which stays, and a new sign-in makes the same one.
   */
  async function makeKey(deviceId: string): Promise<void> {
    const resetsBefore = resets
    const seed = await deps.signingSeed(deviceId)
    if (resets !== resetsBefore || held.has(deviceId)) return zero(seed)
    const made = seed ? signingKeypairFrom(seed) : generateSigningKeypair()
    hold(deviceId, made)
    zero(seed, made.secretKey)
    info('device_signing_key_created', { device_id: deviceId })
    await deps.vault.persist()
  }

  /** Registers this computer's signing key with the service. Runs before every use of the key. */
  async function register(self: Self): Promise<boolean> {
    const { deviceId } = self
    if (!held.has(deviceId)) {
      await deps.whenRestored().catch(() => {})
      // A key made while the service can't be read might be a second one, which it would never take.
      if (!held.has(deviceId) && !(await listing(self, true))) return false
    }
    const { publicKey } = await ensureKey(deviceId)
    const answer = await self.request(`/devices/${idInPath(deviceId)}/signing-key`, {
      method: 'POST',
      body: { signing_public_key_b64: toB64(publicKey) },
    })
    const { status } = answer
    if (status === 409) info('device_signing_key_conflict', { device_id: deviceId })
    else if (!succeeded(answer))
      info('device_signing_key_register_failed', { device_id: deviceId, status, code: errorCodeIn(answer.data) })
    else if (recordOf(answer.data).created === true) info('device_signing_key_registered', { device_id: deviceId })
    return succeeded(answer)
  }

  const listing = async (self: Self, fresh: boolean): Promise<CachedListing | null> => {
    const read = await readListing(self, fresh)
    return read === 'email_off' ? null : read
  }

  /** Null when it can't be read. */
  async function readListing(
    { practiceId, request }: Self,
    fresh: boolean,
  ): Promise<CachedListing | 'email_off' | null> {
    if (!fresh && cache?.practiceId === practiceId && deps.now() - cache.at < LISTING_TTL_MS) return cache
    const resetsBefore = resets
    const answer = await request('/practice/devices/approvals')
    if (await saysEmailOff(practiceId, answer)) return 'email_off'
    if (!succeeded(answer) || !answer.data) {
      info('device_approvals_list_failed', { status: answer.status, code: errorCodeIn(answer.data) })
      return null
    }
    const listed = approvalListingFromApi(answer.data)
    const evaluation = await deps.pins.update(practiceId, (pins) => evaluateRoots(listed, practiceId, pins))
    return resets === resetsBefore ? keepListing(practiceId, listed, evaluation) : null
  }

  function keepListing(practiceId: string, listed: ApprovalListing, evaluation: RootEvaluation): CachedListing {
    for (const { sub } of evaluation.warnings)
      if (!warnings.some((one) => one.sub === sub)) info('signing_root_change_unattested', { sub })
    warnings = evaluation.warnings
    cache = { at: deps.now(), practiceId, listing: listed, evaluation }
    return cache
  }

  /** A record for one of the person's devices, over keys that may have come in either alphabet. */
  function recordFor(
    { practiceId, sub }: Self,
    device: { deviceId: string; publicKeyB64: string; signingPublicKeyB64: string },
    signerDeviceId: string | null,
  ): ApprovalRecord {
    const boxKey = normaliseKeyB64(device.publicKeyB64)
    const signingKey = normaliseKeyB64(device.signingPublicKeyB64)
    if (!boxKey || !signingKey) throw new Error('approval_record_bad_key')
    return {
      sub,
      practice_id: practiceId,
      device_id: device.deviceId,
      device_public_key_b64: boxKey,
      device_signing_public_key_b64: signingKey,
      signer_kind: signerDeviceId ? 'device' : 'person_root',
      signer_device_id: signerDeviceId,
      issued_at: new Date(deps.now()).toISOString(),
    }
  }

  /** Null unless all of it is known. */
  async function self(): Promise<Self | null> {
    const one = await deps.whoIsSignedIn()
    return one?.practiceId && one.sub && one.deviceId && one.devicePublicKeyB64 ? (one as Self) : null
  }

  return {
    deps,
    self,
    held,
    hold,
    ensureKey,
    register,
    listing,
    readListing,
    recordFor,
    saysEmailOff,
    warnings: () => warnings.map((warning) => ({ ...warning })),
    cachedListing: (practiceId: string) => (cache?.practiceId === practiceId ? cache : null),
    dropListing: () => {
      cache = null
    },
    reset: () => {
      resets += 1
      for (const { secretKey } of held.values()) zero(secretKey)
      held.clear()
      warnings = []
      cache = null
    },
  }
}
