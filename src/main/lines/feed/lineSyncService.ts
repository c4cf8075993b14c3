import { serviceClock } from '#main/core/api/serviceClock.ts'
import { sealPayload } from '#main/core/crypto/lineSealedBox.ts'
import { getDb } from '#main/core/database/db.ts'
import { createLinesStore } from '#main/core/database/linesStore.ts'
import { syncLines } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { currentPracticeId } from '#main/core/session/currentSession.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { lineKeyCache, updateLineKeys } from '#main/keys/keysService.ts'
import { notifyRenderer, notifyStored } from '#main/lines/signal/screenEvents.ts'

import { onLineSync } from './feedSteps.ts'
import { createFeedStore } from './feedStore.ts'
import { createLineSync } from './lineSyncCore.ts'
import { createOpenSealed } from './openSealed.ts'
import { forgetSettled, keepSettled, settledAmong } from './settledStore.ts'

export const { openSealedForLine, openAll, openSealedOrNull, openSealedBytesForLine } = createOpenSealed(lineKeyCache)

/** Null while this computer holds no key of the line. */
export function sealToLine(lineId: string, payload: unknown): string | null {
  const pair = lineKeyCache.getKeypair(lineId)
  return pair && sealPayload(payload, pair.publicKey).ciphertext_b64
}

/** Those of the messages that somebody had opened on this computer before a sign-in brings them again. */
export const openedHere = (ids: string[]): Set<string> => settledAmong(getDb(), ids, 'opened')

/** Colleagues have dealt with most of what came meanwhile, so the line counts as it does on a new computer. */
export function noteJoined(lineId: string): void {
  forgetSettled(getDb(), lineId, 'line')
  keepSettled(getDb(), lineId, serviceClock.now(), 'line')
}

export const lineSyncService = createLineSync({
  request: signedInRequest,
  practiceId: currentPracticeId,
  store: createFeedStore(getDb),
  lineIds: createLinesStore(getDb).ids,
  keyVersions: (lineId) => lineKeyCache.getAllKeypairs(lineId).map((pair) => pair.version),
  noteFirstRead: (lineId) => void keepSettled(getDb(), lineId, serviceClock.now(), 'line'),
  onBackgroundPass: (lineId) => notifyStored({ type: 'calls', lineId }),
  onState: () => notifyRenderer({ type: 'feeds' }),
  epochGuard: sessionEpoch.guard,
  now: () => runtime().now(),
  info: logger.info,
  warn: logger.warn,
})

syncLines.bind(lineSyncService.syncAll)
onLineSync('before', 'line_key_updates_check_failed', updateLineKeys)
