import type { ClientName } from '#shared/clients/phoneOwners.ts'
import { textOrNull } from '#shared/values/read.ts'

import type { ForwardingRule } from './lineRouting.ts'
import type { CallRecording, HoldMusic } from './lineSettings.ts'

export const LINE_NAME_MAX = 60

/** A line that the practice has, as this computer keeps it. It holds nothing secret. */
export interface LineRecord {
  id: string
  practice_id: string
  telnyx_number: string
  display_name: string
  ai_enabled: 0 | 1
  /** The service's record as a JSON string. */
  forwarding_rule: string | null
  cnam: string | null
  campaign_status: string | null
  campaign_status_reason: string | null
  sms_enabled: 0 | 1
  created_at: number
  timezone: string | null
  toll_free_verification_status: string | null
  toll_free_verification_reason: string | null
  /** Whether the signed-in person is on it. Without a clear answer of the service, they are. */
  mine?: boolean
  /** Nobody is on it. */
  unattended?: true
  gone?: never
}

/** A line that rings for the signed-in person, and whose calls and texts are theirs to deal with. */
export interface MyLine extends LineRecord {
  mine: true
}

/** A line that the practice gave up or moved away. What this computer has of it stays readable. */
export interface PastLine extends Omit<LineRecord, 'gone'> {
  gone: true
  /** Known to be given up. Otherwise, the practice may still have it without sharing it with the person. */
  released?: true
}

/** For histories only: nothing can be sent or called from a past line. */
export type KnownLine = LineRecord | PastLine

/** Given up, though the service still lists it. */
export const isReleased = (line: Record<string, unknown>): boolean =>
  textOrNull(line.line_status)?.toLowerCase() === 'released'

export const currentLines = (lines: readonly KnownLine[]): LineRecord[] =>
  lines.filter((line): line is LineRecord => !line.gone)

export const myLines = (lines: readonly LineRecord[]): MyLine[] =>
  lines.filter((line): line is MyLine => line.mine === true)

/**
 * Answers to a text reach those on its line, so it goes from the line asked for only if that is one of the writer's own, or
 * nobody's, after which those who run the practice look. Of the others, clients know the oldest best.
 */
export function lineToTextFrom(lines: readonly LineRecord[], askedId?: string | null): LineRecord | undefined {
  const texting = lines
    .filter(({ sms_enabled }) => sms_enabled)
    .toSorted((one, other) => one.created_at - other.created_at)
  const asked = texting.find(({ id }) => id === askedId)
  if (asked && (asked.mine !== false || asked.unattended)) return asked
  return texting.find(({ mine }) => mine !== false) ?? asked ?? texting[0]
}

/** Those who run the practice also look after lines that nobody is on, and after what past lines have left undone. */
function isLookedAfter(line: KnownLine, admin: boolean): boolean {
  // Perhaps only those who were on a line can read who waits there, and no admin is among them.
  if (line.gone) return admin || line.released === true
  return line.unattended ? admin : line.mine !== false
}

/** The lines whose callers and texts wait for others. */
export const linesOfOthers = (lines: readonly KnownLine[], admin: boolean): ReadonlySet<string> =>
  new Set(lines.flatMap((line) => (isLookedAfter(line, admin) ? [] : [line.id])))

/** One of the person's lines whose new calls and texts this computer can't open, because it lacks the line's key. */
export interface ShutLine {
  id: string
  name: string
  /** Nobody is on it, and keys are only sent to those who are. */
  unattended?: true
  /** A colleague has to approve this computer before it gets any key. */
  needsApproval: boolean
  /** The keychain has lost what opens keys that others send, so waiting doesn't help. */
  cannotReceive: boolean
  /** After a forgotten password, nothing that others send opens here until the person has proven more. */
  waitsForKeys: boolean
  /** Another device of the person has the key. */
  onOwnDevice: boolean
  /** The colleagues whose devices have it; null when the service couldn't say. */
  colleagues: string[] | null
}

export interface LineMemberRecord {
  line_id: string
  user_id: string
  role: string
  invited_at: number
  can_read_messages: 0 | 1
}

/** A line that the signed-in person may place calls from. */
export interface CallFromLine {
  id: string
  name: string
  number: string
}

export type LineOwner = { kind: 'person'; person_user_id: string } | { kind: 'shared' }

export interface EmergencyAddressInput {
  street_address: string
  extended_address: string
  locality: string
  administrative_area: string
  postal_code: string
}

export interface EmergencyAddress {
  id: string
  text: string
}

export interface EmergencyAddresses {
  addresses: EmergencyAddress[]
  default_id: string | null
  suggested: EmergencyAddressInput | null
  acknowledged: boolean
}

export interface LineClosure {
  closed_at: string
  closed_by: string | null
  until: string | null
  reason: string | null
  mode: string
  forward_to: string | null
}

