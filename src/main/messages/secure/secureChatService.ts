import { randomUUID } from 'node:crypto'

import { getFromStorage, putToStorage } from '#main/core/api/fileStorage.ts'
import { serviceClock } from '#main/core/api/serviceClock.ts'
import { getDb } from '#main/core/database/db.ts'
import { notify } from '#main/core/desktop/notify.ts'
import { startSaving } from '#main/core/desktop/startSaving.ts'
import { contactEvents } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { decryptFieldFor, encryptFieldFor } from '#main/core/secrets/fieldEncryption.ts'
import { currentPracticeId } from '#main/core/session/currentSession.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { onDecryptedViewsReset } from '#main/keys/decryptedViews.ts'
import { lineKeyCache, lineKeyManager } from '#main/keys/keysService.ts'
import { currentLineIds } from '#main/lines/currentLineIds.ts'
import { openSealedBytesForLine } from '#main/lines/feed/lineSyncService.ts'
import { notifyStored } from '#main/lines/signal/screenEvents.ts'

import { rebuildImage } from './photos/imageRebuild.ts'
import { createPractice } from './secureChatContext.ts'
import { createSecureChat } from './secureChatCore.ts'
import { createSecureChatStore } from './secureChatStore.ts'

async function practice() {
  const isCurrent = sessionEpoch.guard()
  const practiceId = await currentPracticeId()
  return practiceId ? createPractice(practiceId, isCurrent, { encryptFieldFor, decryptFieldFor }) : null
}

export const secureChatService = createSecureChat({
  request: signedInRequest,
  putToStorage,
  getFromStorage,
  store: createSecureChatStore(getDb),
  practice,
  lineIds: currentLineIds,
  linePublicKey: (lineId) => lineKeyCache.getKeypair(lineId)?.publicKey ?? null,
  openSealedBytesForLine,
  verifyPassword: lineKeyManager.verifyPassword,
  secureChatStarted: (phone, at) => contactEvents.run()?.secureChatStarted(phone, at),
  rebuildImage,
  startSaving,
  notify,
  notifyStored,
  now: serviceClock.now,
  newId: randomUUID,
  info: logger.info,
  warn: logger.warn,
  error: logger.error,
})

onDecryptedViewsReset(secureChatService.clearCaches)
