// The addresses that a practice sends from, and who reads them.

export type AddressKind = 'practice' | 'personal'

/** "unsigned" and "unverified": the owner has to confirm who reads the address. */
export type ReaderListState = 'verified' | 'unsigned' | 'unverified' | 'unknown'

export interface EmailSender {
  id: string
  kind: AddressKind
  local_part: string
  /** Both null for an address on the shared sending domain. */
  domain_id: string | null
  domain: string | null
  /** The name clients see. */
  display_name: string | null
  display_name_state: string | null
  owner_sub: string | null
  my_signature: string | null
  /** Null when the service didn't tell. */
  readers: string[] | null
  rotation_required: boolean
  /** Present while nobody can read the address. */
  no_reader: { since: string | null; reason: string | null } | null
  /** Only for the signed-in person's own addresses. */
  reader_list: ReaderListState | null
}

export interface SenderSettings {
  status: string
  /** The address on the shared sending domain. */
  address: string | null
  team_regular_allowed: boolean
  /** The practice's own domain once it is connected; it may have no address yet. */
  domain: { id: string; domain: string } | null
}

/** "off": the practice isn't offered e-mail. */
export type SendersAnswer =
  | { state: 'ok'; senders: EmailSender[]; settings: SenderSettings | null; me: string | null }
  | { state: 'off' }
  | { state: 'offline' }
  | { state: 'error' }

/** The code is the service's, or one of ours; after "unknown" the change may have been made. */
export interface SenderFailure {
  ok: false
  code: string
  message?: string
}

export type SenderChange =
  | {
      op: 'add'
      local_part: string
      domain_id: string
      display_name: string
      kind: AddressKind
      owner_sub?: string | undefined
    }
  | { op: 'rename'; sender_id: string; display_name: string }
  | { op: 'signature'; sender_id: string; signature: string | null }
  | { op: 'remove'; sender_id: string }

export type SenderSaved = { ok: true; sender?: EmailSender } | SenderFailure

export type ReaderChange =
  | { op: 'set'; sender_id: string; readers: string[]; added: string[]; confirm_all?: true | undefined }
  | { op: 'remove'; sender_id: string; sub: string }

/** How many devices of readers got the key now, wait for it, and were refused. */
export interface KeyHandOver {
  wrapped: number
  waiting: number
  refused: number
}

export type ReadersChanged = { ok: true; readers?: string[]; rotated?: boolean; handover?: KeyHandOver } | SenderFailure

export interface TeamSwitch {
  team_regular_allowed: boolean
  /** The practice is a substance use program, and wants it all the same. */
  confirm?: 'regular_email_part2' | undefined
}

export type TeamSwitched = { ok: true; team_regular_allowed: boolean } | SenderFailure

/** Whether this computer can read an address, and what it waits for. */
export interface AddressKeyView {
  sender_id: string
  kind: AddressKind
  state: 'ready' | 'waiting' | 'no_key'
  waiting_for: 'this_device' | 'signed_list' | 'hand_over' | null
  key_version: number | null
  held_versions: number
  rotation_required: boolean
  waiting_wraps: number
  refused_wraps: number
}

export interface EmailKeysStatus {
  state: 'off' | 'locked' | 'open'
  addresses: AddressKeyView[]
}

export const EMAIL_KEYS_COPY = {
  wrapRefused: "Kivo stopped a key hand-over that didn't check out. Nothing was shared.",
}