/** What callers get while the line is closed. */
export interface CloseLine {
  reason?: string
  /** Null for "until it is opened again". */
  until: string | null
  mode: string
  forward_to?: string
}

/** An old number that stays with its phone company and forwards its calls to the line. */
export interface ForwardedFrom {
  number: string
  check?: { status: string; at?: string | null } | null
}

/** A line as the service lists it; its other fields belong to the screens that edit them. */
export interface ServerLine extends Record<string, unknown> {
  id: string
  display_name: string
  telnyx_number: string
  status?: string | null
  closure?: LineClosure | null
  /** Counts only for a rule's own weekly schedule. */
  timezone?: string | null
  forwarding_rule?: ForwardingRule | null
  forwarded_from?: ForwardedFrom | null
  owner?: { kind: string; person_user_id?: string | null; person_name?: string | null } | null
  /** Missing counts as on, here and for `sms_enabled`. */
  voicemail_enabled?: boolean | null
  /** Empty for the standard greeting. */
  voicemail_greeting?: string | null
  voicemail_voice?: string | null
  voicemail_ring_seconds?: number | null
  sms_enabled?: boolean | 0 | 1 | null
  caller_id_name_override?: string | null
  cnam?: string | null
  cnam_status?: string | null
  call_recording?: Partial<CallRecording> | null
  hold_music?: Partial<HoldMusic> | null
  /** Null until 911 is turned on. A line without the field has no 911 state at all. */
  emergency_status?: string | null
  emergency_updated_at?: string | null
  /** Null while the line uses the practice's default address. */
  emergency_address_id?: string | null
  /** The local line that carries a toll-free line's 911 calls: `line_id`, `number` and `display_name`, unchecked. */
  emergency_via?: unknown
  /** A request to move the number to another provider; see `toLinePortOut`. */
  port_out?: unknown
  port_out_stopped?: unknown
}

/**
 * A new booking step takes the first line's calendar. On a colleague's direct line, it would book everybody with them; of the
 * others, clients know the oldest best.
 */
export function sharedFirst(lines: readonly LineRecord[], listed: readonly ServerLine[]): LineRecord[] {
  const direct = new Set(listed.flatMap(({ id, owner }) => (owner?.kind === 'person' ? id : [])))
  const place = ({ id }: LineRecord) => Number(direct.has(id))
  return lines.toSorted((one, other) => place(one) - place(other) || one.created_at - other.created_at)
}

/** Whether texts go out from the line. Those that the service says nothing of can text. */
export const canTextFrom = ({ sms_enabled }: Pick<ServerLine, 'sms_enabled'>): boolean =>
  sms_enabled !== false && sms_enabled !== 0

export interface RingingDevice {
  device_id: string
  name: string | null
  platform: string | null
  rings: boolean
}

export interface RingingPerson {
  /** The person's user id. */
  sub: string
  name: string | null
  role: string | null
  me: boolean
  paused_until: string | null
  devices: RingingDevice[]
}

export const isPaused = ({ paused_until }: RingingPerson, now: number): boolean => Date.parse(paused_until ?? '') > now

export interface RingingPeople {
  people: RingingPerson[]
}

export interface MyCalls {
  paused_until: string | null
  pause_hours: number
}

export interface NewLineOptions {
  assignedMembers?: { userId: string; role: string }[]
  addSelf?: boolean
  emergencyAddressId?: string | null
  emergencyLineId?: string | null
  forwardedFrom?: string | null
}

/** A line that was just added. */
export interface NewLine extends LineRecord {
  /** User ids of those who were meant to be on it and couldn't be added. */
  members_not_added: string[]
}

export interface LineScheduling {
  /** The calendar's settings, whose fields belong to the screens that edit them. */
  data: Record<string, unknown> | null
  form_id?: string
  enabled: boolean
  notify_line_id: string | null
  /** Missing with an older service. */
  hours_source?: 'practice' | 'own'
  practice_hours_summary?: string | null
  booking_pages_link?: true
}

/** A booked time as the service has it, with its caller opened. */
export interface LineAppointment extends Record<string, unknown> {
  line_id: string
  caller_number: string | null
  caller_name: ClientName
  /** The line to call or text the caller back from. */
  action_line_id: string | null
  /** Who it is can't be read on this computer, which has no key of their line. */
  caller_shut?: true
}

/** What the calls and texts stored on this computer may lack. */
export interface FeedsState {
  /** The newest of a line have been out of reach for some seconds: somebody may have written or called. */
  isBehind: boolean
  /** They are because the service can't be reached at all: the internet may be down behind a network that works. */
  isCutOff: boolean
  /** The history of a line is being read for the first time, newest first. */
  readsHistory: boolean
}
