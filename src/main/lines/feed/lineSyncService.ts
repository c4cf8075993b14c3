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
import { GROUP_TEXT_MS } from '#main/lines/answeredStore.ts'
import { notifyRenderer, notifyStored } from '#main/lines/signal/screenEvents.ts'

import { onLineSync } from './feedSteps.ts'
import { createFeedStore } from './feedStore.ts'
import { createLineSync } from './lineSyncCore.ts'
import { createOpenSealed } from './openSealed.ts'
import { createSettledStore, type TimeSpan } from './settledStore.ts'

export const { openSealedForLine, openAll, openSealedOrNull, openSealedBytesForLine } = createOpenSealed(lineKeyCache)

/** Null while this computer holds no key of the line. */
export function sealToLine(lineId: string, payload: unknown): string | null {
  const pair = lineKeyCache.getKeypair(lineId)
  return pair && sealPayload(payload, pair.publicKey).ciphertext_b64
}

const settled = createSettledStore(getDb)
const settling = new Map<string, NodeJS.Timeout>()

function settleAnswered(lineId: string): void {
  if (settled.settleAnswered(lineId, serviceClock.now())) notifyStored({ type: 'sms', lineId })
}

/** An answer counts only once it can't be the first copy of a group text any more, so the line is looked at again. */
function settle(lineId: string, history: TimeSpan | null): void {
  if (history) settled.settleHistory(lineId, history, serviceClock.now())
  settleAnswered(lineId)
  if (settled.settleCallbacks(serviceClock.now())) notifyStored({ type: 'calls', lineId })
  clearTimeout(settling.get(lineId))
  const isCurrent = sessionEpoch.guard()
  const again = setTimeout(() => isCurrent() && settleAnswered(lineId), GROUP_TEXT_MS + 1000).unref()
  settling.set(lineId, again)
}

export const lineSyncService = createLineSync({
  request: signedInRequest,
  practiceId: currentPracticeId,
  store: createFeedStore(getDb),
  lineIds: createLinesStore(getDb).ids,
  keyVersions: (lineId) => lineKeyCache.getAllKeypairs(lineId).map((pair) => pair.version),
  settle,
  onBackgroundPass: (lineId) => notifyStored({ type: 'calls', lineId }),
  onBehind: () => notifyRenderer({ type: 'feeds' }),
  epochGuard: sessionEpoch.guard,
  now: () => runtime().now(),
  info: logger.info,
  warn: logger.warn,
})

syncLines.bind(lineSyncService.syncAll)
onLineSync('before', 'line_key_updates_check_failed', updateLineKeys)
