import {
  CONTACT_STATUSES,
  normalizeEmail,
  normalizePhone,
  tidyTags,
  type ContactInput,
  type ContactPayload,
  type ContactStatus,
  type PersonRecord,
} from '#shared/contacts.ts'
import { isRecordObject, oneOf, recordOf, textOf, textOr, textOrNull, textsIn } from '#shared/read.ts'

const NAME_LENGTH = 80
const NOTES_LENGTH = 4000

const KNOWN_PAYLOAD_KEYS = [
  'v',
  'first_name',
  'last_name',
  'phones',
  'emails',
  'status',
  'status_changed_at',
  'status_source',
  'tags',
  'assigned_to',
  'notes',
  'source',
  'created_at',
  'referred_by_fax_contact_id',
]
/** Metadata from the service, which is never part of the sealed document. */
const RESERVED_CONTACT_KEYS = ['person_id', 'rev', 'key_version', 'updated_at']
export const NEVER_CARRIED = ['__proto__', 'constructor', 'prototype']

const nameOf = (value: unknown) => textOf(value).trim().slice(0, NAME_LENGTH)

/** Normalises the values. Invalid ones are dropped, unless the contact already had them. */
function tidied(values: unknown, normalize: (raw: string) => string | null, held: readonly string[] = []): string[] {
  return [...new Set(textsIn(values).flatMap((raw) => normalize(raw) ?? (held.includes(raw) ? raw : [])))]
}

function without(record: Record<string, unknown>, keys: readonly string[]): Record<string, unknown> {
  return Object.fromEntries(Object.entries(record).filter(([key]) => !keys.includes(key)))
}

export function newPayload(
  input: ContactInput & { source?: Record<string, unknown> | null },
  now = new Date().toISOString(),
): ContactPayload {
  const status = oneOf(CONTACT_STATUSES, input.status) ?? 'new'
  const referredBy = textOrNull(input.referred_by_fax_contact_id)
  return {
    v: 1,
    first_name: nameOf(input.first_name),
    last_name: nameOf(input.last_name),
    phones: tidied(input.phones, normalizePhone),
    emails: tidied(input.emails, normalizeEmail),
    status,
    status_changed_at: now,
    status_source: status === 'new' ? 'event' : 'person',
    tags: tidyTags(textsIn(input.tags)),
    assigned_to: textOrNull(input.assigned_to),
    notes: textOf(input.notes).slice(0, NOTES_LENGTH),
    source: input.source ?? { kind: 'manual' },
    created_at: now,
    ...(referredBy ? { referred_by_fax_contact_id: referredBy } : {}),
  }
}

/** Reads an opened document, whoever wrote it. Null for one of another version. */
export function parsePayload(raw: unknown): ContactPayload | null {
  const record = recordOf(raw)
  if (record.v !== 1) return null
  const created_at = textOf(record.created_at)
  const referredBy = textOrNull(record.referred_by_fax_contact_id)
  return {
    ...unknownPayloadKeys(record),
    v: 1,
    first_name: textOf(record.first_name),
    last_name: textOf(record.last_name),
    phones: textsIn(record.phones),
    emails: textsIn(record.emails),
    status: oneOf(CONTACT_STATUSES, record.status) ?? 'new',
    status_changed_at: textOr(record.status_changed_at, created_at),
    status_source: record.status_source === 'person' ? 'person' : 'event',
    tags: textsIn(record.tags),
    assigned_to: textOr(record.assigned_to, null),
    notes: textOf(record.notes),
    source: isRecordObject(record.source) ? record.source : null,
    created_at,
    ...(referredBy ? { referred_by_fax_contact_id: referredBy } : {}),
  }
}

const unknownPayloadKeys = (raw: unknown): Record<string, unknown> =>
  without(recordOf(raw), [...KNOWN_PAYLOAD_KEYS, ...RESERVED_CONTACT_KEYS, ...NEVER_CARRIED])

/** The document itself, to be sealed. */
export const payloadOf = (contact: ContactPayload | PersonRecord): ContactPayload =>
  without(contact, RESERVED_CONTACT_KEYS) as ContactPayload

export function withStatus<P extends ContactPayload>(
  contact: P,
  status: ContactStatus,
  status_source: ContactPayload['status_source'],
  status_changed_at = new Date().toISOString(),
): P {
  return { ...contact, status, status_source, status_changed_at }
}

/** Applies an edit. All other fields are kept. */
export function applyPatch(contact: ContactPayload, patch: ContactInput, now: string): ContactPayload {
  const { first_name, last_name, tags, notes } = newPayload({ ...contact, ...patch }, now)
  const { referred_by_fax_contact_id: before, ...kept } = contact
  const referredBy = 'referred_by_fax_contact_id' in patch ? textOrNull(patch.referred_by_fax_contact_id) : before
  const patched: ContactPayload = {
    ...(kept as ContactPayload),
    first_name,
    last_name,
    phones: tidied(patch.phones ?? contact.phones, normalizePhone, contact.phones),
    emails: tidied(patch.emails ?? contact.emails, normalizeEmail, contact.emails),
    tags,
    notes,
    ...('assigned_to' in patch ? { assigned_to: textOrNull(patch.assigned_to) } : {}),
    ...(referredBy ? { referred_by_fax_contact_id: referredBy } : {}),
  }
  const status = oneOf(CONTACT_STATUSES, patch.status)
  return status && status !== contact.status ? withStatus(patched, status, 'person', now) : patched
}

/** Merges a contact into the surviving one, whose values win where both have one. */
export function mergePayloads(keep: ContactPayload, other: ContactPayload): ContactPayload {
  const notes = [keep.notes, other.notes].map((text) => text.trim()).filter((text) => text !== '')
  const [earliest = keep.created_at] = [keep.created_at, other.created_at].filter((at) => at !== '').toSorted()
  const referredBy = keep.referred_by_fax_contact_id ?? other.referred_by_fax_contact_id
  return {
    ...unknownPayloadKeys(other),
    ...keep,
    first_name: keep.first_name || other.first_name,
    last_name: keep.last_name || other.last_name,
    phones: [...new Set([...keep.phones, ...other.phones])],
    emails: [...new Set([...keep.emails, ...other.emails])],
    tags: tidyTags([...keep.tags, ...other.tags]),
    assigned_to: keep.assigned_to ?? other.assigned_to,
    notes: notes.join('\n\n').slice(0, NOTES_LENGTH),
    created_at: earliest,
    ...(referredBy ? { referred_by_fax_contact_id: referredBy } : {}),
  }
}
