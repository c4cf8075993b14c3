/*
 * Declares the channels for phone lines, their settings and their feeds. An entry made with `call`
 * binds a channel name to a function that packs positional arguments into one payload, and `gives`
 * names the type of the answer; where `gives` is left out, no answer type is declared here. Some
 * `gives` take a sentence such as '911 needs the address': it is a reason, several of them about
 * what has to work while locked, so it must stay true when the answer type grows. The work behind
 * the channels happens elsewhere.
 */
import type { SignalEnvelopeEvent } from '#shared/account/signalEvents.ts'
import type {
  CallFromLine,
  CloseLine,
  EmergencyAddress,
  EmergencyAddressInput,
  EmergencyAddresses,
  FeedsState,
  LineAppointment,
  LineMemberRecord,
  LineOwner,
  KnownLine,
  LineRecord,
  LineScheduling,
  MyCalls,
  NewLine,
  NewLineOptions,
  RingingPeople,
  ServerLine,
  ShutLine,
} from '#shared/lines/lines.ts'
import type { PracticeHours } from '#shared/lines/practiceHours.ts'
import type { SchedulingConfig } from '#shared/schedule/booking.ts'
import type { CancelWho } from '#shared/schedule/cancelWho.ts'
import type { Newest } from '#shared/values/newest.ts'

import { asGiven, call, payloadOnly, push } from './define.ts'

/**
 * Check `ok` first, since `address` exists only on success. A refusal may bring `suggested` in the
 * shape that `addEmergencyAddress` takes, so it can be handed back as the next attempt; it is null
 * when there is nothing to offer.
 */
type EmergencyAddressAnswer =
  | { ok: true; address: EmergencyAddress }
  | { ok: false; code: string | null; message: string; suggested: EmergencyAddressInput | null }

/**
 * Success doesn't promise a line: `line` may be null even when `ok` is true. On failure `code` is
 * the field that is there for certain and `message` may be null, the reverse of
 * `EmergencyAddressAnswer`.
 */
type CallerIdAnswer =
  | { ok: true; line: ServerLine | null }
  | { ok: false; status: number; code: string; message: string | null }

/**
 * Both `startForwardingCheck` and `forwardingCheck` answer with this. The `id` from the start is
 * what the second call takes as `checkId`, together with the line's id, so it has to be kept until
 * the check is over.
 */
interface ForwardingCheck {
  id: string
  /**
   * 'checking' is the one value that is no outcome yet: ask again with the same `id`. The other
   * two end the check.
   */
  status: 'checking' | 'works' | 'not_reaching'
}

interface PracticeIdentity {
  enabled: boolean
  status: string | null
  /**
   * A field of its own, not to be worked out from `status`, which may be null.
   */
  numbers_allowed: boolean
  /** Whose check it is: the practice owner's, or on an older service one's own. */
  source: 'practice' | 'self'
}

/** Only the fields that change. The records among them are stored whole. */
interface LinePatch extends Record<string, unknown> {
  /**
   * As the record is stored whole, send it complete: a `hold_music` with one changed field and the
   * others left out would lose those others. The interface also accepts unknown keys, so a
   * misspelt field name still compiles.
   */
  hold_music?: Newest<object>
  spam_filter?: Newest<object>
}

/** The booking settings are stored whole, the switches beside them one by one. */
type SchedulingChange = Newest<SchedulingConfig> | { weekly_hours?: never; [field: string]: unknown }

/**
 * The whole state can be null too, as `onboardingState` declares. `steps` is untyped, so its
 * entries have to be narrowed before use.
 */
interface OnboardingState {
  role: string | null
  practice_id: string | null
  steps: unknown[]
  next: string | null
  next_surface: string | null
  complete: boolean
}

/**
 * The audio travels as text and can't be played without its type; the two fit together as
 * `data:<mime>;base64,<base64_audio>`. `ttsPreview` may answer null instead.
 */
interface SpokenText {
  base64_audio: string
  mime: string
}

export const signal = {
  onEnvelope: push('SIGNAL_ENVELOPE', payloadOnly<SignalEnvelopeEvent>),
}

/**
 * Options are mostly spread beside the id: `getSchedulingAppointments('L1', { from: 'x' })` sends
 * `{ lineId: 'L1', from: 'x' }`, and without options just the line's id. In `provision` the
 * options come last, so one with an equal name would win over the argument. `callFrom` passes its
 * options on unwrapped, so without them the payload is undefined. `updateScheduling` takes either
 * the full booking settings in `Newest` or loose switches; `weekly_hours?: never` makes a loose
 * object with weekly hours a compile error, because those belong to the part that is stored whole.
 */
