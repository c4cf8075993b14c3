import { randomBytes } from 'node:crypto'
import { join } from 'node:path'

import { serviceClock } from '#main/core/api/serviceClock.ts'
import { attempt } from '#main/core/async/attempt.ts'
import { computerTroubles } from '#main/core/computerTroubles.ts'
import { reopenDatabase, replaceDamagedDatabase } from '#main/core/database/db.ts'
import { deviceIdentity } from '#main/core/device/deviceIdentityService.ts'
import { renewSignal } from '#main/core/lateBound.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger, watchFailures } from '#main/core/logger.ts'
import { push } from '#main/core/push.ts'
import { onQuit } from '#main/core/quitting.ts'
import { runtime } from '#main/core/runtime.ts'
import { keychain } from '#main/core/secrets/keychain.ts'
import { forgetSession } from '#main/core/session/sessionEnd.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { sessionStore } from '#main/core/session/sessionService.ts'
import { removePrivateFile, writePrivateFile } from '#main/core/writePrivateFile.ts'
import { resetDecryptedViews } from '#main/keys/decryptedViews.ts'
import { lineSyncService } from '#main/lines/feed/lineSyncService.ts'
import { linesService } from '#main/lines/linesService.ts'

import { createComputerHealth } from './computerHealthCore.ts'

/** Enough for a page of texts with pictures. Random, so that a compressing file system needs the room too. */
const PROBE_BYTES = 2_000_000

async function diskHasRoom(): Promise<boolean> {
  const probe = join(runtime().userData, 'disk-probe')
  const written = await attempt(() => writePrivateFile(probe, randomBytes(PROBE_BYTES)))
  await attempt(() => removePrivateFile(probe))
  return written
}

async function fetchAgain(): Promise<void> {
  if (!sessionStore.hasActiveSession()) return
  await linesService.refreshFromServer()
  await lineSyncService.syncAll()
}

const catchUp = () => attempt(fetchAgain, warnOf(logger.warn, 'catch_up_failed'))

export const computerHealth = createComputerHealth({
  troubles: computerTroubles,
  diskHasRoom,
  keychainAnswers: () => attempt(keychain.retry),
  databaseIsWritable: reopenDatabase,
  clockOffsetMs: serviceClock.offsetMs,
  catchUp: () => void catchUp(),
})

export function watchComputerHealth(): void {
  watchFailures(computerHealth.noteFailure)
  serviceClock.onResponse(computerHealth.checkClock)
  computerTroubles.onChange((trouble, isPresent) => {
    logger[isPresent ? 'warn' : 'info']('computer_trouble', { trouble, present: isPresent })
    push.toMain('computer-health', computerTroubles.list())
  })
  onQuit(computerHealth.start())
}

/** Keys in the keychain, but a database that never saw a sign-in or a sign-out: the database was lost. */
export async function recoverLostDatabase(): Promise<void> {
  if (sessionStore.hasStoredSession() || sessionStore.isSignedOut() || deviceIdentity.hasDeviceIdentity()) return
  if ((await deviceIdentity.restoreFromKeychain()) > 0) computerTroubles.set('texts_lost', true)
}

/** Starts over with a new database. The session and the keys stay, and the practice's data is fetched again. */
export async function repairDatabase(): Promise<void> {
  if (!computerTroubles.has('database_damaged')) return
  sessionEpoch.raise()
  replaceDamagedDatabase()
  computerTroubles.set('database_damaged', false)
  await forgetSession()
  resetDecryptedViews()
  if (!deviceIdentity.hasDeviceIdentity()) await deviceIdentity.restoreFromKeychain()
  // The new epoch has ended what was still being tried, such as texts that wait to go out. A new socket starts it again.
  void catchUp().then(renewSignal.run)
}
