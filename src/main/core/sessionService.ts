/*
 * Wires the session store and the device functions to the services of the main process and exports
 * them as one object. It also provides the record of a pending practice switch. The closing lines
 * run on import and give other modules their way to the session, so whatever relies on those
 * bindings needs this module loaded first.
 */
import { join } from 'node:path'

import { apiBaseUrl } from './apiClient.ts'
import { setDeviceHeaderProvider } from './clientHeaders.ts'
import { closePracticeWrites, getDb, meta, openPracticeWrites, practiceWritesAreClosed } from './db.ts'
import { deviceIdentity } from './deviceIdentityService.ts'
import { decryptFieldFor, encryptFieldFor } from './fieldEncryption.ts'
import { httpRequest } from './httpRequest.ts'
import { clearSession, getActiveSession, getNewestSessionToken } from './lateBound.ts'
import { linkApproval } from './linkApproval.ts'
import { logger } from './logger.ts'
import { createSwitchPending } from './pendingRecords.ts'
import { practiceContext } from './practiceContext.ts'
import { expectSessionEnd } from './responseGates.ts'
import { runtime } from './runtime.ts'
import { createSessionStore } from './sessionCore.ts'
import { createSessionDevice } from './sessionDevice.ts'
import { sessionEpoch } from './sessionEpoch.ts'
import { createSessionRowsStore } from './sessionRowsStore.ts'
import { SWITCH_PENDING_FILE } from './wipeClasses.ts'

const now = () => runtime().now()

/**
 * Kept apart from the exported object because the releaseSession below calls the one made here.
 */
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
    // A renewal by the same person in the same practice doesn't get here, so its approvals and
    // practice context survive.
    accountChanged: () => {
      linkApproval.sessionEnded()
      linkApproval.clear()
      practiceContext.clear()
    },
    now,
  }),
  ...device,
  /** Calls still under way with the token hear that it has ended, which locks or clears nothing. */
  releaseSession: (token: string): Promise<void> => {
    // Has to come first: once the service handles the release, other calls with this token can be
    // refused. Being listed after `...device`, this version wins over the plain one.
    expectSessionEnd(token)
    return device.releaseSession(token)
  },
}

/**
 * Both arguments are functions, so the user data folder and the encryption are not needed until a
 * switch is read or written.
 */
export const switchPending = createSwitchPending(
  () => join(runtime().userData, SWITCH_PENDING_FILE),
  () => runtime().stringEncryption,
)

// The API client asks for the session with every answer, and can't import what itself calls the service.
getActiveSession.bind(sessionStore.getActiveSession)
getNewestSessionToken.bind(sessionStore.getNewestSessionToken)
// The store clears synchronously; wrapped like this, a failure reaches the caller as a rejection.
clearSession.bind(async () => sessionStore.clearSession())
setDeviceHeaderProvider(sessionStore.deviceHeaderFor)
