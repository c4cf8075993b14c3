/*
 * Wires the sign-in factories of this folder to the app's session store, device keys, broker and
 * window events, and exports the two services that result. The sign-out is built first because the
 * later parts take it in: the practice switch receives leavePractice, and the device sign-in
 * receives logout for removing whoever was here before. deviceStart and devicePoll then go both
 * into authService and into the browser flow. These parts share one sessionStore, so a session
 * stored by one is what the others read.
 */
import { apiClient } from '#main/core/api/apiClient.ts'
import { brokerClient } from '#main/core/api/brokerClient.ts'
import { legalHold } from '#main/core/api/legalHold.ts'
import { serviceClock } from '#main/core/api/serviceClock.ts'
import { computerTroubles } from '#main/core/computerTroubles.ts'
import { closePracticeWrites, purgeLineData } from '#main/core/database/db.ts'
import { resetNotifications } from '#main/core/desktop/notify.ts'
import { deviceIdentity } from '#main/core/device/deviceIdentityService.ts'
import { deviceRegistration } from '#main/core/device/deviceRegistrationService.ts'
import { linkApproval } from '#main/core/device/linkApproval.ts'
import { authPortalHost, kivoConfig } from '#main/core/kivoConfig.ts'
import {
  keysAreOpen,
  openKeysFromTransfer,
  renewSignal,
  shutKeys,
  stopSignal,
  wipeKeyScopes,
} from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { push } from '#main/core/push.ts'
import { runtime } from '#main/core/runtime.ts'
import { FieldUnreadableError } from '#main/core/secrets/fieldEncryptionCore.ts'
import { practiceContext } from '#main/core/session/practiceContext.ts'
import { practicePlace } from '#main/core/session/practicePlace.ts'
import { forgetSession, flushBeforeSignOut } from '#main/core/session/sessionEnd.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { sessionStore, switchPending } from '#main/core/session/sessionService.ts'

import { createAuthFlow } from './authFlow.ts'
import { createDeviceSignIn } from './deviceSignIn.ts'
import { idleLockService, unlockAttempts } from './lockService.ts'
import { isPortalUrl } from './portalUrl.ts'
import { createPracticeSwitch } from './practiceSwitch.ts'
import { createSessionContext } from './sessionContext.ts'
import { sessionRenewal } from './sessionRenewalService.ts'
import { createSignOut } from './signOut.ts'
import { stepUpProof } from './stepUp/stepUpProofService.ts'
import { wipeService } from './wipeService.ts'

/**
 * Asks for the runtime at each call, so loading this module does not need one yet.
 */
const now = () => runtime().now()
const { info, warn } = logger
const PORTAL_DOMAIN = kivoConfig.domain

/**
 * Supplies the effects of a sign-out; the order in which they run is decided in createSignOut, not
 * by the order of these properties.
 */
const { logout, leavePractice } = createSignOut({
  activeSession: sessionStore.getActiveSession,
  stopSignal: stopSignal.run,
  epoch: sessionEpoch,
  flushBeforeSignOut,
  forgetSession,
  forgetRenewalKey: sessionRenewal.forget,
  releaseSession: sessionStore.releaseSession,
  // Lifts what belonged to the session that ends, so the next person does not start with its key
  // trouble, link approval or practice mark.
  clearGates: () => {
    computerTroubles.set('key_missing', false)
    linkApproval.clear()
    linkApproval.sessionEnded()
    practiceContext.clear()
  },
  releaseLegalHold: legalHold.reset,
  // The identity is kept whatever the caller asks; only the fate of the onboarding key is left to
  // the caller.
  forgetDeviceKeys: ({ onboardingKey }) => deviceIdentity.forgetDeviceKeys({ keepIdentity: true, onboardingKey }),
  // Writes are closed before the purge, since one that landed after it would leave rows of the old
  // practice behind. The damage flag is lifted last, so a purge that throws leaves it as it was.
  purgePractice: () => {
    closePracticeWrites()
    purgeLineData({ keepDeviceKeys: true })
    computerTroubles.set('database_damaged', false)
  },
  eraseKeys: wipeService.afterSignOut,
  wipeKeyScopes: wipeKeyScopes.run,
  dropPendingSwitch: switchPending.clear,
  forgetRegistrations: deviceRegistration.forgetRegistrations,
  clearSession: sessionStore.clearSession,
  markSignedOut: sessionStore.markSignedOut,
  markSwept: sessionStore.markSignedOutSwept,
  rememberIdentity: sessionStore.rememberLastIdentity,
  resetNotices: resetNotifications,
  stopIdleLock: idleLockService.stop,
  resetAttempts: unlockAttempts.reset,
  clearBrowserStorage: () => runtime().shell.clearData(),
  warn,
})

/** A stored token that no key opens is a fault of this computer, and only a new sign-in gets past it. */
async function activeSessionOrTrouble() {
  try {
    const session = await sessionStore.getActiveSession()
    // A read that succeeds lifts the trouble, even when it finds no session.
    computerTroubles.set('key_missing', false)
    return session
  } catch (error) {
    // Another kind of error switches the flag off rather than leaving it, so it stands only for
    // the latest read. The error is thrown on, and the caller still has to handle it.
    computerTroubles.set('key_missing', error instanceof FieldUnreadableError)
    throw error
  }
}

