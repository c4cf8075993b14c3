/*
 * Builds the one session store of the main process from the real database, encryption, device
 * identity and HTTP client. Loading it has effects: the last lines bind the store's functions into
 * the late-bound slots and the client headers, so it must be loaded before those are used. The
 * store and the device functions are merged into a single object.
 */
import { join } from 'node:path'

import { apiBaseUrl } from '#main/core/api/apiClient.ts'
import { setDeviceHeaderProvider } from '#main/core/api/clientHeaders.ts'
import { httpRequest } from '#main/core/api/httpRequest.ts'
import { expectSessionEnd } from '#main/core/api/responseGates.ts'
import {
  closePracticeWrites,
  getDb,
  meta,
  openPracticeWrites,
  practiceWritesAreClosed,
} from '#main/core/database/db.ts'
import { deviceIdentity } from '#main/core/device/deviceIdentityService.ts'
import { linkApproval } from '#main/core/device/linkApproval.ts'
import { clearSession, getActiveSession, getNewestSessionToken } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { createSwitchPending } from '#main/core/pendingRecords.ts'
import { runtime } from '#main/core/runtime.ts'
import { decryptFieldFor, encryptFieldFor } from '#main/core/secrets/fieldEncryption.ts'
import { SWITCH_PENDING_FILE } from '#main/core/wipeClasses.ts'

import { practiceContext } from './practiceContext.ts'
import { createSessionStore } from './sessionCore.ts'
import { createSessionDevice } from './sessionDevice.ts'
import { sessionEpoch } from './sessionEpoch.ts'
import { createSessionRowsStore } from './sessionRowsStore.ts'

/**
 * Asks the runtime at each call, so loading this module doesn't need one yet.
 */
const now = () => runtime().now()

const device = createSessionDevice({
  ownDeviceIdFor: deviceIdentity.ownDeviceIdFor,
  request: httpRequest,
  apiUrl: apiBaseUrl,
  now,
  info: logger.info,
})

export const sessionStore = {
  ...createSessionStore({
    rows: createSessionRowsStore(getDb),
    meta,
    fields: { encryptFieldFor, decryptFieldFor },
    practiceWrites: { areClosed: practiceWritesAreClosed, open: openPracticeWrites, close: closePracticeWrites },
    epoch: sessionEpoch,
    // Called at the end of a sign-in, when the new session is stored and the epoch raised, so that
    // nothing here outlives the account it was for.
    accountChanged: () => {
      linkApproval.sessionEnded()
      linkApproval.clear()
      practiceContext.clear()
    },
    now,
  }),
  ...device,
  /** Requests still in flight with the token get a 401, which must not lock or clear anything. */
  releaseSession: (token: string): Promise<void> => {
    // Announced before the request goes out, because a 401 may arrive while the release is still
    // under way. This method has to follow `...device`, whose own releaseSession it replaces.
    expectSessionEnd(token)
    return device.releaseSession(token)
  },
}

/**
 * Path and encryption are passed as functions and looked up on use, not on import.
 */
export const switchPending = createSwitchPending(
  () => join(runtime().userData, SWITCH_PENDING_FILE),
  () => runtime().stringEncryption,
)

// The API client needs the session for every response, and importing this module would be a cycle.
getActiveSession.bind(sessionStore.getActiveSession)
getNewestSessionToken.bind(sessionStore.getNewestSessionToken)
// The async wrapper turns an error thrown by the database into a rejected promise.
clearSession.bind(async () => sessionStore.clearSession())
setDeviceHeaderProvider(sessionStore.deviceHeaderFor)