export const lines = {
  list: call('LINES_LIST').gives<LineRecord[]>('lines ring while locked'),
  listKnown: call('LINES_LIST_KNOWN').gives<KnownLine[]>('the start asks whether the practice had lines'),
  listShut: call('LINES_LIST_SHUT').gives<ShutLine[]>(),
  getSettings: call('LINES_GET_SETTINGS', (lineId: string) => ({ lineId })),
  refresh: call('LINES_REFRESH').gives<LineRecord[]>('lines ring while locked'),
  update: call('LINES_UPDATE', (lineId: string, patch: LinePatch) => ({ lineId, patch })).gives<LineRecord | null>(),
  listMembers: call('LINES_LIST_MEMBERS', (lineId: string) => ({ lineId })).gives<LineMemberRecord[]>(),
  callFrom: call('LINES_CALL_FROM', (options?: { emergency?: boolean }) => options).gives<CallFromLine[]>(
    '911 and 988 can be called while locked',
  ),
  addMember: call('LINES_ADD_MEMBER', (lineId: string, userId: string, role?: string) => ({
    lineId,
    userId,
    role,
  })).gives<void>(),
  removeMember: call('LINES_REMOVE_MEMBER', (lineId: string, userId: string) => ({ lineId, userId })).gives<{
    /**
     * Whether the removal also changed the key has to be read from here; `addMember` answers
     * nothing comparable.
     */
    keyRotated: boolean
  }>(),
  searchAvailable: call('LINES_SEARCH_AVAILABLE', asGiven<object>).gives<unknown[]>(),
  provision: call('LINES_PROVISION', (phoneNumber: string, displayName: string, options?: NewLineOptions) => ({
    phoneNumber,
    displayName,
    ...options,
  })).gives<NewLine>(),
  deactivate: call('LINES_DEACTIVATE', (lineId: string) => ({ lineId })).gives<void>(),

  getForwarding: call('LINES_GET_FORWARDING', (lineId: string) => ({ lineId })),
  updateForwarding: call('LINES_UPDATE_FORWARDING', (lineId: string, rule: Newest<object>) => ({ lineId, rule })),
  getAutoReply: call('LINES_GET_AUTO_REPLY', (lineId: string) => ({ lineId })),
  updateAutoReply: call('LINES_UPDATE_AUTO_REPLY', (lineId: string, rules: Newest<object>) => ({ lineId, rules })),
  getCalendarConfig: call('LINES_GET_CALENDAR', (lineId: string) => ({ lineId })),
  updateCalendarConfig: call('LINES_UPDATE_CALENDAR', (lineId: string, config: Newest<object>) => ({ lineId, config })),
  calendarConnectUrl: call('LINES_CALENDAR_CONNECT_URL', (lineId: string, provider: string) => ({
    lineId,
    provider,
  })).gives<string>(),
  enableScheduling: call('LINES_ENABLE_SCHEDULING', (lineId: string) => ({ lineId })).gives<{
    /**
     * `form_id` is typed as present whatever `ok` says, so the compiler won't remind a caller to
     * check `ok` before using the id.
     */
    ok: boolean
    form_id: string
  }>(),
  getScheduling: call('LINES_GET_SCHEDULING', (lineId: string) => ({ lineId })).gives<LineScheduling>(),
  updateScheduling: call('LINES_UPDATE_SCHEDULING', (lineId: string, config: SchedulingChange) => ({
    lineId,
    config,
  })).gives<{
    ok: boolean
    /**
     * Untyped on purpose of the declaration: narrow it before reading a field, and look at `ok`
     * first.
     */
    data: unknown
  }>(),
  getSchedulingAppointments: call(
    'LINES_GET_SCHEDULING_APPOINTMENTS',
    (lineId: string, options?: { from?: string; to?: string }) => ({ lineId, ...options }),
  ).gives<LineAppointment[]>(),
  listSendableLinks: call('LINES_LIST_SENDABLE_LINKS').gives<unknown[]>(),
  cancelAppointment: call('LINES_CANCEL_APPOINTMENT', (appointmentId: string, who?: CancelWho) => ({
    appointmentId,
    who,
  })).gives<void>(),
  getMissedCallText: call('LINES_GET_MISSED_CALL_TEXT', (lineId: string) => ({ lineId })),
  updateMissedCallText: call('LINES_UPDATE_MISSED_CALL_TEXT', (lineId: string, config: Newest<object>) => ({
    lineId,
    config,
  })),

  setLineStatus: call('LINES_SET_STATUS', (lineId: string, status: string) => ({ lineId, status })).gives<void>(),
  repairNumber: call('LINES_REPAIR', (lineId: string) => ({ lineId })).gives<{ ok: boolean; message: string }>(),

  getCallRecording: call('LINES_GET_CALL_RECORDING', (lineId: string) => ({ lineId })),
  updateCallRecording: call('LINES_UPDATE_CALL_RECORDING', (lineId: string, config: Newest<object>) => ({
    lineId,
    config,
  })),
  ttsPreview: call('LINES_TTS_PREVIEW', (voice: string, text?: string) => ({ voice, text })).gives<SpokenText | null>(),
  unbridged: {
    getEhrConfig: call('LINES_GET_EHR_CONFIG', (lineId: string) => ({ lineId })),
    updateEhrConfig: call('LINES_UPDATE_EHR_CONFIG', (lineId: string, config: object) => ({ lineId, config })),
    sendFax: call('LINES_SEND_FAX', (lineId: string, to: string, mediaUrl: string, quality?: string) => ({
      lineId,
      to,
      mediaUrl,
      quality,
    })).gives<{ ok: boolean; fax_id: string | null }>(),
  },
}