/**
 * Session reads made through here keep key_missing up to date. The practice switch and the device
 * sign-in below read the store directly and do not touch that flag.
 */
const { getSession, isSignedIn } = createSessionContext({
  api: apiClient,
  broker: brokerClient,
  session: {
    active: activeSessionOrTrouble,
    clear: sessionStore.clearSession,
    store: sessionStore.upsertSession,
    setEmail: sessionStore.updateSessionEmail,
  },
  registerDevice: deviceRegistration.registerDeviceKeyOnce,
  // The practice is set at once, while the refresh runs on by itself, so reading the session does
  // not wait for it.
  setPractice: (practiceId, name) => {
    practicePlace.setPractice(practiceId, name)
    void practicePlace.refresh()
  },
  serviceNow: serviceClock.now,
  clockIsWrong: () => computerTroubles.has('clock_wrong'),
  testMode: process.env.KIVO_E2E_MODE === '1',
  now,
  info,
  warn,
})

/**
 * Shared by the practice switch and the device sign-in, so both announce a departure with the same
 * event.
 */
const previousSignedOut = () => push.toAll('AUTH_PREVIOUS_SIGNED_OUT')

/**
 * The pending record used here is the one that sign-out clears through dropPendingSwitch, so a
 * half-finished switch does not outlive the session it started from.
 */
const { switchPractice, resumePendingSwitch, finishSwitch, upgradeSession } = createPracticeSwitch({
  broker: brokerClient,
  activeSession: sessionStore.getActiveSession,
  storeSession: sessionStore.upsertSession,
  sessionRenewedAt: sessionStore.getSessionRenewedAt,
  leavePractice,
  practiceLeft: previousSignedOut,
  epochGuard: sessionEpoch.guard,
  pending: switchPending,
  revokePending: wipeService.isPending,
  clearPracticeMark: practiceContext.clear,
  now,
  info,
  warn,
})

const { deviceStart, devicePoll } = createDeviceSignIn({
  broker: brokerClient,
  portal: kivoConfig.authPortalUrl,
  productHint: kivoConfig.practiceScope ? 'kivo' : 'kivo_line',
  session: {
    active: sessionStore.getActiveSession,
    store: sessionStore.upsertSession,
    release: sessionStore.releaseSession,
    lastKnownSignIn: sessionStore.lastKnownSignIn,
    isSignedOut: sessionStore.isSignedOut,
  },
  settleWipe: wipeService.settle,
  // Where a trace of an earlier sign-in remains, this answers false and leaves the decision to the
  // account comparison in devicePoll. With no trace, the identity check is settled with the new
  // token first, and only then are the unclaimed device ids counted. A single one left makes
  // devicePoll sign out before it stores the session.
  keptKeysMayBeOthers: async (token) => {
    if (sessionStore.lastSignIn() || sessionStore.hasStoredSession() || sessionStore.isSignedOut()) return false
    await deviceRegistration.settleIdentityCheck(token)
    return deviceIdentity.unclaimedDeviceIds().length > 0
  },
  signOutPrevious: logout,
  previousSignedOut,
  noteIdentity: deviceRegistration.noteSignInIdentity,
  registerDevice: deviceRegistration.registerDeviceKey,
  // Step-up proof is enrolled once renewal has finished, and not at all when that rejects.
  enrollRenewal: async (session) => {
    await sessionRenewal.enrollAfterSignIn(session)
    await stepUpProof.enrollAfterSignIn(session)
  },
  keys: { isUnlocked: keysAreOpen.run, openFromTransfer: openKeysFromTransfer.run, shut: shutKeys.run },
  lock: { pending: idleLockService.lockPending, signedIn: idleLockService.signedIn },
  renewSignal: renewSignal.run,
  resetAttempts: unlockAttempts.reset,
  now,
  info,
  warn,
})

export const authService = {
  deviceStart,
  devicePoll,
  // A practice switch under way is finished before the session is read, so the answer does not
  // come from the middle of it. If finishing rejects, so does this call.
  getSession: async () => {
    await finishSwitch()
    return getSession()
  },
  isSignedIn,
  logout,
  switchPractice,
  resumePendingSwitch,
  upgradeSession,
  repairDeviceKeys: deviceRegistration.repairDeviceKeys,
}

export const authFlowService = createAuthFlow({
  deviceStart,
  devicePoll,
  // The address may come from the broker's answer, as deviceStart prefers that one for a plain
  // sign-in, so it is checked before it goes to the system's browser. Loopback hosts are allowed
  // only while the app is not packaged.
  openPortal: async (url) => {
    const hosts = { portalHost: authPortalHost, domain: PORTAL_DOMAIN, loopbackAllowed: !runtime().packaged }
    if (!isPortalUrl(url, hosts)) throw new Error('Refusing to open a non-Kivo URL for sign-in')
    await runtime().shell.openExternal(url)
  },
  lastIdentity: sessionStore.getLastSessionIdentity,
  completed: (requestId) => push.toAll('AUTH_FLOW_COMPLETED', { requestId }),
  // Does nothing when there is no main window.
  focusWindow: () => {
    const window = runtime().shell.windowOf('main')
    window?.show()
    window?.focus()
  },
  // The attempts are reset together with the lock, so those made before this sign-in do not count
  // against the next unlock.
  openLock: () => {
    idleLockService.unlock('lock_screen_sign_in')
    unlockAttempts.reset()
  },
  now,
  info,
})
