// A practice's request to bring one of its numbers to Kivo, as the service keeps it.

export const PORT_STAGES = [
  'draft',
  'with_carrier',
  'needs_corrections',
  'corrections_sent',
  'date_set',
  'finishing',
  'done',
  'cancelling',
  'cancelled',
  'expired',
] as const
export type PortStage = (typeof PORT_STAGES)[number]

export type ProofKind = 'bill' | 'screenshot'

export interface ServiceAddress {
  street: string
  extended: string | null
  city: string
  state: string
  postal_code: string
}

/** The account number and the PIN never come back: only whether they are on file. */
export interface PortDetails {
  entity_name: string | null
  /** Who signs the letter of authorization. */
  auth_person_name: string | null
  auth_person_title: string | null
  /** The billing number of the account. */
  btn: string | null
  service_address: ServiceAddress | null
  account_number_set: boolean
  account_number_last4: string | null
  pin_set: boolean
  pin_saved_at: string | null
  other_numbers_stay: boolean | null
  new_billing_phone_number: string | null
  authorized_username: string | null
}

export interface LetterState {
  signed: boolean
  /** Details on the letter changed after the signature, so it must be signed again. */
  stale: boolean
  typed_name: string | null
  signed_at: string | null
  signed_by_email: string | null
}

export interface ProofState {
  uploaded: boolean
  filename: string | null
  uploaded_at: string | null
  document_type?: ProofKind
}

/** What the carrier asked to change. */
export interface PortCorrection {
  code: string
  title: string
  fix: string
  step: string | null
  carrier_action: boolean
  /** The transfer team handles it. */
  no_action: boolean
  /** The carrier's own words. */
  detail: string | null
}

export interface PortComment {
  id: string
  body: string
  from: 'you' | 'transfer_team'
  created_at: string | null
}

export interface PortRecord {
  port_id: string
  phone_number: string
  display_name: string
  /** Missing for a voice number. */
  kind?: 'voice' | 'fax'
  /** The transfer provider's own word; only `stage` decides anything. */
  status: string
  stage: PortStage
  carrier_name: string | null
  carrier_name_detected: string | null
  number_type: string
  wireless: boolean
  toll_free: boolean
  messaging_capable: boolean
  /** Where the practice says that the number is now, and the variant of that source. Older services send neither. */
  source?: string | null
  source_variant?: string | null
  pin_required: boolean
  exception_at: string | null
  details: PortDetails
  loa: LetterState | null
  bill: ProofState | null
  missing: string[]
  ready_to_submit: boolean
  corrections: PortCorrection[]
  changes_since_exception: string[]
  corrections_sent_at: string | null
  /** The date that the carrier committed to. */
  foc_date: string | null
  support_key: string | null
  messaging_port_status: string | null
  can_cancel: boolean
  cancel_blocked_reason: string | null
  /** The line that the number became. */
  line_id: string | null
  /** The number has moved, but its line isn't set up yet. */
  completion_error: string | null
  last_team_comment_at: string | null
  comments?: PortComment[]
  created_at: string
  created_by: string
  submitted_at: string | null
  updated_at: string
  answer_subs: string[]
  owner_sub: string | null
  emergency_address_id: string | null
}

export const isPortFinished = ({ stage }: PortRecord): boolean => ['done', 'cancelled', 'expired'].includes(stage)

export interface PortCheck {
  /** As the service reads it; this is the number to start with. */
  phone_number: string
  portable: boolean
  reason: string | null
  message: string | null
  number_type: string
  wireless: boolean
  toll_free: boolean
  carrier_name: string | null
  messaging_capable: boolean
  fast_portable: boolean
}

/** The letter of authorization, before it is signed. */
export interface LoaPreview {
  must_sign_as: string
  paragraphs: string[]
}

/** A save sends only what its step changed. */
export interface PortUpdate {
  carrier_name?: string
  account_number?: string
  pin?: string
  account_passcode?: string
  btn?: string
  other_numbers_stay?: boolean
  new_billing_phone_number?: string | null
  entity_name?: string
  auth_person_name?: string
  auth_person_title?: string | null
  service_address?: ServiceAddress
  authorized_username?: string | null
  source?: string
  source_variant?: string | null
  answer_subs?: string[]
  emergency_address_id?: string | null
  owner_sub?: string | null
}

/** [x, y] points from 0 to 1. */
export type SignatureStroke = [number, number][]

export interface LoaSignature {
  typedName: string
  consent: true
  style: 'drawn' | 'typed'
  strokes?: SignatureStroke[]
  /** Width over height of the drawing. */
  aspect?: number
}

/** By file extension. */
export const BILL_TYPES: Readonly<Record<string, string>> = {
  pdf: 'application/pdf',
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
}

export const BILL_MAX_BYTES = 10 * 1024 * 1024

export interface BillUpload {
  name: string
  mime: string
  dataB64: string
  documentType?: ProofKind
}
