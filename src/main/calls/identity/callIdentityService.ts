/*
 * Connects the identity cache to the real session, device key, database and notifications, and
 * makes sure that it serves only the person this computer currently rings for. The lookups with a
 * time limit first determine that owner, which drops the cached logins when the person or practice
 * has changed, and only then ask the cache. Ring state and device id are read through the same
 * owner, so the order matters. The shared SIP credentials at the end ask for an identity through
 * this service too, and so get its time limit and its emergency fallback.
 */
import { apiClient } from '#main/core/api/apiClient.ts'
import type { CallOptions } from '#main/core/api/makeClient.ts'
import { attempt } from '#main/core/async/attempt.ts'
import { within } from '#main/core/async/within.ts'
import { meta } from '#main/core/database/db.ts'
import { notify } from '#main/core/desktop/notify.ts'
import { deviceIdentity } from '#main/core/device/deviceIdentityService.ts'
import { revoke } from '#main/core/lateBound.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { push } from '#main/core/push.ts'
import { runtime } from '#main/core/runtime.ts'
import { tokenSub } from '#main/core/session/sessionClaims.ts'
import { sessionEndReason } from '#main/core/session/sessionEndReason.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { sessionStore } from '#main/core/session/sessionService.ts'

import { createCallIdentities } from './callIdentitiesCore.ts'
import { unavailable, type CredentialPurpose, type IdentityResult } from './identityRecords.ts'
import { createRingOnlyLogin } from './ringOnlyLogin.ts'
import { createRingOnlyNotice } from './ringOnlyNoticeCore.ts'
import { createRingStateStore } from './ringStateStore.ts'
import { createSipCredentials } from './sipCredentialsCore.ts'

const FRESH_TIMEOUT_MS = 5000
const RING_TIMEOUT_MS = 8000
/**
 * Takes the place of a line id in the notice, since an unreadable session concerns no particular
 * line.
 */
const UNREADABLE_SESSION_NOTICE = '__session_unreadable__'

/** Whose identities are cached. */
let owner: { practiceId: string; sub: string | null; token: string | null } | null = null

const ringState = createRingStateStore(meta)
/**
 * A session that can't be read counts as none, so the ring-only path gets its chance.
 */
const activeSession = () => sessionStore.getActiveSession().catch(() => null)
/**
 * Depends on the owner, so withPractice must have run first. Without an owner this is null and the
 * cache answers NO_DEVICE.
 */
const deviceId = () => owner && deviceIdentity.ownDeviceIdFor(owner.practiceId, owner.sub)

async function requestWithSession(path: string, call?: CallOptions) {
  const token = (await activeSession())?.token
  return token ? apiClient(path, { ...call, token }) : null
}

export const ringOnlyNotice = createRingOnlyNotice({
  notify: (notice) => void attempt(() => notify(notice), warnOf(logger.warn, 'ring_only_notice_failed')),
  push: (state) => push.toAll('CALL_RING_ONLY_STOPPED_EVENT', state),
  log: logger.info,
})

const identities = createCallIdentities({
  deviceId,
  // Without a token no request is sent. The 401 given instead is what makes the cache try the
  // ring-only login.
  request: async (path, call) => (await requestWithSession(path, call)) ?? { status: 401, data: null },
  ringOnly: createRingOnlyLogin({
    client: apiClient,
    endedSignIn: sessionStore.getRingOnlySession,
    sessionIsUnreadable: async () => (await sessionStore.unreadableRingOnlySession()) !== null,
    sessionWasRevoked: sessionEndReason.revoked,
    deviceIdFor: deviceIdentity.ownDeviceIdFor,
    proof: deviceIdentity.deviceKeyRingProof,
    deviceRevoked: (scope) =>
      void revoke.run('device_revoked', scope).catch(warnOf(logger.warn, 'ring_only_revoke_failed')),
  }),
  onRingOnly: ringOnlyNotice.change,
  // Without an owner a line counts as having rung here, so that its notice is not held back.
  rangHere: (lineId) => !owner || ringState.rangHere(owner.practiceId, lineId),
  noteRinging: (lineId) => void (owner && ringState.noteRingReady(owner.practiceId, lineId)),
  persist: ringState,
  now: () => runtime().now(),
  log: logger.info,
})

