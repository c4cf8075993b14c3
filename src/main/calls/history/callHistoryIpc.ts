/*
 * Connects the channels for calls, voicemails, callbacks and blocked numbers to their services. A
 * request with arguments is checked against a schema, and its fields are then passed on in the
 * order that the service method expects. The schemas are built from a few shared pieces, so that
 * the same argument is checked alike on different channels. Marks differ from the rest in that
 * they also have an answer ready for arguments that fail the check.
 */
import { z } from 'zod'

import { blockedCallsService, blockedNumbersService } from '#main/calls/blocked/blockedService.ts'
import { checked, optionalNumber, strings, type HandlersOf } from '#main/ipc/handlers.ts'
import { BLOCK_SOURCES } from '#shared/calls/callHistory.ts'
import type * as channels from '#shared/ipcChannels/callHistory.ts'

import { callbacksService, callHistoryService as history, voicemailAudioService } from './callHistoryService.ts'
import { CRISIS_HANDLED, DONE, NOT_SPAM } from './practiceMarksCore.ts'

const ofLine = strings('lineId')
const ofCall = strings('callId')
const ofLineCall = strings('lineId', 'callId')
const ofVoicemail = strings('voicemailId')
const lineIds = z.array(z.string())
/**
 * An offset is accepted for lists of calls by line or practice. The voicemail lists use `newest`
 * instead, because the history reads nothing but the limit for them.
 */
const page = z.object({ limit: optionalNumber, offset: optionalNumber })
const newest = z.object({ limit: optionalNumber })
/**
 * Has no waiting flags, so a list by number gets older crises added but no other waiting calls.
 */
const withNumbers = newest.extend({ phones: z.array(z.string()) })
/**
 * A plain shape and not a schema, so that it can be passed to `extend` of both `page` and
 * `newest`.
 */
const withWaiting = { withWaiting: z.boolean().optional(), withOpen: z.boolean().optional() }
/**
 * Leaving out the number of days is allowed and makes the statistics count from the beginning.
 */
const ofLineSince = ofLine.extend({ sinceDays: optionalNumber })

/**
 * An empty id fails here and gets the prepared sentence, instead of reaching the service as a path
 * with a gap in it. `undo` may be left out and then means that the mark is set.
 */
const mark = z.object({ lineId: z.string().min(1), callId: z.string().min(1), undo: z.boolean().optional() })
/** Marks answer with a sentence, also for arguments that name no call. */
const refusing = (error: string) => () => ({ ok: false, error }) as const

/**
 * The type ties this object to the declared channels, so the compiler notices a channel without a
 * handler. Optional values are settled here: fetchHistory gets null for a missing limit or cursor,
 * while the lists pass undefined on and let the history choose 50. For a crisis, `undo` wins over
 * a reason that is sent along, since the method takes either the word or the reason.
 */
