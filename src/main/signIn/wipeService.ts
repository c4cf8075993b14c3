/*
 * Builds the wipe service by handing createWipe the real session store, device identity, database,
 * key erasure and file purge. It decides nothing itself: each entry ties a name that the wipe core
 * calls to a function of another module. What depends on the runtime sits inside arrow functions,
 * so it is read when the wipe runs and not on import. The last statement binds revoke in
 * lateBound.ts, through which other modules can call it without importing this one.
 */
import { join } from 'node:path'

import { apiClient } from '#main/core/api/apiClient.ts'
import { closePracticeWrites, meta, purgeLineData, snapshotDeviceRows } from '#main/core/database/db.ts'
import { deviceIdentity } from '#main/core/device/deviceIdentityService.ts'
import type { DeviceRowSnapshot } from '#main/core/device/deviceRowsStore.ts'
import { cryptoErase, practicesWithKeys } from '#main/core/erasure/keyErasureService.ts'
import { purgeFiles } from '#main/core/erasure/purgeFiles.ts'
import { classesFor } from '#main/core/erasure/purgeRegistry.ts'
import { revoke, stopSignal, wipeKeyScopes } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { createPendingStore } from '#main/core/pendingRecords.ts'
import { push } from '#main/core/push.ts'
import { runtime } from '#main/core/runtime.ts'
import { forgetSession } from '#main/core/session/sessionEnd.ts'
import { endsSessionOnly, sessionEndReason } from '#main/core/session/sessionEndReason.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { sessionStore, switchPending } from '#main/core/session/sessionService.ts'
import { REVOKE_PENDING_FILE } from '#main/core/wipeClasses.ts'

import { PROOF_RECORD_KEY } from './stepUp/proofKey.ts'
import { createWipe, type RevokePending } from './wipeCore.ts'

/**
 * The store gets a function for its path because this module is loaded while startApp.ts is still
 * being imported, before installRuntime has run.
 */
export const wipeService = createWipe({
  pending: createPendingStore<RevokePending<DeviceRowSnapshot>>(() => join(runtime().userData, REVOKE_PENDING_FILE)),
  session: {
    isStored: sessionStore.hasStoredSession,
    isSignedOut: sessionStore.isSignedOut,
    newestSignInAt: sessionStore.newestSignInAt,
    practiceId: sessionStore.storedSessionPracticeId,
    newestToken: sessionStore.getNewestSessionToken,
    owner: deviceIdentity.identityOwner,
    markSignedOut: sessionStore.markSignedOut,
    markErased: sessionStore.markDeviceErased,
    rememberIdentity: sessionStore.rememberLastIdentity,
    lastEndReason: sessionStore.lastEndReason,
    isSwept: sessionStore.signedOutSwept,
    markSwept: sessionStore.markSignedOutSwept,
  },
  // The reason is marked before the push, so a page that asks for it on receiving the message
  // finds it set.
  sayErased: (reason) => {
    sessionEndReason.markErased(reason)
    push.toAll('session-erased')
  },
  endsSessionOnly,
  dropPendingSwitch: switchPending.clear,
  raiseEpoch: sessionEpoch.raise,
  closePracticeWrites,
  stopSignal: stopSignal.run,
  forgetSession,
  // Asks for the device keys to be kept, unlike the full erase in eraseLocalData.ts, which purges
  // all the classes of 'erase_all'.
  purgePractice: () => purgeLineData({ keepDeviceKeys: true }),
  dropProofKey: () => meta.delete(PROOF_RECORD_KEY),
  forgetIdentity: (practiceId, sub) => deviceIdentity.forgetIdentity(practiceId, sub, 'removed'),
  snapshotDeviceRows,
  practicesWithKeys,
  cryptoErase,
  clearScreenStorage: () => runtime().shell.clearData(),
  wipeKeyScopes: wipeKeyScopes.run,
  // The mode picks the classes of files. Both folders go along because a file is listed by its
  // base folder and its name.
  deleteFiles: async (mode) => {
    const { userData, temp } = runtime()
    await purgeFiles({ classes: classesFor(mode), folders: { userData, temp }, warn: logger.warn })
  },
  api: apiClient,
  now: () => runtime().now(),
  info: logger.info,
  warn: logger.warn,
})

revoke.bind(wipeService.revoke)
