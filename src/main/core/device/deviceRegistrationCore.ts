/*
 * Registers this computer's public key with the service for a practice and the person named in the
 * token. Before that, it settles whether identities without an owner belong to that person, by
 * comparing them with the service's device list. Registration then gets the key pair, sends it,
 * and remembers the success in memory, which lets registerDeviceKeyOnce skip repeats. The memo and
 * the set of checked people last as long as the created object; owners and key ids go through the
 * injected functions.
 */
import type { ApiClient } from '#main/core/api/makeClient.ts'
import type { ActiveSession } from '#main/core/lateBound.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { tokenSub } from '#main/core/session/sessionClaims.ts'
import type { SignInAccount } from '#main/core/session/signInMemory.ts'
import { DESKTOP_PLATFORM } from '#shared/account/devices.ts'
import { createInTurn } from '#shared/values/inTurn.ts'
import { errorIn, idOf, listOf, recordOf, textOrNull } from '#shared/values/read.ts'

import type { DeviceIdentity } from './computerName.ts'
import type { createDeviceIdentity } from './deviceIdentityCore.ts'

/**
 * Six hours: 6 × 60 × 60 × 1000 ms.
 */
const REGISTRATION_TTL_MS = 21_600_000

export interface DeviceRegistrationDeps {
  api: ApiClient
  identity: Pick<
    ReturnType<typeof createDeviceIdentity>,
    | 'ensureDeviceKeypair'
    | 'holdsIdentity'
    | 'unclaimedDeviceIds'
    | 'claimIdentity'
    | 'forgetIdentity'
    | 'hasDeviceIdentity'
  >
  /** Keeps the service's id of the registered key. */
  setKeyId: (practiceId: string, deviceId: string, keyId: string) => void
  describeComputer: () => Promise<DeviceIdentity>
  appId: string
  activeSession: () => Promise<ActiveSession | null>
  lastKnownSignIn: () => Promise<SignInAccount | null>
  now: () => number
  info: LogEvent
  warn: LogEvent
}

