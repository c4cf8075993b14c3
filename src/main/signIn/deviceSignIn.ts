/*
 * Signs a person in through the browser: deviceStart gets a code and a portal address from the
 * broker, and devicePoll is called with that code until an approval becomes a stored session. An
 * approval goes through fixed steps: find the practice, compare the account, settle an old wipe,
 * sign out whoever was here, store the session, register the device and open the keys. The
 * refusals over practice and account come before the first change, so they leave the computer as
 * it was. Nothing is kept here between calls; state lives behind the given dependencies.
 */
import type { ApiClient } from '#main/core/api/makeClient.ts'
import { quietly } from '#main/core/async/quietly.ts'
import type { ActiveSession } from '#main/core/lateBound.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { decodeJwtPayload } from '#main/core/session/sessionClaims.ts'
import type { SignInAccount } from '#main/core/session/signInMemory.ts'
import type { DeviceTransfer } from '#shared/account/keyApi.ts'
import { ONBOARDING_PRACTICE, type DeviceCodeStart, type DevicePollResult } from '#shared/account/session.ts'
import { idOf, recordOf, textOrNull } from '#shared/values/read.ts'

import { intervalOf, readPoll, sessionFrom } from './pollAnswer.ts'
import { RETURN_TO, buildAuthPortalUrl, type PortalParams } from './portalUrl.ts'

export type StartArgs = Pick<PortalParams, 'practiceId' | 'mode' | 'flow'>

export interface DeviceSignInDeps {
  broker: ApiClient
  portal: string
  productHint: string
  session: {
    active: () => Promise<ActiveSession | null>
    store: (session: ActiveSession) => Promise<void>
    release: (token: string) => Promise<void>
    lastKnownSignIn: () => Promise<SignInAccount | null>
    isSignedOut: () => boolean
  }
  /** Finishes an interrupted sign-out or wipe first, which would otherwise erase the new session. */
  settleWipe: () => Promise<void>
  /** After a lost database: whether the keys that were kept may be those of anyone but this token's person. */
  keptKeysMayBeOthers: (token: string) => Promise<boolean>
  signOutPrevious: () => Promise<void>
  previousSignedOut: () => void
  noteIdentity: (sub: string | null) => Promise<unknown>
  /**
   * False makes devicePoll answer device_key_registration_failed; the session has been stored by
   * then.
   */
  registerDevice: (practiceId: string, token: string) => Promise<boolean>
  enrollRenewal: (session: { token: string; practiceId: string; email: string | null }) => Promise<void>
  keys: {
    isUnlocked: () => Promise<boolean> | boolean
    openFromTransfer: (record: DeviceTransfer, deviceCode: string) => Promise<void>
    shut: () => void
  }
  lock: { pending: () => boolean; signedIn: (via: string) => void }
  renewSignal: () => void
  resetAttempts: () => void
  now: () => number
  info: LogEvent
  warn: LogEvent
}

/**
 * A missing person or practice matches nothing, not even another missing one: Dana without a
 * practice is not the same account as Dana without a practice.
 */
function sameAccount(expected: SignInAccount | null, got: SignInAccount): boolean {
  return Boolean(
    expected && got.sub && got.practiceId && got.sub === expected.sub && got.practiceId === expected.practiceId,
  )
}

