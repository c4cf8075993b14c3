/*
 * Builds the app's chat service by giving createSecureChat its real dependencies, among them
 * signed-in requests, file storage, the database store, line keys and the clock. Two functions of
 * its own find the current practice and tell whether the user was taken off a line. Loading the
 * module creates the service at once and ties its caches to the reset of decrypted views.
 */
import { randomUUID } from 'node:crypto'

import { followUps } from '#main/calls/feed/callFeedService.ts'
import { getFromStorage, putToStorage } from '#main/core/api/fileStorage.ts'
import { serviceClock } from '#main/core/api/serviceClock.ts'
import { within } from '#main/core/async/within.ts'
import { getDb } from '#main/core/database/db.ts'
import { notify } from '#main/core/desktop/notify.ts'
import { startSaving } from '#main/core/desktop/startSaving.ts'
import { contactEvents } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { decryptFieldFor, encryptFieldFor } from '#main/core/secrets/fieldEncryption.ts'
import { currentPracticeId, currentToken } from '#main/core/session/currentSession.ts'
import { decodeJwtPayload } from '#main/core/session/sessionClaims.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { onDecryptedViewsReset } from '#main/keys/decryptedViews.ts'
import { lineKeyCache, lineKeyManager } from '#main/keys/keysService.ts'
import { currentLineIds } from '#main/lines/currentLineIds.ts'
import { lineSyncService, openedHere, openSealedBytesForLine } from '#main/lines/feed/lineSyncService.ts'
import { linesService } from '#main/lines/linesService.ts'
import { notifyStored } from '#main/lines/signal/screenEvents.ts'
import { isAdmin } from '#shared/team/roles.ts'
import { oneMoreRun } from '#shared/values/oneMoreRun.ts'
import { textOrNull } from '#shared/values/read.ts'

import { rebuildImage } from './photos/imageRebuild.ts'
import { createPractice } from './secureChatContext.ts'
import { createSecureChat } from './secureChatCore.ts'
import { createSecureChatStore } from './secureChatStore.ts'

async function practice() {
  // Taken before the await, so that it belongs to the session in which the call began, and not to
  // one that started during the lookup.
  const isCurrent = sessionEpoch.guard()
  const practiceId = await currentPracticeId()
  return practiceId ? createPractice(practiceId, isCurrent, { encryptFieldFor, decryptFieldFor }) : null
}

/** New messages must not wait for a service that is silent. */
const MOST_WAIT_MS = 1000
const refreshLines = oneMoreRun(linesService.refreshFromServer)

/** No signal says that somebody was taken off a line, so this asks. Without an answer, they are still on it. */
async function hasLeftLine(lineId: string): Promise<boolean> {
  // A refresh that fails or overruns the wait ends here as "still on it".
  if (!(await within(MOST_WAIT_MS, refreshLines()).catch(() => null))) return false
  // A line that isn't listed, isn't gone, or was released doesn't count as left.
  const line = linesService.listKnown().find(({ id }) => id === lineId)
  if (!line?.gone || line.released) return false
  // Owners and admins see all lines of the practice: one that they miss has moved away.
  const practice_role = textOrNull(decodeJwtPayload((await currentToken()) ?? '')?.role)
  // A role that can't be read gives false too, so true needs both a line that is gone and a known
  // role that isn't an admin's.
  return practice_role !== null && !isAdmin({ practice_role })
}

export const secureChatService = createSecureChat({
  request: signedInRequest,
  putToStorage,
  getFromStorage,
  store: createSecureChatStore(getDb),
  practice,
  lineIds: currentLineIds,
  bookedPhoneOf: linesService.bookedPhoneOf,
  followUps,
  // Null when the cache holds no keypair for the line.
  linePublicKey: (lineId) => lineKeyCache.getKeypair(lineId)?.publicKey ?? null,
  openSealedBytesForLine,
  hasLineKey: lineSyncService.hasKeyFor,
  hasLeftLine,
  verifyPassword: lineKeyManager.verifyPassword,
  // When run() gives nothing, the event is skipped without an error, and the chat goes on.
  secureChatStarted: (phone, at) => contactEvents.run()?.secureChatStarted(phone, at),
  rebuildImage,
  startSaving,
  notify,
  notifyStored,
  openedHere,
  now: serviceClock.now,
  newId: randomUUID,
  info: logger.info,
  warn: logger.warn,
  error: logger.error,
})

// One call drops the cached keys, history, sessions and photos together, so none of them outlasts
// the others.
onDecryptedViewsReset(secureChatService.clearCaches)
