/*
 * Assembles one object of line operations from smaller factories that share a single set of
 * dependencies. The core, member and call-from parts are built first, because the number part
 * takes their methods, and the part for lines without a key takes the core's list and the
 * call-from read. As the parts are spread into one object, a later part replaces an earlier method
 * of the same name. A change of people starts a delayed pass over keys and feeds, which the core
 * does not wait for.
 */
import { randomInt } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'

import { computerTroubles } from '#main/core/computerTroubles.ts'
import { getDb, meta } from '#main/core/database/db.ts'
import { createLinesStore } from '#main/core/database/linesStore.ts'
import { linkApproval } from '#main/core/device/linkApproval.ts'
import { closeSecureChats, contactNameFor, getActiveSession, noteServiceLines } from '#main/core/lateBound.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { requireSession } from '#main/core/session/currentSession.ts'
import { practicePlace } from '#main/core/session/practicePlace.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { unsettled } from '#main/core/unsettled.ts'
import { onDecryptedViewsReset } from '#main/keys/decryptedViews.ts'
import { deviceLinksService, lineKeyManager } from '#main/keys/keysService.ts'
import { whoIsSignedIn } from '#main/keys/vault/keyVaultService.ts'

import { createCallableLines } from './callableLines.ts'
import { createCallFromLines } from './callFromLines.ts'
import { lineSyncService, noteJoined, openSealedForLine } from './feed/lineSyncService.ts'
import { createLineFeatures } from './lineFeatures.ts'
import { createLineMembers } from './lineMembers.ts'
import { createLineNumbers } from './lineNumbers.ts'
import { createLineScheduling } from './lineScheduling.ts'
import { createLines } from './linesCore.ts'
import { createLineSettings } from './lineSettings.ts'
import { createShutLines } from './shutLines.ts'

const deps = {
  request: signedInRequest,
  requireSession,
  activeSession: getActiveSession.run,
  epochGuard: sessionEpoch.guard,
  store: createLinesStore(getDb),
  meta,
  callable: createCallableLines(meta),
  keys: lineKeyManager,
  ensureLineKeypair: lineKeyManager.ensureLineKeypair,
  closeSecureChats: closeSecureChats.run,
  unsettled,
  place: practicePlace,
  noteLines: noteServiceLines.run,
  // Read through a function at each call, so the runtime need not be there yet when this module
  // loads.
  packaged: () => runtime().packaged,
  now: () => runtime().now(),
  info: logger.info,
  warn: logger.warn,
  error: logger.error,
}

/**
 * The pause is drawn from 0 to 9,999 ms, as randomInt leaves out its upper bound.
 */
const SPREAD_MS = 10_000

/** A new line needs a key, keys change hands with the people, and whoever joined a line can read its feed. */
async function peopleChanged(): Promise<void> {
  // Taken before the pause: a guard taken after it could not notice that the session changed
  // meanwhile.
  const isCurrent = sessionEpoch.guard()
  // The practice's computers often notice at the same moment, and one key is enough.
  await wait(randomInt(SPREAD_MS))
  if (!isCurrent()) return
  // A failure here is only logged, so the feeds are still synced for the lines that have their
  // keys. Keys come first, so that the sync can already work with new ones.
  await lineKeyManager.makeMissingKeypairs().catch(warnOf(logger.warn, 'missing_line_keys_failed'))
  await lineSyncService.syncAll()
}

const lines = createLines({
  ...deps,
  peopleChanged: () => void peopleChanged(),
  joined: noteJoined,
  // Otherwise a client could go on writing to nobody.
  abandoned: (lineId) => void closeSecureChats.run(lineId).catch(warnOf(logger.warn, 'secure_chats_not_closed')),
})
const members = createLineMembers(deps)
const callFrom = createCallFromLines(deps)
/**
 * forgetCallers is taken out so that the spread below doesn't offer it to users of the service. It
 * is tied to the reset of the decrypted views instead.
 */
const { forgetCallers, ...scheduling } = createLineScheduling({
  ...deps,
  openSealedForLine,
  nameFor: contactNameFor.run,
})
onDecryptedViewsReset(forgetCallers)

/** The practice's lines, as this computer knows them and as the service changes them. */
export const linesService = {
  ...lines,
  ...members,
  ...callFrom,
  ...scheduling,
  ...createLineNumbers({ ...deps, ...lines, ...members, ...callFrom }),
  ...createLineSettings(deps),
  ...createLineFeatures(deps),
  ...createShutLines({
    list: lines.list,
    withoutKey: lineSyncService.withoutKey,
    readMemberships: callFrom.listCallFromLines,
    whoIsSignedIn,
    needsApproval: linkApproval.isRequired,
    // Asked anew at each call, since the trouble may come or go while the app runs.
    cannotReceive: () => computerTroubles.has('device_key_missing'),
    waitsForKeys: lineKeyManager.waitsForKeys,
    linksOf: deviceLinksService.list,
  }),
}
