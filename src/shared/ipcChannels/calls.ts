import type { ActiveCall, AudioPreferences, CallStatus, RingIdentityResult, SipCredentials } from '#shared/calls.ts'
import type { EmergencyCalls } from '#shared/emergencyWording.ts'
import { textOr } from '#shared/read.ts'

import { afterDelivery, asGiven, call, push, send } from './define.ts'

interface Page {
  limit?: number
  offset?: number
}

type DoneAnswer = { ok: true } | { ok: false; error: string }
type RecordingAnswer = { ok: true; voicemailId: string } | { ok: false }

interface CrisisCallback {
  ok: true
  callback_id: string
  status: string
  mobile_last4: string | null
}

export const callManager = {
  getState: call('CALL_GET_STATE').gives<ActiveCall | null>('calls ring while locked; the caller’s name stays hidden'),
  getSipCredentials: call('CALL_GET_SIP_CREDENTIALS', (lineId: string) => ({ lineId })).gives<SipCredentials | null>(
    'calls ring while locked',
  ),
  /** Dial only if the result's status is "dialing": the call may have been cancelled or replaced meanwhile. */
  startOutbound: call(
    'CALL_START_OUTBOUND',
    (lineId: string, toNumber: string, options?: { e911Address?: string | null }) => ({
      lineId,
      toNumber,
      e911Address: textOr(options?.e911Address, null),
    }),
  ).gives<ActiveCall>('911 and 988 while locked; other numbers are refused there'),
  emergencyCalls: call('CALL_EMERGENCY_CALLS', (lineId: string) => ({ lineId })).gives<EmergencyCalls>(),
  /** Resolves with the call that the invite belongs to, new or already ringing. Rejects while there is another one. */
  handleIncoming: call(
    'CALL_HANDLE_INCOMING',
    (lineId: string, fromNumber: string, lineNumber: string, serverCallId?: string, screening?: unknown) => ({
      lineId,
      fromNumber,
      lineNumber,
      serverCallId,
      screening,
    }),
  ).gives<ActiveCall>('calls ring while locked'),
  shouldRing: call('CALL_SHOULD_RING', (lineId: string) => ({ lineId })).gives<boolean>('calls ring while locked'),
  isRingMode: call('CALL_IS_RING_MODE', (lineId: string) => ({ lineId })).gives<boolean>('calls ring while locked'),
  ringIdentity: call('CALL_RING_IDENTITY', (lineId: string) => ({ lineId })).gives<RingIdentityResult>(
    'calls ring while locked',
  ),
  setIdentityLines: call('CALL_SET_IDENTITY_LINES', (lineIds: string[]) => ({ lineIds })).gives<void>(
    'calls ring while locked',
  ),
  thisDeviceId: call('CALL_THIS_DEVICE_ID').gives<string | null>(),
  ringOnlyAvailable: call('CALL_RING_ONLY_AVAILABLE').gives<boolean>(
    'calls can go on ringing when the sign-in has ended',
  ),
  ringOnlyStopped: call('CALL_RING_ONLY_STOPPED').gives<{ stopped: boolean }>(
    'the sign-in page says that calls no longer ring',
  ),
  onRingOnlyStopped: push('CALL_RING_ONLY_STOPPED_EVENT', (state: { stopped: boolean } | undefined) => [
    { stopped: state?.stopped === true },
  ]),
  updateStatus: call('CALL_UPDATE_STATUS', (status: CallStatus, reason?: string, callId?: string) => ({
    status,
    reason,
    callId,
  })).gives<void>('a call taken while locked'),
  toggleMute: call('CALL_TOGGLE_MUTE', (callId?: string) => ({ callId })).gives<boolean>('a call taken while locked'),
  toggleHold: call('CALL_TOGGLE_HOLD', (callId?: string) => ({ callId })).gives<boolean>('a call taken while locked'),
  end: call('CALL_END', (callId?: string) => ({ callId })).gives<void>('a call taken while locked'),
  onStateChange: push('CALL_STATE_EVENT', afterDelivery<ActiveCall | null>),
  onNotificationAction: push(
    'call:notification-action',
    ({ action, callId }: { action: 'answer' | 'mute' | 'hold'; callId: string }) => [...afterDelivery(action), callId],
  ),
  onHangupWebrtc: push('call:hangup-webrtc', (callId: string) => [callId]),
  onDtmf: push('call:dtmf', ({ digit, callId }: { digit: string; callId: string }) => [digit, callId]),
  logWebrtcEvent: send('call:webrtc-trace', (event: string, meta: Record<string, unknown> = {}) => [event, meta]),
}