/** The two requests of a browser sign-in: getting a device code, and polling for its result. */
export function createDeviceSignIn(deps: DeviceSignInDeps) {
  const { broker, session, now, info, warn } = deps

  async function deviceStart(args: StartArgs = {}): Promise<DeviceCodeStart> {
    const { status, data } = await broker('/device/start', {
      method: 'POST',
      body: { client_context: { product_hint: deps.productHint, return_to: RETURN_TO } },
    })
    const body = recordOf(data)
    const userCode = textOrNull(body.user_code)
    const deviceCode = textOrNull(body.device_code)
    // A success status is not enough, since polling cannot go on without the device code.
    if (status >= 400 || !userCode || !deviceCode) throw new Error('Device start failed')
    const own = buildAuthPortalUrl(deps.portal, { userCode, deviceCode, productHint: deps.productHint, ...args })
    // The broker's own address serves a plain sign-in. It was not told of a mode or flow in the
    // request above, so with either of them the address built here is used instead.
    const given = textOrNull(body.verification_url) ?? textOrNull(body.verification_uri)
    return {
      userCode,
      deviceCode,
      verificationUrl: args.mode || args.flow ? own : (given ?? own),
      ...intervalOf(body),
    }
  }

  // expect names the account that must come back, as the lock screen requires. Without it another
  // account may sign in, and whoever was here is signed out first.
  async function devicePoll(args: { deviceCode: string; expect?: SignInAccount }): Promise<DevicePollResult> {
    const answer = await broker('/device/poll', { method: 'POST', body: { device_code: args.deviceCode } })
    const body = recordOf(answer.data)
    // Logs whether a token came, not the token itself.
    info('device_poll_response', {
      status: answer.status,
      poll_status: body.status,
      has_access_token: Boolean(body.access_token),
      has_session: Boolean(body.session),
      has_practice: Boolean(body.practice),
      has_setup_result: Boolean(body.setup_result),
    })
    // readPoll settles the answers that are not an approval; when it gives nothing, the body is
    // handled as one.
    return readPoll(answer) ?? approved(body, args)
  }

  /** Null for someone without a practice, "unknown" when the broker failed: whoever has one would lose what is here. */
  async function practiceOfToken(token: string): Promise<{ practiceId: string | null } | 'unknown'> {
    const { status, data } = await broker('/session/me', { token })
    const body = recordOf(data)
    const practice = recordOf(body.practice)
    const practiceId = idOf(practice.practice_id) ?? idOf(body.practice_id) ?? idOf(practice.id)
    info('session_me_from_poll', { status, practice_id: practiceId })
    // A 429 or a 5xx says nothing about the person, so the sign-in stops. A 404, or a 200 without
    // an id, counts as having no practice and leads to onboarding.
    if (status === 429 || status >= 500) return 'unknown'
    if (status < 400 && practiceId) return { practiceId }
    info('device_poll_no_practice', { reason: 'deferred_onboarding' })
    return { practiceId: null }
  }

  async function approved(
    body: Record<string, unknown>,
    { deviceCode, expect }: { deviceCode: string; expect?: SignInAccount },
  ): Promise<DevicePollResult> {
    const { token, tokenExpiry, practiceId: named } = sessionFrom(body, now())
    info('device_poll_resolved', { resolved_practice_id: named })
    // An approval without a token is reported as pending, so the caller can poll again. The debug
    // text lists the names of the fields, not their values.
    if (!token)
      return {
        status: 'pending',
        debug: `No token in 200 OK (Keys: ${Object.keys(body).join(',')})`,
        ...intervalOf(body),
      }
    // The extra request is made only when the approval itself names no practice.
    const found = named ? { practiceId: named } : await practiceOfToken(token)
    if (found === 'unknown') return { status: 'error', error: 'practice_unknown' }
    const { practiceId } = found
    const claims = decodeJwtPayload(token)
    const sub = textOrNull(claims?.sub)
    // A token without a subject becomes an empty one, which sameAccount refuses, so it cannot pass
    // the lock screen.
    const account = { sub: sub ?? '', practiceId }

    if (expect && !sameAccount(expect, account)) {
      info('lock_sign_in_different_account')
      return { status: 'error', error: 'different_account' }
    }
    await deps.settleWipe()
    // With expect the account has just been found equal, so there is nobody else to sign out. The
    // kept keys are asked about only when the comparison of accounts finds no reason.
    if (!expect && ((await mustSignOutFirst(account)) || (await deps.keptKeysMayBeOthers(token)))) {
      await deps.signOutPrevious()
      deps.previousSignedOut()
    }
    return storeSignIn({ token, tokenExpiry, practiceId, sub, email: textOrNull(claims?.email) }, body, deviceCode, {
      again: expect !== undefined,
    })
  }

  /** Whoever signs in finds nothing of another person, nor of another practice: their records would mix. */
  async function mustSignOutFirst({ sub, practiceId }: SignInAccount): Promise<boolean> {
    const last = await session.lastKnownSignIn().catch(() => null)
    // A lock that gives no answer counts as open here, but as locked in openKeys.
    const locked = quietly(deps.lock.pending) ?? false
    const sameSub = last !== null && last.sub === sub
    // Behind a lock the doubtful case goes against the newcomer: with no known account the
    // relation is 'unknown' and signs out. Dana at willow, then Dana at harbor, is
    // 'other_practice' and signs out too. If Dana had no practice before, it is
    // 'same_practice_less' and her data stays, as there is no earlier practice to mix with.
    if (locked) {
      const relation = !last
        ? 'unknown'
        : sameAccount(last, { sub, practiceId })
          ? 'same'
          : !sameSub
            ? 'different'
            : last.practiceId
              ? 'other_practice'
              : 'same_practice_less'
      info('sign_in_over_lock', { account: relation })
      return relation !== 'same' && relation !== 'same_practice_less'
    }
    // Without a lock, only a known difference counts, so a missing last account signs nobody out.
    // After a sign-out there is nobody left to remove.
    const otherPerson = Boolean(sub && last && !sameSub)
    const otherPractice = Boolean(sameSub && last.practiceId && last.practiceId !== practiceId)
    if (!(otherPerson || otherPractice) || session.isSignedOut()) return false
    info('sign_in_previous_person_signed_out', { other_practice: otherPractice })
    return true
  }

  async function storeSignIn(
    given: {
      token: string
      tokenExpiry: number | null
      practiceId: string | null
      sub: string | null
      email: string | null
    },
    body: Record<string, unknown>,
    deviceCode: string,
    { again }: { again: boolean },
  ): Promise<DevicePollResult> {
    const { token, tokenExpiry, practiceId, sub, email } = given
    const before = await session.active().catch(() => null)
    // The old token is released only if it differs, because otherwise the session about to be
    // stored would be released. A failed release does not stop the sign-in.
    if (before?.token && before.token !== token) await session.release(before.token).catch(() => {})
    await deps.noteIdentity(sub).catch(() => null)
    await session.store({ practiceId: practiceId ?? ONBOARDING_PRACTICE, token, tokenExpiry, userEmail: email })

    // Someone still in onboarding has no practice to register a device key for, so both steps are
    // skipped.
    if (practiceId && practiceId !== ONBOARDING_PRACTICE) {
      if (!(await deps.registerDevice(practiceId, token)))
        return { status: 'error', error: 'device_key_registration_failed' }
      // Not awaited, so the sign-in does not wait for the enrolment.
      void deps.enrollRenewal({ token, practiceId, email })
    }
    await openKeys(body, deviceCode, again)
    // Must come after openKeys, which asks whether the lock is still pending. With the lock lifted
    // first, keys opened under an older password would stay open.
    quietly(() => deps.lock.signedIn(again ? 'lock_screen_sign_in' : 'sign_in'))
    quietly(deps.resetAttempts)
    quietly(deps.renewSignal)
    return { status: 'authorized', token }
  }

  /**
   * Behind the lock, open keys stay open only for the password that opens them: it may merely have been reset. Not every
   * sign-in brings one, since the browser may have been signed in already.
   */
  async function openKeys(body: Record<string, unknown>, deviceCode: string, again: boolean): Promise<void> {
    const record = recordOf(body.encrypted_derived_key)
    const [nonce, ciphertext, salt] = [record.nonce, record.ciphertext, record.salt].map(textOrNull)
    const areOpen = await deps.keys.isUnlocked()
    const isBehindLock = quietly(deps.lock.pending) !== false
    // Signing in again with open keys and no lock leaves nothing to open or prove.
    if (again && areOpen && !isBehindLock) return
    try {
      // A missing part takes the same path as a transfer that fails to open.
      if (!nonce || !ciphertext || !salt) throw new Error('NO_TRANSFER')
      await deps.keys.openFromTransfer({ nonce, ciphertext, salt }, deviceCode)
      info('line_keys_auto_initialized_from_transfer')
    } catch (error) {
      warn('line_keys_auto_init_failed', { error: String(error) })
      // The sign-in itself still succeeds. Keys that were closed stay closed, and open ones are
      // shut only behind the lock.
      if (areOpen && isBehindLock) deps.keys.shut()
    }
  }

  return { deviceStart, devicePoll }
}
