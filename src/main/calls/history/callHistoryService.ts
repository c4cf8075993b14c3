/*
 * Builds the call history's services from the app's real database, session, keys and line feed.
 * One `deps` object is shared by the cores, so they work on the same stores and announce changes
 * in the same way. The history is created first, the fetch is built on it, and the marks and
 * recordings then receive the fetch's readBack.
 */
import {
  callbacksStore,
  callNotices,
  callsStore,
  mergeLocalCalls,
  standings,
} from '#main/calls/feed/callFeedService.ts'
import { getDb } from '#main/core/database/db.ts'
import { startSaving } from '#main/core/desktop/startSaving.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { decryptField } from '#main/core/secrets/fieldEncryption.ts'
import { requireSession } from '#main/core/session/currentSession.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { createSessionRowsStore } from '#main/core/session/sessionRowsStore.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { lineKeyManager } from '#main/keys/keysService.ts'
import { lineSyncService, openSealedForLine, openSealedOrNull, sealToLine } from '#main/lines/feed/lineSyncService.ts'
import { notifyStored } from '#main/lines/signal/screenEvents.ts'

import { createCallbacks } from './callbacksCore.ts'
import { createCallHistory } from './callHistoryCore.ts'
import { createCallHistoryStore } from './callHistoryStore.ts'
import { createHistoryFetch } from './historyFetchCore.ts'
import { createPracticeMarks } from './practiceMarksCore.ts'
import { createRecordings } from './recordingsCore.ts'
import { createServerCalls } from './serverCallsCore.ts'
import { createVoicemailAudio } from './voicemailAudioCore.ts'
import { createVoicemailsStore } from './voicemailsStore.ts'

const sessions = createSessionRowsStore(getDb)
/**
 * The cores pick what they need from this object. What just one of them needs is added where that
 * core is created.
 */
const deps = {
  calls: callsStore,
  callbacks: callbacksStore,
  history: createCallHistoryStore(getDb),
  voicemails: createVoicemailsStore(getDb),
  standings,
  merge: mergeLocalCalls,
  request: signedInRequest,
  requireSession,
  epochGuard: sessionEpoch.guard,
  // Looked up at each call, so a change of session takes effect without building the services
  // again. Without a session it is null, and lists for the practice are empty.
  activePractice: () => sessions.active()?.practice_id ?? null,
  changed: (lineId: string) => notifyStored({ type: 'calls', lineId }),
  now: () => runtime().now(),
  info: logger.info,
  warn: logger.warn,
  error: logger.error,
}
const history = createCallHistory(deps)
/**
 * readBack stays out of the exported service and is handed to the cores that must settle a lost
 * answer.
 */
const { fetchHistory, fetchMarks, fetchInsteadOfFeed, readBack } = createHistoryFetch({
  ...deps,
  announcing: callNotices.announcing,
  openOrNull: openSealedOrNull,
  oldestWaiting: history.oldestWaiting,
})

/**
 * The parts are spread into one object, so a method name may occur in one part only: a later part
 * would silently replace an earlier one.
 */
export const callHistoryService = {
  fetchHistory,
  fetchMarks,
  fetchInsteadOfFeed,
  ...history,
  ...createPracticeMarks({ ...deps, readBack }),
  ...createRecordings({ ...deps, readBack, sealToLine }),
  ...createServerCalls(deps),
}

/**
 * Kept apart from the history, as it alone here opens sealed audio and checks the password.
 */
export const voicemailAudioService = createVoicemailAudio({
  ...deps,
  open: openSealedForLine,
  verifyPassword: (password) => lineKeyManager.verifyPassword(password),
  startSaving,
})

export const callbacksService = createCallbacks({
  ...deps,
  decryptField,
  fetchAgain: lineSyncService.fetchAgain,
})
