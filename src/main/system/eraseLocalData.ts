/*
 * Supplies the real steps for erasing everything the app keeps on this computer;
 * createEraseLocalData runs them. Writers are stopped first, then the computer is removed from the
 * account, then the steps delete the session, rows, keys, keychain entries and files. The steps
 * for keys, entries and files throw when something is left, so that an incomplete erase is
 * reported as one. Some steps build on earlier ones, so their order is part of the design.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'

import { apiClient } from '#main/core/api/apiClient.ts'
import { legalHold } from '#main/core/api/legalHold.ts'
import { offlineStamps } from '#main/core/api/offlineStamps.ts'
import { expectSessionEnd } from '#main/core/api/responseGates.ts'
import { closePracticeWrites, practiceWritesAreClosed, purgeLineData } from '#main/core/database/db.ts'
import { resetNotifications } from '#main/core/desktop/notify.ts'
import { deviceIdentity } from '#main/core/device/deviceIdentityService.ts'
import { deviceRegistration } from '#main/core/device/deviceRegistrationService.ts'
import { linkApproval } from '#main/core/device/linkApproval.ts'
import { cryptoErase, practicesWithKeys } from '#main/core/erasure/keyErasureService.ts'
import { classesFor } from '#main/core/erasure/purgeRegistry.ts'
import { getActiveSession, stopSignal, wipeKeyScopes } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { keychain } from '#main/core/secrets/keychain.ts'
import { KEYCHAIN_SERVICE } from '#main/core/secrets/keychainCore.ts'
import { pageStorage } from '#main/core/secrets/pageStorage.ts'
import { practiceContext } from '#main/core/session/practiceContext.ts'
import { forgetSession } from '#main/core/session/sessionEnd.ts'
import { sessionEndReason } from '#main/core/session/sessionEndReason.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { sessionStore } from '#main/core/session/sessionService.ts'
import { filesOf } from '#main/core/wipeClasses.ts'
import { idleLockService, unlockAttempts } from '#main/signIn/lockService.ts'
import { wipeService } from '#main/signIn/wipeService.ts'

import { createEraseLocalData } from './eraseLocalDataCore.ts'

const ALL = classesFor('erase_all')

/**
 * A list of practices that can't be read becomes null. cryptoErase is still called, with an empty
 * list, but the step then fails even if that call reports ok, since keys may remain that nobody
 * could name.
 */
async function eraseKeys() {
  const practices = await practicesWithKeys().catch(() => null)
  const { ok } = await cryptoErase(practices ?? [], 'signout')
  if (!ok || !practices) throw new Error('KEYS_LEFT')
}

/** Also what no other step knows of: every entry under our name goes. */
async function deleteAllKeychainEntries() {
  // The device keys go through their own module first; the search after it picks up whatever is
  // still stored under the service name.
  await deviceIdentity.forgetDeviceKeys({ onboardingKey: true })
  const entries = await keychain.findCredentials(KEYCHAIN_SERVICE)
  // Waits for every deletion, so one refusal doesn't keep the others from going: if one of five
  // entries is refused, four are gone and the step still throws.
  const deleted = await Promise.allSettled(
    entries.map(({ account }) => keychain.deletePassword(KEYCHAIN_SERVICE, account)),
  )
  if (deleted.some(({ status }) => status === 'rejected')) throw new Error('ENTRIES_LEFT')
}

async function deleteFiles() {
  // Success is judged by what is on the disk afterwards, not by what eraseAll returns. Each listed
  // file is looked up in its base folder, a field of the runtime.
  await wipeService.eraseAll()
  const folders = runtime()
  if (filesOf(ALL).some(({ base, name }) => existsSync(join(folders[base], name)))) throw new Error('FILES_LEFT')
}

/**
 * Resets what these modules hold about the last user, so that the next sign-in doesn't start with
 * someone else's link approval, legal hold or unlock attempts.
 */
function forgetWhoWasHere() {
  linkApproval.clear()
  linkApproval.sessionEnded()
  practiceContext.clear()
  legalHold.reset()
  deviceRegistration.forgetRegistrations()
  resetNotifications()
  idleLockService.stop()
  unlockAttempts.reset()
}

export const eraseLocalData = createEraseLocalData({
  activeSession: getActiveSession.run,
  alreadyRevoked: sessionEndReason.revoked,
  expectSessionEnd,
  ownDeviceIdFor: deviceIdentity.ownDeviceIdFor,
  client: apiClient,
  // The sign-out mark set here is taken away by forget_sign_out, the last step, so it stands for
  // as long as the erase is under way.
  stopWriters: () => {
    // An erase that is cut short is at least a finished sign-out at the next start.
    sessionStore.markSignedOut()
    stopSignal.run()
    // A raised epoch ends work that began under the old one, which could otherwise write again
    // behind the steps.
    sessionEpoch.raise()
  },
  steps: {
    clear_session: sessionStore.clearSession,
    close_writes: closePracticeWrites,
    // Follows close_writes because the pause lasts for as long as practiceWritesAreClosed says so.
    pause_page_storage: () => pageStorage.pauseWhile(practiceWritesAreClosed),
    wipe_key_vault: () => wipeKeyScopes.run('sign_out'),
    forget_session: forgetSession,
    forget_state: forgetWhoWasHere,
    // Passes no keepDeviceKeys, unlike the purge of the wipe service.
    purge_data: () => purgeLineData({ classes: ALL }),
    erase_keys: eraseKeys,
    delete_keychain_entries: deleteAllKeychainEntries,
    clear_pages: () => runtime().shell.clearData(),
    delete_files: deleteFiles,
    forget_stamps: offlineStamps.forget,
    forget_sign_out: sessionStore.forgetSignOut,
  },
  info: logger.info,
  warn: logger.warn,
})
