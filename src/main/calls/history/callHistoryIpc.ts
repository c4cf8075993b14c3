import type { HandlersOf } from '#main/ipc/handlers.ts'
import type * as channels from '#shared/ipcChannels/callHistory.ts'
import { numberOrNull, recordOf, textOf, textOrNull, textsIn } from '#shared/read.ts'

import { callbacksService, callHistoryService as history, voicemailAudioService } from './callHistoryService.ts'
import { CRISIS_HANDLED, DONE, NOT_SPAM } from './practiceMarksCore.ts'

const blocked = () => import('#main/calls/blocked/blockedService.ts')

/** Marks answer with a sentence, also for arguments that name no call. */
function marking<Result>(
  failed: string,
  run: (lineId: string, callId: string, given: Record<string, unknown>) => Result,
) {
  return (argument: unknown) => {
    const given = recordOf(argument)
    const [lineId, callId] = [textOrNull(given.lineId), textOrNull(given.callId)]
    return lineId && callId ? run(lineId, callId, given) : ({ ok: false, error: failed } as const)
  }
}

export const callHistoryHandlers: HandlersOf<typeof channels> = {
  CALLS_LIST: ({ lineId, ...page }) => history.listCalls(textOf(lineId), page),
  CALLS_LIST_ALL: (page) => history.listAllCalls(page),
  CALLS_GET: ({ callId }) => history.getCall(textOf(callId)),
  CALLS_STATS: ({ lineId, sinceDays }) => history.getCallStats(textOf(lineId), numberOrNull(sinceDays)),
  CALLS_LINE_SUMMARY: ({ lineId, sinceDays }) => history.getLineSummary(textOf(lineId), numberOrNull(sinceDays)),
  CALLS_GET_TRANSCRIPT: ({ callId }) => history.getTranscript(textOf(callId)),
  CALLS_FETCH_HISTORY: ({ lineId, limit, cursor }) =>
    history.fetchHistory(lineId, { limit: numberOrNull(limit), cursor: textOrNull(cursor) }),
  CALLS_FETCH_RECORDING: ({ lineId, callId }) => history.fetchRecording(lineId, callId),
  CALLS_DELETE_RECORDING: ({ lineId, callId }) => history.deleteCallRecording(lineId, callId),
  CALLS_MARK_SEEN: ({ callId }) => history.markCallSeen(textOf(callId)),
  CALLS_CRISIS_HANDLED: marking(CRISIS_HANDLED.failed, (lineId, callId, { undo, reason = null }) =>
    history.setCrisisHandledOnServer(lineId, callId, undo === true ? 'undo' : { reason }),
  ),
  CALLS_DONE: marking(DONE.failed, (lineId, callId, { undo }) =>
    history.setDoneOnServer(lineId, callId, undo === true ? 'undo' : 'done'),
  ),
  CALLS_ANSWER_CALL: ({ lineId }) => history.controlCall(lineId, 'answer'),
  CALLS_HANGUP_ACTIVE: ({ lineId }) => history.controlCall(lineId, 'hangup'),
  CALLS_SEND_TO_VOICEMAIL: ({ lineId }) => history.controlCall(lineId, 'voicemail'),
  CALLS_HOLD_WITH_MUSIC: ({ lineId }) => history.controlCall(lineId, 'hold'),
  CALLS_UNHOLD_WITH_MUSIC: ({ lineId }) => history.controlCall(lineId, 'unhold'),
  CALLS_CRISIS_CALLBACK: ({ lineId, callId, number }) => history.crisisCallback(lineId, textOf(callId), textOf(number)),

  VOICEMAILS_LIST: ({ lineId, ...page }) => history.listVoicemails(textOf(lineId), page),
  VOICEMAILS_LIST_ALL: (page) => history.listAllVoicemails(page),
  VOICEMAILS_GET: ({ voicemailId }) => history.getVoicemail(textOf(voicemailId)),
  VOICEMAILS_GET_BY_CALL_ID: ({ callId }) => history.getVoicemailByCallId(textOf(callId)),
  VOICEMAILS_MARK_LISTENED: ({ voicemailId }) => history.markVoicemailListened(textOf(voicemailId)),
  VOICEMAILS_DELETE: ({ voicemailId }) => history.deleteVoicemail(textOf(voicemailId)),
  VOICEMAILS_GET_DECRYPTED_AUDIO: ({ voicemailId }) => voicemailAudioService.getDecryptedAudio(textOf(voicemailId)),
  VOICEMAILS_DOWNLOAD_AUDIO: ({ voicemailId, password }) =>
    voicemailAudioService.downloadAudio(textOf(voicemailId), textOf(password)),
  VOICEMAILS_SAVE_TRANSCRIPT: ({ voicemailId, transcript }) =>
    voicemailAudioService.saveTranscript(textOf(voicemailId), textOf(transcript)),
  VOICEMAILS_GET_TRANSCRIPT: ({ voicemailId }) => voicemailAudioService.getTranscript(textOf(voicemailId)),

  CALLBACKS_LIST_OPEN: () => callbacksService.listOpen(),
  CALLBACKS_FOR_CALL: ({ callId }) => callbacksService.forCall(textOf(callId)),
  CALLBACKS_MARK_DONE: ({ id }) => callbacksService.markDone(textOf(id)),

  BLOCKED_NUMBERS_LIST: async () => (await blocked()).blockedNumbersService.list(),
  BLOCKED_NUMBERS_BLOCK: async ({ number, source, lineIds }) =>
    (await blocked()).blockedNumbersService.block(
      textOf(number),
      source,
      Array.isArray(lineIds) ? textsIn(lineIds) : null,
    ),
  BLOCKED_NUMBERS_UNBLOCK: async ({ number }) => (await blocked()).blockedNumbersService.unblock(textOf(number)),
  BLOCKED_CALLS_LIST: async ({ lineIds, days }) => (await blocked()).blockedCallsService.list(textsIn(lineIds), days),
  BLOCKED_CALLS_ALLOW: marking(NOT_SPAM.failed, (lineId, callId, { undo }) =>
    history.allow(lineId, callId, Boolean(undo)),
  ),
}
