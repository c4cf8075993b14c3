import { existsSync } from 'node:fs'
import { join } from 'node:path'

import { idleLockService, unlockAttempts } from '#main/signIn/lockService.ts'
import { wipeService } from '#main/signIn/wipeService.ts'

import { apiClient } from './apiClient.ts'
import { closePracticeWrites, purgeLineData } from './db.ts'
import { deviceIdentity } from './deviceIdentityService.ts'
import { deviceRegistration } from './deviceRegistrationService.ts'
import { createEraseLocalData } from './eraseLocalDataCore.ts'
import { keychain } from './keychain.ts'
import { KEYCHAIN_SERVICE } from './keychainCore.ts'
import { cryptoErase, practicesWithKeys } from './keyErasureService.ts'
import { getActiveSession, stopSignal, wipeKeyScopes } from './lateBound.ts'
import { legalHold } from './legalHold.ts'
import { linkApproval } from './linkApproval.ts'
import { logger } from './logger.ts'
import { resetNotifications } from './notify.ts'
import { offlineStamps } from './offlineStamps.ts'
import { practiceContext } from './practiceContext.ts'
import { classesFor } from './purgeRegistry.ts'
import { expectSessionEnd } from './responseGates.ts'
import { runtime } from './runtime.ts'
import { forgetSession } from './sessionEnd.ts'
import { sessionEndReason } from './sessionEndReason.ts'
import { sessionEpoch } from './sessionEpoch.ts'
import { sessionStore } from './sessionService.ts'
import { filesOf } from './wipeClasses.ts'

const ALL = classesFor('erase_all')

async function eraseKeys() {
  const { ok } = await cryptoErase(await practicesWithKeys().catch(() => []), 'signout')
  if (!ok) throw new Error('KEYS_LEFT')
}

/** Also what no other step knows of: every entry under our name goes. */
async function deleteAllKeychainEntries() {
  await deviceIdentity.forgetDeviceKeys({ onboardingKey: true })
  const entries = await keychain.findCredentials(KEYCHAIN_SERVICE)
  const deleted = await Promise.allSettled(
    entries.map(({ account }) => keychain.deletePassword(KEYCHAIN_SERVICE, account)),
  )
  if (deleted.some(({ status }) => status === 'rejected')) throw new Error('ENTRIES_LEFT')
}

async function deleteFiles() {
  await wipeService.eraseAll()
  const folders = runtime()
  if (filesOf(ALL).some(({ base, name }) => existsSync(join(folders[base], name)))) throw new Error('FILES_LEFT')
}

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
  stopWriters: () => {
    // An erase that is cut short is at least a finished sign-out at the next start.
    sessionStore.markSignedOut()
    stopSignal.run()
    sessionEpoch.raise()
  },
  steps: {
    clear_session: sessionStore.clearSession,
    close_writes: closePracticeWrites,
    wipe_key_vault: () => wipeKeyScopes.run('sign_out'),
    forget_session: forgetSession,
    forget_state: forgetWhoWasHere,
    purge_data: () => purgeLineData({ classes: ALL }),
    erase_keys: eraseKeys,
    delete_keychain_entries: deleteAllKeychainEntries,
    clear_pages: () => runtime().shell.clearData('all'),
    delete_files: deleteFiles,
    forget_stamps: offlineStamps.forget,
  },
  info: logger.info,
  warn: logger.warn,
})
