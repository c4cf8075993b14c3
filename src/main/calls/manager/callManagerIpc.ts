import { z } from 'zod'

import { emergencyPolicy } from '#main/calls/emergency/emergencyService.ts'
import { networkWatch } from '#main/calls/emergency/networkWatch.ts'
import { callIdentity, ringOnlyNotice } from '#main/calls/identity/callIdentityService.ts'
import { ringIdentityResult } from '#main/calls/identity/identityRecords.ts'
import { isRingMode, shouldRingOnDevice } from '#main/calls/ringRoutingService.ts'
import { checked, cutText, type HandlersOf } from '#main/ipc/handlers.ts'
import { CALL_STATUSES, UNKNOWN_NUMBER } from '#shared/calls.ts'
import type { Areas } from '#shared/ipcChannels/index.ts'
import { isRecordObject, oneOf, textOf, textOr, textsIn } from '#shared/read.ts'

import { getAudioPreferences, setAudioPreferences } from './audioPreferences.ts'
import { callManager, callShortcuts } from './callManagerService.ts'

const MAX_IDENTITY_LINES = 50
const isLineId = (id: string) => /^[A-Za-z0-9_-]{1,100}$/.test(id)
const outbound = z.object({ lineId: z.string().min(1), toNumber: z.string().min(1), e911Address: z.unknown() })

type CallAreas = Pick<Areas, 'callManager' | 'audio' | 'emergency'> & {
  computerPrefs: Pick<Areas['computerPrefs'], 'recording'>
}

export const callManagerHandlers: HandlersOf<CallAreas> = {
  CALL_GET_STATE: () => callManager.getActiveCall(),
  CALL_START_OUTBOUND: checked(outbound, ({ lineId, toNumber, e911Address }) =>
    callManager.startOutboundCall(lineId, toNumber, cutText(e911Address, 300, null)),
  ),
  CALL_HANDLE_INCOMING: ({ lineId, fromNumber, lineNumber, serverCallId, screening }) => {
    if (!textOf(lineId)) throw new Error('INVALID_LINE')
    return callManager.handleIncomingCall({
      lineId,
      fromNumber: textOf(fromNumber) || UNKNOWN_NUMBER,
      lineNumber: textOf(lineNumber),
      serverCallId: textOr(serverCallId, undefined),
      screening: isRecordObject(screening) ? screening : undefined,
    })
  },
  CALL_UPDATE_STATUS: ({ status, reason, callId }) => {
    if (!oneOf(CALL_STATUSES, status)) throw new Error('INVALID_CALL_STATUS')
    callManager.updateCallStatus(status, cutText(reason, 160, undefined), callId)
  },
  CALL_TOGGLE_MUTE: ({ callId }) => callManager.toggleMute(callId),
  CALL_TOGGLE_HOLD: ({ callId }) => callManager.toggleHold(callId),
  CALL_END: ({ callId }) => callManager.endCall(callId),

  CALL_SHOULD_RING: ({ lineId }) => shouldRingOnDevice(textOf(lineId)),
  CALL_IS_RING_MODE: ({ lineId }) => isRingMode(textOf(lineId)),
  CALL_GET_SIP_CREDENTIALS: ({ lineId }) => callManager.getSipCredentials(textOf(lineId)),
  CALL_RING_IDENTITY: async ({ lineId, refused }) =>
    isLineId(textOf(lineId))
      ? ringIdentityResult(await callIdentity.forRing(lineId, refused === true))
      : { status: 'unavailable', transient: false, retry: false },
  CALL_SET_IDENTITY_LINES: ({ lineIds }) =>
    callIdentity.setRingLines(textsIn(lineIds).filter(isLineId).slice(0, MAX_IDENTITY_LINES)),
  CALL_THIS_DEVICE_ID: () => callIdentity.thisDeviceId(),
  CALL_RING_ONLY_AVAILABLE: () => callIdentity.ringOnlyAvailable(),
  CALL_RING_ONLY_STOPPED: () => ({ stopped: ringOnlyNotice.stopped() }),

  CALL_EMERGENCY_CALLS: ({ lineId }) => emergencyPolicy.forLine(textOf(lineId)),
  EMERGENCY_NETWORK: () => networkWatch.current(),

  AUDIO_GET_PREFERENCES: () => getAudioPreferences(),
  AUDIO_SET_PREFERENCES: (patch) => setAudioPreferences(patch),
  PREFS_SHORTCUT_RECORDING: ({ on }) => callShortcuts.setPaused(on === true),
}