/**
 * Several arguments are `string | null` without being optional: `addressId`, the caller ID `name`
 * and the forwarded `number`. A caller who has no value must pass null explicitly. `hours` has two
 * empty answers, null as a whole and `{ hours: null }`, and both need handling. `pause()` sends
 * `hours` as undefined and leaves the length to the receiver, while `setPauseHours` demands a
 * number. `pause`, `resume` and `setPauseHours` answer with the full `MyCalls`, so a caller can
 * replace its copy without asking `myCalls` again.
 */
export const lineControls = {
  all: call('LINECTL_ALL').gives<ServerLine[]>('911 needs each line’s address'),
  hours: call('LINECTL_HOURS').gives<{ hours: PracticeHours | null } | null>(),
  setHours: call('LINECTL_SET_HOURS', (hours: Newest<object>) => ({ hours })),
  close: call('LINECTL_CLOSE', (lineId: string, body: CloseLine) => ({ lineId, body })),
  reopen: call('LINECTL_REOPEN', (lineId: string) => ({ lineId })),
  setOwner: call('LINECTL_SET_OWNER', (lineId: string, owner: LineOwner) => ({ lineId, owner })),
  setCallerIdName: call('LINECTL_SET_CALLER_ID_NAME', (lineId: string, name: string | null) => ({
    lineId,
    name,
  })).gives<CallerIdAnswer>(),
  ringing: call('LINECTL_RINGING', (lineId: string) => ({ lineId })).gives<RingingPeople | null>(),
  setDeviceRings: call('LINECTL_SET_DEVICE_RINGS', (lineId: string, deviceId: string, rings: boolean) => ({
    lineId,
    deviceId,
    rings,
  })),
  myCalls: call('LINECTL_MY_CALLS').gives<MyCalls | null>(),
  pause: call('LINECTL_PAUSE', (hours?: number) => ({ hours })).gives<MyCalls>(),
  resume: call('LINECTL_RESUME').gives<MyCalls>(),
  setPauseHours: call('LINECTL_PAUSE_HOURS', (hours: number) => ({ hours })).gives<MyCalls>(),
  emergencyAddresses: call('LINECTL_E911_LIST').gives<EmergencyAddresses | null>('911 needs the address'),
  addEmergencyAddress: call('LINECTL_E911_ADD', (address: EmergencyAddressInput, makeDefault?: boolean) => ({
    address,
    makeDefault,
  })).gives<EmergencyAddressAnswer>(),
  setLineEmergency: call('LINECTL_E911_SET_LINE', (lineId: string, addressId: string | null) => ({
    lineId,
    addressId,
  })),
  acknowledgeE911: call('LINECTL_E911_ACK', (advisoryVersion: string) => ({ advisoryVersion })).gives<{
    acknowledged: boolean
  }>(),
  setForwardedFrom: call('LINECTL_FWD_SET', (lineId: string, number: string | null) => ({ lineId, number })),
  startForwardingCheck: call('LINECTL_FWD_CHECK', (lineId: string) => ({ lineId })).gives<ForwardingCheck>(),
  forwardingCheck: call('LINECTL_FWD_CHECK_GET', (lineId: string, checkId: string) => ({
    lineId,
    checkId,
  })).gives<ForwardingCheck>(),
  practiceIdentity: call('LINECTL_IDENTITY').gives<PracticeIdentity | null>(),
  onboardingState: call('ONBOARDING_STATE').gives<OnboardingState | null>(),
}

/**
 * `syncAll` folds the result into one boolean and doesn't say which line failed; for a count or
 * the result of a single line, call `sync` with its id.
 */
export const lineSync = {
  sync: call('LINE_SYNC', (lineId: string) => ({ lineId })).gives<{ ok: boolean; count: number }>(),
  /** False when a line's feed couldn't be read. Lines without a key are told by `lines.listShut`. */
  syncAll: call('LINE_SYNC_ALL').gives<boolean>(),
  /** The event "feeds" tells of changes. */
  state: call('LINE_SYNC_STATE').gives<FeedsState>(),
}