/** Tells the service this computer's public key, so that it can seal keys and data for it. */
export function createDeviceRegistration(deps: DeviceRegistrationDeps) {
  const { api, identity, now, info, warn } = deps
  /** When each identity was last registered, by practice, person, device and key. */
  const recentRegistrations = new Map<string, number>()
  // People whose device list was read. Only a usable answer adds someone, so a failed check is
  // tried again at the next registration.
  const checkedOwners = new Set<string>()
  const inTurn = createInTurn()

  // The public key is part of the memo key, so a changed key under the same device id counts as
  // not yet registered.
  const memoKey = (practiceId: string, sub: string | null, deviceId: string, publicKey: string) =>
    [practiceId, sub ?? '', deviceId, publicKey].join('|')

  /** Identities from before owners were recorded may be this person's: the service's device list decides. */
  const needsCheck = (sub: string | null): sub is string =>
    sub !== null && !checkedOwners.has(sub) && identity.unclaimedDeviceIds().length > 0

  async function checkIdentity(token: string): Promise<void> {
    const sub = tokenSub(token)
    // Asked again inside the queue: a call that waited its turn may find that the one before it
    // has settled this person.
    if (!needsCheck(sub)) return
    const unclaimed = identity.unclaimedDeviceIds()
    // A failed request becomes null and is treated like a bad status: no one is marked as checked
    // and nothing is claimed.
    const answer = await api('/devices', { token, deviceHeader: false }).catch(() => null)
    const devices = recordOf(answer?.data).devices
    if (answer?.status !== 200 || !Array.isArray(devices)) {
      info('device_identity_check_unavailable', { status: answer?.status ?? 0 })
      return
    }
    checkedOwners.add(sub)
    const listed = new Set(listOf(devices).map((device) => textOrNull(recordOf(device).device_id)))
    // With d1 and d2 unclaimed and a list of d1 and a phone, only d1 is claimed; d2 stays
    // unclaimed for its own person.
    const own = unclaimed.filter((deviceId) => listed.has(deviceId))
    if (own.length > 0) identity.claimIdentity(own, sub)
    info('device_identity_kept', { reason: own.length > 0 ? 'listed' : 'other_person_paused' })
  }

  /** One check at a time, so that two sign-in paths never ask for the same person at once. */
  const settleIdentityCheck = (token: string): Promise<void> => inTurn('check', () => checkIdentity(token))

  // Resolves to false when registration is deferred or refused, but rejects when a request or the
  // key pair fails; registerDeviceKey turns that into false.
  async function register(practiceId: string, token: string, { again = false } = {}): Promise<boolean> {
    const sub = tokenSub(token)
    await settleIdentityCheck(token)
    // The check is still owed, so the list could not be read. Going on would make a second
    // identity for someone who may own the unclaimed one. A person who already holds an identity
    // here can go on with it.
    if (needsCheck(sub) && !identity.holdsIdentity(practiceId, sub)) {
      info('device_register_deferred', { reason: 'identity_check_unavailable' })
      return false
    }
    const { deviceId, publicKeyB64 } = await identity.ensureDeviceKeypair(practiceId, sub)
    const { device_name, os } = await deps.describeComputer()
    const { status, data } = await api('/devices/register', {
      method: 'POST',
      token,
      headers: { 'X-Kivo-Device-Id': deviceId },
      body: {
        device_id: deviceId,
        platform: DESKTOP_PLATFORM,
        device_name,
        os,
        app_id: deps.appId,
        public_key_b64: publicKeyB64,
        public_key: publicKeyB64,
      },
    })
    const removed = status === 409 && errorIn(data).code === 'DEVICE_REMOVED'
    // Only the first refusal starts over. The old identity must be forgotten before the retry, or
    // ensureDeviceKeypair would return the same device id; the again flag sends a second refusal
    // on to the failure below, which ends the recursion.
    if (removed && !again) {
      await identity.forgetIdentity(practiceId, sub, 'device_removed')
      for (const key of recentRegistrations.keys()) {
        // The separators on both sides make this match a whole field, not part of a longer id. A
        // Map allows deleting entries while its keys are walked.
        if (key.includes(`|${deviceId}|`)) recentRegistrations.delete(key)
      }
      return register(practiceId, token, { again: true })
    }
    if (status >= 400) {
      warn('device_register_failed', { status })
      return false
    }
    // Set only after success, so a failed attempt does not hold back the next one.
    recentRegistrations.set(memoKey(practiceId, sub, deviceId, publicKeyB64), now())
    const answer = recordOf(data)
    const keyId = idOf(answer.key_id) ?? idOf(answer.id)
    // An answer without a usable id still counts as registered; the stored key id is then left as
    // it was.
    if (keyId) deps.setKeyId(practiceId, deviceId, keyId)
    return true
  }

  /** Never rejects. */
  async function registerDeviceKey(practiceId: string, token: string): Promise<boolean> {
    try {
      // The await matters: without it a rejection would pass by this catch and reach the caller.
      return await register(practiceId, token)
    } catch (error) {
      warn('device_register_failed', { error: String(error) })
      return false
    }
  }

  /** At most every six hours for the same identity. */
  async function registerDeviceKeyOnce(practiceId: string, token: string): Promise<boolean> {
    const sub = tokenSub(token)
    // While a check is owed the memo is skipped, because ensuring a key pair here could make a new
    // identity before the device list has been asked.
    if (!needsCheck(sub)) {
      // A failure here only means no memo entry; the full registration below tries again and logs
      // what goes wrong.
      const pair = await identity.ensureDeviceKeypair(practiceId, sub).catch(() => null)
      const at = pair && recentRegistrations.get(memoKey(practiceId, sub, pair.deviceId, pair.publicKeyB64))
      if (at !== null && at !== undefined && now() - at < REGISTRATION_TTL_MS) return true
    }
    return registerDeviceKey(practiceId, token)
  }

  /** Only logs what a sign-in means for the existing identities; another person's are left alone. */
  async function noteSignInIdentity(sub: string | null): Promise<'none' | 'kept' | 'paused'> {
    if (!identity.hasDeviceIdentity()) return 'none'
    const last = await deps.lastKnownSignIn()
    const known = sub !== null && last !== null
    // If last time was Ana, then Ana gives same_account, Ben gives other_person_paused, and a null
    // person or no earlier sign-in gives previous_unknown.
    const reason = !known ? 'previous_unknown' : last.sub === sub ? 'same_account' : 'other_person_paused'
    info('device_identity_kept', { reason })
    return reason === 'other_person_paused' ? 'paused' : 'kept'
  }

  // Skips the six-hour memo and, unlike the other paths, throws on failure, so the caller learns
  // that the repair did not work.
  async function repairDeviceKeys(): Promise<void> {
    const session = await deps.activeSession()
    if (!session?.token || !session.practiceId) throw new Error('No active session')
    if (!(await registerDeviceKey(session.practiceId, session.token))) {
      throw new Error('device_key_registration_failed')
    }
  }

  return {
    registerDeviceKey,
    registerDeviceKeyOnce,
    settleIdentityCheck,
    noteSignInIdentity,
    repairDeviceKeys,
    // Clears only the memo: people already checked against the device list stay checked.
    forgetRegistrations: () => recentRegistrations.clear(),
  }
}