export const calls = {
  list: call('CALLS_LIST', (lineId: string, page?: Page) => ({ lineId, ...page })),
  listAll: call('CALLS_LIST_ALL', (page: Page = {}) => page),
  get: call('CALLS_GET', (callId: string) => ({ callId })),
  lineSummary: call('CALLS_LINE_SUMMARY', (lineId: string, sinceDays?: number) => ({ lineId, sinceDays })),
  getTranscript: call('CALLS_GET_TRANSCRIPT', (callId: string) => ({ callId })),
  answerCall: call('CALLS_ANSWER_CALL', (lineId: string) => ({ lineId })),
  hangupActive: call('CALLS_HANGUP_ACTIVE', (lineId: string) => ({ lineId })),
  sendToVoicemail: call('CALLS_SEND_TO_VOICEMAIL', (lineId: string) => ({ lineId })),
  fetchHistory: call('CALLS_FETCH_HISTORY', (lineId: string, page?: { limit?: number; cursor?: string }) => ({
    lineId,
    ...page,
  })),
  fetchRecording: call('CALLS_FETCH_RECORDING', (lineId: string, callId: string) => ({
    lineId,
    callId,
  })).gives<RecordingAnswer>(),
  deleteRecording: call('CALLS_DELETE_RECORDING', (lineId: string, callId: string) => ({ lineId, callId })),
  markSeen: call('CALLS_MARK_SEEN', (callId: string) => ({ callId })).gives<void>(),
  markCrisisHandled: call('CALLS_CRISIS_HANDLED', (lineId: string, callId: string, reason?: string | null) => ({
    lineId,
    callId,
    reason: reason ?? null,
  })).gives<DoneAnswer>(),
  undoCrisisHandled: call('CALLS_CRISIS_HANDLED', (lineId: string, callId: string) => ({
    lineId,
    callId,
    undo: true,
  })).gives<DoneAnswer>(),
  markDone: call('CALLS_DONE', (lineId: string, callId: string) => ({ lineId, callId })).gives<DoneAnswer>(),
  holdWithMusic: call('CALLS_HOLD_WITH_MUSIC', (lineId: string) => ({ lineId })).gives<unknown>(
    'a call taken while locked',
  ),
  unholdWithMusic: call('CALLS_UNHOLD_WITH_MUSIC', (lineId: string) => ({ lineId })).gives<unknown>(
    'a call taken while locked',
  ),
  crisisCallback: call('CALLS_CRISIS_CALLBACK', (lineId: string, callId: string, number: string) => ({
    lineId,
    callId,
    number,
  })).gives<CrisisCallback>(),
  unbridged: {
    stats: call('CALLS_STATS', (lineId: string, sinceDays?: number) => ({ lineId, sinceDays })),
  },
}

export const voicemails = {
  list: call('VOICEMAILS_LIST', (lineId: string, page?: { limit?: number }) => ({ lineId, ...page })),
  listAll: call('VOICEMAILS_LIST_ALL', (page: { limit?: number } = {}) => page),
  getByCallId: call('VOICEMAILS_GET_BY_CALL_ID', (callId: string) => ({ callId })),
  markListened: call('VOICEMAILS_MARK_LISTENED', (voicemailId: string) => ({ voicemailId })),
  delete: call('VOICEMAILS_DELETE', (voicemailId: string) => ({ voicemailId })),
  getDecryptedAudio: call('VOICEMAILS_GET_DECRYPTED_AUDIO', (voicemailId: string) => ({ voicemailId })),
  downloadAudio: call('VOICEMAILS_DOWNLOAD_AUDIO', (voicemailId: string, password: string) => ({
    voicemailId,
    password,
  })),
  getTranscript: call('VOICEMAILS_GET_TRANSCRIPT', (voicemailId: string) => ({ voicemailId })),
  unbridged: {
    get: call('VOICEMAILS_GET', (voicemailId: string) => ({ voicemailId })),
    saveTranscript: call('VOICEMAILS_SAVE_TRANSCRIPT', (voicemailId: string, transcript: string) => ({
      voicemailId,
      transcript,
    })),
  },
}

export const callbacks = {
  listOpen: call('CALLBACKS_LIST_OPEN'),
  forCall: call('CALLBACKS_FOR_CALL', (callId: string) => ({ callId })),
  markDone: call('CALLBACKS_MARK_DONE', (id: string) => ({ id })),
}

export const audio = {
  getPreferences: call('AUDIO_GET_PREFERENCES').gives<AudioPreferences>('calls ring while locked'),
  setPreferences: call('AUDIO_SET_PREFERENCES', asGiven<Partial<AudioPreferences>>).gives<AudioPreferences>(),
}

export const blockedNumbers = {
  list: call('BLOCKED_NUMBERS_LIST'),
  block: call('BLOCKED_NUMBERS_BLOCK', (number: string, source: string, lineIds?: string[]) => ({
    number,
    source,
    lineIds,
  })),
  unblock: call('BLOCKED_NUMBERS_UNBLOCK', (number: string) => ({ number })),
}

export const blockedCalls = {
  list: call('BLOCKED_CALLS_LIST', (lineIds: string[], days: number) => ({ lineIds, days })),
  allow: call('BLOCKED_CALLS_ALLOW', (lineId: string, callId: string, undo?: boolean) => ({
    lineId,
    callId,
    undo,
  })).gives<DoneAnswer>(),
}

export const emergency = {
  network: call('EMERGENCY_NETWORK').gives<string | null>(),
  onNetworkChange: push('emergency-network', (fingerprint: string | null) => [textOr(fingerprint, null)]),
}
