import type { ContactStatus } from '#shared/clients/contacts.ts'
import { isRecordObject, textOr } from '#shared/values/read.ts'

/** Only "other" carries a text of its own. */
export const FAX_LABELS = ['referral', 'records', 'prior_auth', 'lab_results', 'other'] as const
export type FaxLabel = (typeof FAX_LABELS)[number]

export const FAX_CONTACT_KINDS = ['provider', 'insurer', 'lab', 'school', 'other'] as const
export type FaxContactKind = (typeof FAX_CONTACT_KINDS)[number]

/** "pending_key": it arrived before the practice had a key, and the carrier holds it until then. */
export const FAX_STATUSES = [
  'receiving',
  'received',
  'pending_key',
  'queued',
  'sending',
  'delivered',
  'failed',
] as const
export type FaxStatus = (typeof FAX_STATUSES)[number]

export const MAX_FAX_BYTES = 10 * 1024 * 1024
/** The cover page is not counted. */
export const MAX_FAX_PAGES = 50
export const MAX_PRINT_PAGES = 60
export const LABEL_TEXT_LENGTH = 40

/** Times are epoch milliseconds. */
export interface FaxRecord {
  id: string
  /** The practice's own number that it came in on or went out from. */
  faxNumberId: string | null
  direction: 'inbound' | 'outbound'
  status: FaxStatus
  /** The other party's number. */
  number: string | null
  pages: number | null
  failureCode: string | null
  failureMessage: string | null
  hasFile: boolean
  coverPage: boolean
  /** The client whom it is about. */
  contactId: string | null
  faxContactId: string | null
  label: FaxLabel | null
  labelText: string | null
  done: boolean
  doneBy: string | null
  createdBy: string | null
  mine: boolean
  /** This computer lacks the key version that it is sealed to. */
  locked: boolean
  /** 0 when the service doesn't say. */
  createdAt: number
  completedAt: number | null
  deliveredAt: number | null
  hasConfirmation: boolean
  /** Set by the service when a failed send stays unhandled. */
  escalatedAt: number | null
}

export const isSending = ({ status }: Pick<FaxRecord, 'status'>): boolean => status === 'queued' || status === 'sending'

export const newestFirst = (faxes: readonly FaxRecord[]): FaxRecord[] =>
  faxes.toSorted((one, other) => other.createdAt - one.createdAt)

/** An outside office. */
export interface FaxContact {
  id: string
  name: string
  faxNumber: string
  kind: FaxContactKind
  phone: string | null
  note: string
  source: 'manual' | 'sent' | 'named_sender'
  /** An edit names the revision that it started from. */
  rev: number
  createdBy: string | null
  createdAt: number
  updatedAt: number
}

export const byName = (contacts: readonly FaxContact[]): FaxContact[] =>
  contacts.toSorted((one, other) => one.name.localeCompare(other.name))

/** One of the practice's own numbers. */
export interface FaxNumber {
  id: string
  phoneNumber: string
  displayName: string
  source: 'ordered' | 'ported'
  portRequestId: string | null
  /** ISO 8601, or empty. */
  createdAt: string
  /** As the service sent them. */
  portOut?: unknown
  portOutStopped?: unknown
  status: 'active' | 'released'
}

export interface AvailableFaxNumber {
  phoneNumber: string
  place: string | null
}

/** A custom name that two or more faxes carry. */
export interface SavedFaxLabel {
  hash: string
  text: string
  uses: number
}

/** What this version of the service supports. */
export interface FaxFeatures {
  contacts: boolean
  labels: boolean
  confirmation: boolean
}

export interface FaxRefusal {
  ok: false
  /** "UNKNOWN": the request may have been carried out. */
  code: string
  message: string | null
  extra?: {
    /** The failed attempt that the service recorded. */
    fax?: FaxRecord
    /** The client who was created before the refusal. */
    personId?: string
    name?: string
    [more: string]: unknown
  }
}

export type FaxAnswer<Result = object> = ({ ok: true } & Result) | FaxRefusal

export type FaxListResult =
  | { status: 'ok'; items: FaxRecord[]; features: FaxFeatures; nextCursor: string | null }
  | { status: 'off'; items: [] }
  | { status: 'error'; items: []; message: string }

export type FaxNumbersResult =
  | { status: 'ok'; numbers: FaxNumber[]; released: FaxNumber[] }
  | { status: 'off'; numbers: [] }
  | { status: 'error'; numbers: []; message: string }

export type FaxContactsResult =
  | { status: 'ok' | 'unsupported'; items: FaxContact[] }
  | { status: 'error'; items: []; message: string }

export interface FaxSendInput {
  faxNumberId: string
  to: string
  pdfB64: string
  cover: { toName: string | null; subject: string | null; note: string | null } | null
  toName?: string | null | undefined
  saveContact?: { name: string; kind: FaxContactKind } | null | undefined
  contactId?: string | null | undefined
  label?: FaxLabel | null | undefined
  labelText?: string | null | undefined
  /** The failed fax that this one repeats. */
  failedId?: string | null | undefined
}

/** As a page hands it over. */
export type FaxToSend = Omit<FaxSendInput, 'pdfB64'> & { pdf: Blob }

export interface SentFax {
  fax: FaxRecord
  /** The fax is on its way, but its client and label could not be saved. */
  attachFailed?: true
}

export interface FaxUpdate {
  done?: boolean | undefined
  contactId?: string | null | undefined
  label?: FaxLabel | null | undefined
  labelText?: string | null | undefined
}

export interface NewClientFromFax {
  firstName: string
  lastName: string
  phone: string | null
  /** Another client has it, too. */
  sharesPhone?: boolean
  status: ContactStatus
  referredByFaxContactId: string | null
  attach: boolean
}

export interface ClientOfFax {
  /** Null when the fax was not to be attached. */
  fax: FaxRecord | null
  personId: string
  name: string
}

export interface FaxContactInput {
  name: string
  faxNumber: string
  kind: FaxContactKind
  phone?: string | null | undefined
  note?: string | undefined
}

/** What the service tells about a fax or a fax contact that changed. */
export interface FaxChange {
  kind: 'fax' | 'fax_contact'
  faxId: string | null
  status: string | null
}

export function faxChangeFrom(value: unknown): FaxChange | undefined {
  if (!isRecordObject(value)) return undefined
  const { kind, faxId, status } = value
  return {
    kind: kind === 'fax_contact' ? kind : 'fax',
    faxId: textOr(faxId, null),
    status: textOr(status, null),
  }
}

/** Where a fax opens. */
export const faxRoute = ({ id, direction }: Pick<FaxRecord, 'id' | 'direction'>): string =>
  `/faxes/${direction === 'outbound' ? 'sent/' : ''}${encodeURIComponent(id)}`
