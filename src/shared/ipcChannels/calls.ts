import type {
  ActiveCall,
  AudioPreferences,
  CallStatus,
  RingIdentityResult,
  SipCredentials,
} from '#shared/calls/calls.ts'
import { textOr } from '#shared/values/read.ts'

import { afterDelivery, asGiven, call, nothing, push, send } from './define.ts'

export const callManager = {
  getState: call('CALL_GET_STATE').gives<ActiveCall | null>('calls ring while locked; the caller’s name stays hidden'),
  getSipCredentials: call('CALL_GET_SIP_CREDENTIALS', (lineId: string) => ({ lineId })).gives<SipCredentials | null>(
    'calls ring while locked',
  ),
  /** Dial only if the result's status is "dialing": the call may have been cancelled or replaced meanwhile. */
  startOutbound: call(
    'CALL_START_OUTBOUND',
    (lineId: string, toNumber: string, options?: { e911Address?: string | null; isLoggedIn?: boolean }) => ({
      lineId,
      toNumber,
      e911Address: textOr(options?.e911Address, null),
      isLoggedIn: options?.isLoggedIn === true,
    }),
  ).gives<ActiveCall>('911 and 988 while locked; other numbers are refused there'),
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
  /** `refused`: the provider doesn't accept the login that was handed out last. */
  ringIdentity: call('CALL_RING_IDENTITY', (lineId: string, refused?: boolean) => ({
    lineId,
    refused,
  })).gives<RingIdentityResult>('calls ring while locked'),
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
    ({ action, callId }: { action: 'answer' | 'mute' | 'hold'; callId: string }) =>
      [...afterDelivery(action), callId] as const,
  ),
  onCheckLogins: push('call:check-logins', nothing),
  onHangupWebrtc: push('call:hangup-webrtc', (callId: string) => [callId]),
  onDtmf: push('call:dtmf', ({ digit, callId }: { digit: string; callId: string }) => [digit, callId]),
  logWebrtcEvent: send('call:webrtc-trace', (event: string, meta: Record<string, unknown> = {}) => [event, meta]),
}

export const audio = {
  getPreferences: call('AUDIO_GET_PREFERENCES').gives<AudioPreferences>('calls ring while locked'),
  setPreferences: call('AUDIO_SET_PREFERENCES', asGiven<Partial<AudioPreferences>>).gives<AudioPreferences>(),
}

export const emergency = {
  network: call('EMERGENCY_NETWORK').gives<string | null>(),
  onNetworkChange: push('emergency-network', (fingerprint: string | null) => [textOr(fingerprint, null)]),
}
