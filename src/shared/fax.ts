/*
 * Gives faxes, changes to them and fax contacts their shapes, and narrows an update from the
 * service to the few fields used here. The interfaces vanish at run time and check nothing, so
 * data of unknown shape has to pass through faxNewsOf first.
 */
import { isRecordObject, textOr } from './read.ts'
export type FaxLabel = 'referral' | 'records' | 'prior_auth' | 'lab_results' | 'other'
export type FaxContactKind = 'provider' | 'insurer' | 'lab' | 'school' | 'other'

export interface FaxToSend {
  faxNumberId: string
  to: string
  pdfB64: string
  cover: { toName: string | null; subject: string | null; note: string | null } | null
  toName?: string | null
  saveContact?: { name: string; kind: FaxContactKind } | null
  contactId?: string | null
  label?: FaxLabel | null
  labelText?: string | null
}

export interface FaxChange {
  done?: boolean
  contactId?: string | null
  label?: FaxLabel | null
  labelText?: string | null
}

export interface ClientFromFax {
  firstName: string
  lastName: string
  phone: string | null
  status: 'new' | 'contacted' | 'scheduled' | 'closed'
  referredByFaxContactId: string | null
  attach: boolean
}

export interface FaxContactInput {
  name: string
  faxNumber: string
  kind: FaxContactKind
  phone?: string | null
  note?: string
}

/** What the service tells about a fax or a fax contact that changed. */
export interface FaxNews {
  kind: 'fax' | 'fax_contact'
  faxId: string | null
  status: string | null
}

export function faxNewsOf(value: unknown): FaxNews | undefined {
  if (!isRecordObject(value)) return undefined
  const { kind, faxId, status } = value
  // Only a value that isn't a record gives undefined. Any kind other than 'fax_contact' is read as
  // 'fax', and null is the fallback for the other two, so callers must expect news without an id.
  return {
    kind: kind === 'fax_contact' ? kind : 'fax',
    faxId: textOr(faxId, null),
    status: textOr(status, null),
  }
}