export const callHistoryHandlers: HandlersOf<typeof channels> = {
  CALLS_LIST: checked(ofLine.extend(page.shape).extend(withWaiting), ({ lineId, ...asked }) =>
    history.listCalls(lineId, asked),
  ),
  CALLS_LIST_ALL: checked(page.extend(withWaiting), (asked) => history.listAllCalls(asked)),
  CALLS_LIST_WITH: checked(withNumbers, ({ phones, limit }) => history.listCallsWith(phones, { limit })),
  CALLS_LATEST: checked(
    z.object({ handedOn: z.array(z.object({ phone: z.string(), until: z.number() })) }),
    ({ handedOn }) => history.latestCalls(handedOn),
  ),
  // Takes no arguments, so there is nothing to check. The practice comes from the active session
  // and can't be chosen by the caller.
  CALLS_OPEN_CRISES: () => history.openCrises(),
  CALLS_GET: checked(ofCall, ({ callId }) => history.getCall(callId)),
  CALLS_STATS: checked(ofLineSince, ({ lineId, sinceDays }) => history.getCallStats(lineId, sinceDays)),
  CALLS_LINE_SUMMARY: checked(ofLineSince, ({ lineId, sinceDays }) => history.getLineSummary(lineId, sinceDays)),
  CALLS_FETCH_HISTORY: checked(
    ofLine.extend({ limit: optionalNumber, cursor: z.string().optional() }),
    ({ lineId, limit = null, cursor = null }) => history.fetchHistory(lineId, { limit, cursor }),
  ),
  CALLS_FETCH_RECORDING: checked(ofLineCall, ({ lineId, callId }) => history.fetchRecording(lineId, callId)),
  CALLS_DELETE_RECORDING: checked(ofLineCall, ({ lineId, callId }) => history.deleteCallRecording(lineId, callId)),
  CALLS_CRISIS_HANDLED: checked(
    mark.extend({ reason: z.string().nullish() }),
    ({ lineId, callId, undo, reason = null }) =>
      history.setCrisisHandledOnServer(lineId, callId, undo ? 'undo' : { reason }),
    refusing(CRISIS_HANDLED.failed),
  ),
  CALLS_DONE: checked(
    mark,
    ({ lineId, callId, undo }) => history.setDoneOnServer(lineId, callId, undo ? 'undo' : 'done'),
    refusing(DONE.failed),
  ),
  CALLS_HOLD_WITH_MUSIC: checked(ofLine, ({ lineId }) => history.controlCall(lineId, 'hold')),
  CALLS_UNHOLD_WITH_MUSIC: checked(ofLine, ({ lineId }) => history.controlCall(lineId, 'unhold')),
  CALLS_CRISIS_CALLBACK: checked(strings('lineId', 'callId', 'number'), ({ lineId, callId, number }) =>
    history.crisisCallback(lineId, callId, number),
  ),

  VOICEMAILS_LIST: checked(ofLine.extend(newest.shape), ({ lineId, limit }) =>
    history.listVoicemails(lineId, { limit }),
  ),
  VOICEMAILS_LIST_ALL: checked(newest.extend(withWaiting), (asked) => history.listAllVoicemails(asked)),
  VOICEMAILS_LIST_WITH: checked(withNumbers, ({ phones, limit }) => history.listVoicemailsWith(phones, { limit })),
  VOICEMAILS_GET: checked(ofVoicemail, ({ voicemailId }) => history.getVoicemail(voicemailId)),
  VOICEMAILS_GET_BY_CALL_ID: checked(ofCall, ({ callId }) => history.getVoicemailByCallId(callId)),
  VOICEMAILS_MARK_LISTENED: checked(ofVoicemail, ({ voicemailId }) => history.markVoicemailListened(voicemailId)),
  VOICEMAILS_GET_DECRYPTED_AUDIO: checked(ofVoicemail, ({ voicemailId }) =>
    voicemailAudioService.getDecryptedAudio(voicemailId),
  ),
  VOICEMAILS_DOWNLOAD_AUDIO: checked(strings('voicemailId', 'password'), ({ voicemailId, password }) =>
    voicemailAudioService.downloadAudio(voicemailId, password),
  ),

  // Callbacks have a service of their own. They are marked done by their own id, not by the id of
  // the call they belong to.
  CALLBACKS_LIST_OPEN: () => callbacksService.listOpen(),
  CALLBACKS_FOR_CALL: checked(ofCall, ({ callId }) => callbacksService.forCall(callId)),
  CALLBACKS_MARK_DONE: checked(strings('id'), ({ id }) => callbacksService.markDone(id)),

  // Leaving out `lineIds` when blocking passes null on, which is different from an empty list.
  // Listing blocked calls requires both the lines and a number of days. Allowing a blocked call
  // goes to the history and not to the blocked services, because it is a mark on one call: it
  // takes the same arguments as Done and answers with a sentence in the same way.
  BLOCKED_NUMBERS_LIST: () => blockedNumbersService.list(),
  BLOCKED_NUMBERS_BLOCK: checked(
    strings('number').extend({ source: z.enum(BLOCK_SOURCES), lineIds: lineIds.optional() }),
    ({ number, source, lineIds: onLines = null }) => blockedNumbersService.block(number, source, onLines),
  ),
  BLOCKED_NUMBERS_UNBLOCK: checked(strings('number'), ({ number }) => blockedNumbersService.unblock(number)),
  BLOCKED_CALLS_LIST: checked(z.object({ lineIds, days: z.number() }), (given) =>
    blockedCallsService.list(given.lineIds, given.days),
  ),
  BLOCKED_CALLS_ALLOW: checked(
    mark,
    ({ lineId, callId, undo = false }) => history.allow(lineId, callId, undo),
    refusing(NOT_SPAM.failed),
  ),
}
