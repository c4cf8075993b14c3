/*
 * Checks what the page sends about calls and hands it to the call manager, the ring routing, the
 * identity service, the audio preferences or the shortcuts. Requests with input pass through
 * `checked` and a schema first, and some values are then trimmed or replaced before the call
 * manager sees them. No call state is kept here: status reports, mute, hold and hang-up act on the
 * one call that `callManager` tracks.
 */
import { z } from 'zod'

import { networkWatch } from '#main/calls/emergency/networkWatch.ts'
import { callIdentity, ringOnlyNotice } from '#main/calls/identity/callIdentityService.ts'
import { ringIdentityResult } from '#main/calls/identity/identityRecords.ts'
import { isRingMode, shouldRingOnDevice } from '#main/calls/ringRoutingService.ts'
import { checked, cutText, recordOfType, strings, type HandlersOf } from '#main/ipc/handlers.ts'
import { CALL_STATUSES, UNKNOWN_NUMBER, type AudioPreferences } from '#shared/calls/calls.ts'
import type { Areas } from '#shared/ipcChannels/index.ts'
import { isRecordObject } from '#shared/values/read.ts'

import { getAudioPreferences, setAudioPreferences } from './audioPreferences.ts'
import { callManager, callShortcuts } from './callManagerService.ts'

/**
 * Counted after malformed ids are dropped, so these use up no place: of 60 ids with 5 malformed,
 * 55 remain and the first 50 are set.
 */
const MAX_IDENTITY_LINES = 50
/**
 * The anchors make the whole id match. In CALL_SET_IDENTITY_LINES a failing id just falls out of
 * the list, while in CALL_RING_IDENTITY it fails the schema.
 */
const isLineId = (id: string) => /^[A-Za-z0-9_-]{1,100}$/.test(id)
const ofLine = strings('lineId')
/**
 * Without a `callId` the request applies to whichever call is current. With one, the manager
 * ignores it unless the ids match, so a late report about an earlier call can't change the next.
 */
const ofCall = z.object({ callId: z.string().optional() })
/** A call rings whatever else is known of it. */
const incoming = z.object({
  lineId: z.string().min(1),
  fromNumber: z.string().catch(''),
  lineNumber: z.string().catch(''),
  serverCallId: z.string().optional().catch(undefined),
  screening: z
    .unknown()
    .optional()
    .transform((given) => (isRecordObject(given) ? given : undefined)),
})
/**
 * An empty line or number is refused, but `e911Address` may be anything, so an odd one doesn't
 * fail the check. `cutText` deals with it in the handler.
 */
const outbound = z.object({
  lineId: z.string().min(1),
  toNumber: z.string().min(1),
  e911Address: z.unknown(),
  isLoggedIn: z.boolean().optional(),
})

type CallAreas = Pick<Areas, 'callManager' | 'audio' | 'emergency'> & {
  computerPrefs: Pick<Areas['computerPrefs'], 'recording'>
}

/**
 * CALL_HANDLE_INCOMING turns an empty caller number, sent so or left by the schema's `catch`, into
 * UNKNOWN_NUMBER. It throws while another call runs, unless that call is a non-emergency one still
 * requesting its credential.
 */
export const callManagerHandlers: HandlersOf<CallAreas> = {
  // Gives a copy of the call or null, so changing the result leaves the live record alone.
  CALL_GET_STATE: () => callManager.getActiveCall(),
  CALL_START_OUTBOUND: checked(outbound, ({ lineId, toNumber, e911Address, isLoggedIn }) =>
    callManager.startOutboundCall(lineId, toNumber, cutText(e911Address, 300, null), isLoggedIn),
  ),
  CALL_HANDLE_INCOMING: checked(incoming, ({ fromNumber, ...call }) =>
    callManager.handleIncomingCall({ ...call, fromNumber: fromNumber || UNKNOWN_NUMBER }),
  ),
  CALL_UPDATE_STATUS: checked(
    ofCall.extend({ status: z.enum(CALL_STATUSES), reason: z.unknown().optional() }),
    ({ status, reason, callId }) => callManager.updateCallStatus(status, cutText(reason, 160, undefined), callId),
  ),
  CALL_TOGGLE_MUTE: checked(ofCall, ({ callId }) => callManager.toggleMute(callId)),
  CALL_TOGGLE_HOLD: checked(ofCall, ({ callId }) => callManager.toggleHold(callId)),
  CALL_END: checked(ofCall, ({ callId }) => callManager.endCall(callId)),

  CALL_SHOULD_RING: checked(ofLine, ({ lineId }) => shouldRingOnDevice(lineId)),
  CALL_IS_RING_MODE: checked(ofLine, ({ lineId }) => isRingMode(lineId)),
  CALL_GET_SIP_CREDENTIALS: checked(ofLine, ({ lineId }) => callManager.getSipCredentials(lineId)),
  CALL_RING_IDENTITY: checked(
    z.object({ lineId: z.string().refine(isLineId), refused: z.boolean().optional() }),
    async ({ lineId, refused = false }) => ringIdentityResult(await callIdentity.forRing(lineId, refused)),
    () => ({ status: 'unavailable', transient: false, retry: false }) as const,
  ),
  CALL_SET_IDENTITY_LINES: checked(z.object({ lineIds: z.array(z.string()) }), ({ lineIds }) =>
    callIdentity.setRingLines(lineIds.filter(isLineId).slice(0, MAX_IDENTITY_LINES)),
  ),
  CALL_THIS_DEVICE_ID: () => callIdentity.thisDeviceId(),
  CALL_RING_ONLY_AVAILABLE: () => callIdentity.ringOnlyAvailable(),
  CALL_RING_ONLY_STOPPED: () => ({ stopped: ringOnlyNotice.stopped() }),

  EMERGENCY_NETWORK: () => networkWatch.current(),

  AUDIO_GET_PREFERENCES: () => getAudioPreferences(),
  AUDIO_SET_PREFERENCES: checked(recordOfType<Partial<AudioPreferences>>(), (patch) => setAudioPreferences(patch)),
  PREFS_SHORTCUT_RECORDING: checked(z.object({ on: z.boolean() }), ({ on }) => callShortcuts.setPaused(on)),
}
