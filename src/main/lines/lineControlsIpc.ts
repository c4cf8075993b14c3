/*
 * Connects the IPC channels for line controls to the functions that carry them out. Where a
 * channel takes arguments, checked runs them through a zod schema first, and the handler passes
 * the parsed fields on as positional parameters. Channels without arguments point directly at
 * their function. Some handlers also narrow a value on the way, for instance by cutting a name to
 * length or reading an absent makeDefault as false.
 */
import { z } from 'zod'

import {
  checked,
  cutText,
  optionalNumber,
  recordId,
  recordOfType,
  strings,
  type HandlersOf,
} from '#main/ipc/handlers.ts'
import type { lineControls } from '#shared/ipcChannels/lines.ts'

import { lineControls as controls } from './lineControlsService.ts'

/**
 * The base for channels about one line. Handlers extend it with their own fields, so the rule for
 * lineId is written once.
 */
const ofLine = z.object({ lineId: recordId })
/**
 * kind decides which shape applies. A person needs a non-empty user id; for a shared line z.object
 * strips a person_user_id that comes along, so it is not sent.
 */
const lineOwner = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('person'), person_user_id: z.string().min(1) }),
  z.object({ kind: z.literal('shared') }),
])
/**
 * strictObject refuses an unknown key, where z.object would silently drop it. All five parts must
 * be present as strings, but an empty string passes, as for an address without an extension.
 */
const emergencyAddress = z.strictObject({
  street_address: z.string(),
  extended_address: z.string(),
  locality: z.string(),
  administrative_area: z.string(),
  postal_code: z.string(),
})

/**
 * until must be given, though it may be null. reason and forward_to may be left out, but
 * exactOptional refuses them as an explicit undefined.
 */
const closing = strings('mode').extend({
  reason: z.string().exactOptional(),
  until: z.string().nullable(),
  forward_to: z.string().exactOptional(),
})

// A malformed argument is refused. Read as "none", it would reset what it names: a line's 911 address, its owner.
export const lineControlHandlers: HandlersOf<typeof lineControls> = {
  LINECTL_ALL: controls.all,
  LINECTL_HOURS: controls.hours,
  LINECTL_SET_HOURS: checked(z.object({ hours: recordOfType() }), ({ hours }) => controls.setHours(hours)),
  LINECTL_CLOSE: checked(ofLine.extend({ body: closing }), ({ lineId, body }) => controls.close(lineId, body)),
  LINECTL_REOPEN: checked(ofLine, ({ lineId }) => controls.reopen(lineId)),
  LINECTL_SET_OWNER: checked(ofLine.extend({ owner: lineOwner }), ({ lineId, owner }) =>
    controls.setOwner(lineId, owner),
  ),
  LINECTL_SET_CALLER_ID_NAME: checked(ofLine.extend({ name: z.string().nullable() }), ({ lineId, name }) =>
    controls.setCallerIdName(lineId, cutText(name, 200, null)),
  ),
  LINECTL_RINGING: checked(ofLine, ({ lineId }) => controls.ringing(lineId)),
  LINECTL_SET_DEVICE_RINGS: checked(
    ofLine.extend({ deviceId: recordId, rings: z.boolean() }),
    ({ lineId, deviceId, rings }) => controls.setDeviceRings(lineId, deviceId, rings),
  ),

  LINECTL_MY_CALLS: controls.myCalls,
  LINECTL_PAUSE: checked(z.object({ hours: optionalNumber }), ({ hours }) => controls.pause(hours)),
  LINECTL_RESUME: controls.resume,
  LINECTL_PAUSE_HOURS: checked(z.object({ hours: z.number() }), ({ hours }) => controls.setPauseHours(hours)),

  LINECTL_E911_LIST: controls.emergencyAddresses,
  LINECTL_E911_ADD: checked(
    z.object({ address: emergencyAddress, makeDefault: z.boolean().optional() }),
    ({ address, makeDefault }) => controls.addEmergencyAddress(address, makeDefault === true),
  ),
  LINECTL_E911_SET_LINE: checked(ofLine.extend({ addressId: recordId.nullable() }), ({ lineId, addressId }) =>
    controls.setLineEmergency(lineId, addressId),
  ),
  LINECTL_E911_ACK: checked(strings('advisoryVersion'), ({ advisoryVersion }) =>
    controls.acknowledgeE911(advisoryVersion.slice(0, 40)),
  ),

  LINECTL_FWD_SET: checked(ofLine.extend({ number: z.string().nullable() }), ({ lineId, number }) =>
    controls.setForwardedFrom(lineId, number),
  ),
  LINECTL_FWD_CHECK: checked(ofLine, ({ lineId }) => controls.startForwardingCheck(lineId)),
  LINECTL_FWD_CHECK_GET: checked(ofLine.extend({ checkId: z.string() }), ({ lineId, checkId }) =>
    controls.forwardingCheck(lineId, checkId),
  ),

  LINECTL_IDENTITY: controls.practiceIdentity,
  ONBOARDING_STATE: controls.onboardingState,
}
