import type {
  AllowResult,
  BlockedCallRecord,
  BlockedNumberList,
  BlockSource,
  CallbackRequest,
  CallHistoryRow,
  CrisisReason,
  HandedOn,
  LineCallSummary,
  MarkResult,
  VoicemailAudio,
  VoicemailRecord,
} from '#shared/calls/callHistory.ts'
import type { LatestCall } from '#shared/calls/callKind.ts'

import { call } from './define.ts'

interface Page {
  limit?: number
  offset?: number
}

/** A limited list can also hold what is older and still waits. */
interface WithWaiting {
  withWaiting?: boolean
  /** Also callers whose voicemail was heard, or who were called back, perhaps in vain. */
  withOpen?: boolean
}

export type RecordingAnswer = { ok: true; voicemailId: string } | { ok: false }

export interface CrisisCallback {
  ok: true
  callback_id: string
  status: string
  mobile_last4: string | null
}

const ofLine = (lineId: string) => ({ lineId })
const ofCall = (callId: string) => ({ callId })
const ofVoicemail = (voicemailId: string) => ({ voicemailId })
const ofLineCall = (lineId: string, callId: string) => ({ lineId, callId })
const ofLineSince = (lineId: string, sinceDays?: number) => ({ lineId, sinceDays })

export const calls = {
  list: call('CALLS_LIST', (lineId: string, page?: Page & WithWaiting) => ({ lineId, ...page })).gives<
    CallHistoryRow[]
  >(),
  listAll: call('CALLS_LIST_ALL', (page: Page & WithWaiting = {}) => page).gives<CallHistoryRow[]>(),
  /** With any of these numbers, on any line. */
  listWith: call('CALLS_LIST_WITH', (phones: string[], page?: { limit?: number }) => ({ phones, ...page })).gives<
    CallHistoryRow[]
  >(),
  /** With each number, and with whoever had it before it passed on. */
  latest: call('CALLS_LATEST', (handedOn: HandedOn[] = []) => ({ handedOn })).gives<LatestCall[]>(),
  openCrises: call('CALLS_OPEN_CRISES').gives<CallHistoryRow[]>(),
  get: call('CALLS_GET', ofCall).gives<CallHistoryRow | null>(),
  lineSummary: call('CALLS_LINE_SUMMARY', ofLineSince).gives<LineCallSummary>(),
  fetchHistory: call('CALLS_FETCH_HISTORY', (lineId: string, page?: { limit?: number; cursor?: string }) => ({
    lineId,
    ...page,
  })),
  fetchRecording: call('CALLS_FETCH_RECORDING', ofLineCall).gives<RecordingAnswer>(),
  deleteRecording: call('CALLS_DELETE_RECORDING', ofLineCall).gives<void>(),
  markCrisisHandled: call('CALLS_CRISIS_HANDLED', (lineId: string, callId: string, reason?: CrisisReason | null) => ({
    lineId,
    callId,
    reason: reason ?? null,
  })).gives<MarkResult>(),
  undoCrisisHandled: call('CALLS_CRISIS_HANDLED', (lineId: string, callId: string) => ({
    lineId,
    callId,
    undo: true,
  })).gives<MarkResult>(),
  markDone: call('CALLS_DONE', ofLineCall).gives<MarkResult>(),
  holdWithMusic: call('CALLS_HOLD_WITH_MUSIC', ofLine).gives<unknown>('a call taken while locked'),
  unholdWithMusic: call('CALLS_UNHOLD_WITH_MUSIC', ofLine).gives<unknown>('a call taken while locked'),
  crisisCallback: call('CALLS_CRISIS_CALLBACK', (lineId: string, callId: string, number: string) => ({
    lineId,
    callId,
    number,
  })).gives<CrisisCallback>(),
  unbridged: {
    stats: call('CALLS_STATS', ofLineSince).gives<Record<string, number>>(),
  },
}

export const voicemails = {
  list: call('VOICEMAILS_LIST', (lineId: string, page?: { limit?: number }) => ({ lineId, ...page })).gives<
    VoicemailRecord[]
  >(),
  listAll: call('VOICEMAILS_LIST_ALL', (page: { limit?: number } & WithWaiting = {}) => page).gives<
    VoicemailRecord[]
  >(),
  listWith: call('VOICEMAILS_LIST_WITH', (phones: string[], page?: { limit?: number }) => ({
    phones,
    ...page,
  })).gives<VoicemailRecord[]>(),
  getByCallId: call('VOICEMAILS_GET_BY_CALL_ID', ofCall).gives<VoicemailRecord | null>(),
  markListened: call('VOICEMAILS_MARK_LISTENED', ofVoicemail).gives<void>(),
  getDecryptedAudio: call('VOICEMAILS_GET_DECRYPTED_AUDIO', ofVoicemail).gives<VoicemailAudio | null>(),
  downloadAudio: call('VOICEMAILS_DOWNLOAD_AUDIO', (voicemailId: string, password: string) => ({
    voicemailId,
    password,
  })).gives<{ saved: true; path: string } | { saved: false }>(),
  unbridged: {
    get: call('VOICEMAILS_GET', ofVoicemail).gives<VoicemailRecord | null>(),
  },
}

export const callbacks = {
  listOpen: call('CALLBACKS_LIST_OPEN').gives<CallbackRequest[]>(),
  forCall: call('CALLBACKS_FOR_CALL', ofCall).gives<CallbackRequest | null>(),
  markDone: call('CALLBACKS_MARK_DONE', (id: string) => ({ id })).gives<void>(),
}

export const blockedNumbers = {
  list: call('BLOCKED_NUMBERS_LIST').gives<BlockedNumberList>(),
  block: call('BLOCKED_NUMBERS_BLOCK', (number: string, source: BlockSource, lineIds?: string[]) => ({
    number,
    source,
    lineIds,
  })).gives<BlockedNumberList>(),
  unblock: call('BLOCKED_NUMBERS_UNBLOCK', (number: string) => ({ number })).gives<BlockedNumberList>(),
}

export const blockedCalls = {
  list: call('BLOCKED_CALLS_LIST', (lineIds: string[], days: number) => ({ lineIds, days })).gives<{
    items: BlockedCallRecord[]
    supported: boolean
  }>(),
  allow: call('BLOCKED_CALLS_ALLOW', (lineId: string, callId: string, undo?: boolean) => ({
    lineId,
    callId,
    undo,
  })).gives<AllowResult>(),
}