function forget(): void {
  owner = null
  identities.clear()
}

/** Finds whom this computer rings for: the signed-in person, or the one whose sign-in ended without a sign-out. */
async function withPractice(): Promise<void> {
  const session = await activeSession()
  const token = session?.token || null
  // The ended sign-in is consulted only when the active session lacks a token or a practice.
  const ended = token && session?.practiceId ? null : await sessionStore.getRingOnlySession()
  // An unreadable session can still name its practice, but not its person, so the subject stays
  // null in that case.
  const practiceId =
    session?.practiceId || ended?.practiceId || (await sessionStore.unreadableRingOnlySession())?.practiceId
  // An unknown subject on either side does not count as a change of person: within the same
  // practice the cached identities are then kept.
  const sub = (token ? tokenSub(token) : ended?.sub) ?? null

  // Sign-out forgets the identities, but one requested during the sign-out must not reach the next person either.
  if (owner && (owner.practiceId !== practiceId || (owner.sub && sub && owner.sub !== sub))) forget()
  // This compares with the previous owner and so has to come before the assignment below. While
  // signed out the stored token is null, so the next sign-in counts as new and failures are
  // forgotten.
  if (token && token !== owner?.token) identities.forgetFailures()
  owner = practiceId ? { practiceId, sub, token } : null
}

/** A request that takes too long goes on, and its identity is there for the next caller. */
async function inTime(ms: number, step: () => Promise<IdentityResult>): Promise<IdentityResult> {
  // Finding the owner counts towards the limit too. A step that fails ends as a timeout for the
  // caller, just like one that is slow.
  const result = await within(ms, withPractice().then(step)).catch(warnOf(logger.warn, 'call_identity_failed'))
  return result ?? unavailable(0, 'TIMEOUT')
}

export const callIdentity = {
  async fresh(lineId: string, purpose: CredentialPurpose): Promise<IdentityResult> {
    const result = await inTime(FRESH_TIMEOUT_MS, () => identities.fresh(lineId, purpose))
    // A timeout says nothing against an earlier login, so an emergency call may still use one that
    // has not run out.
    return purpose ? identities.lastResort(lineId, result) : result
  },
  async forRing(lineId: string, refused: boolean): Promise<IdentityResult> {
    // Its erasure takes a while, in which the answers would differ.
    if (sessionEndReason.revoked()) return unavailable(403, 'SESSION_REVOKED')
    return inTime(RING_TIMEOUT_MS, () => identities.forRing(lineId, refused))
  },
  ringsByIdentity: identities.ringsByIdentity,
  setRingLines: identities.setRingLines,
  // Looks up the owner first, as the id of a previous person's device could otherwise be returned.
  thisDeviceId: () =>
    withPractice()
      .then(deviceId)
      .catch(() => null),
  /** Whether lines can go on ringing although there is no session. */
  async ringOnlyAvailable(): Promise<boolean> {
    if (sessionEndReason.revoked()) return false
    // An ended sign-in is enough only if this computer has a device id for it.
    if (await sessionStore.getRingOnlySession()) return (await callIdentity.thisDeviceId()) !== null
    if (await sessionStore.unreadableRingOnlySession()) {
      logger.info('ring_only_session_unreadable', {})
      // The lines can't ring in this case, so the user is told and the answer is still false.
      ringOnlyNotice.change({ lineId: UNREADABLE_SESSION_NOTICE, stopped: true, code: 'SESSION_UNREADABLE' })
    }
    return false
  },
  forget,
}

export const { fetchSipCredentials, credentialsFor } = createSipCredentials({
  get: requestWithSession,
  // Goes through the service and not straight to the cache, so that the owner is checked first.
  identity: (lineId, purpose) => callIdentity.fresh(lineId, purpose),
  meta,
  epochGuard: sessionEpoch.guard,
  info: logger.info,
  warn: logger.warn,
})
