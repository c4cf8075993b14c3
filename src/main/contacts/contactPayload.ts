import {
  CONTACT_STATUSES,
  fullName,
  type ContactFields,
  type ContactInput,
  type ContactPayload,
  type ContactStatus,
  type PersonRecord,
} from '#shared/clients/contacts.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { oneOf, recordOf } from '#shared/values/read.ts'

import { NEVER_CARRIED } from './consentRecords.ts'
import { CONTACT_FIELDS, type Field, type FieldName } from './contactFields.ts'
import { isUntouched } from './contactStatus.ts'

const FIELD_NAMES = Object.keys(CONTACT_FIELDS) as FieldName[]
/** Metadata from the service, which is never part of the sealed document. */
const RESERVED_CONTACT_KEYS = ['person_id', 'rev', 'key_version', 'updated_at']

function without(record: Record<string, unknown>, keys: readonly string[]): Record<string, unknown> {
  return Object.fromEntries(Object.entries(record).filter(([key]) => !keys.includes(key)))
}

/** Leaves out fields without a value. */
const withFields = (document: Record<string, unknown>, fields: [FieldName, unknown][]): ContactPayload =>
  Object.fromEntries(
    Object.entries({ ...document, ...Object.fromEntries(fields) }).filter(([, value]) => value !== undefined),
  ) as ContactPayload

const unknownPayloadKeys = (document: Record<string, unknown>): Record<string, unknown> =>
  without(document, [...FIELD_NAMES, ...RESERVED_CONTACT_KEYS, ...NEVER_CARRIED])

/** Reads an opened document, whoever wrote it. Null for one of another version. */
export function parsePayload(raw: unknown): ContactPayload | null {
  const document = recordOf(raw)
  if (document.v !== 1) return null
  return withFields(
    unknownPayloadKeys(document),
    FIELD_NAMES.map((name) => [name, CONTACT_FIELDS[name].read(document[name], document)]),
  )
}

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

const fieldOf = <Name extends FieldName>(name: Name): Field<ContactFields[Name]> => CONTACT_FIELDS[name]

function tidied<Name extends FieldName>(name: Name, value: unknown, contact: ContactFields): [FieldName, unknown][] {
  const { tidy } = fieldOf(name)
  return tidy && value !== undefined ? [[name, tidy(value, contact[name])]] : []
}

/** Applies an edit. All other fields are kept. `shared` are the numbers that another contact has too. */
export function applyPatch(
  contact: ContactPayload,
  patch: ContactInput,
  now: string,
  shared: readonly string[] = [],
): ContactPayload {
  const given = recordOf(patch)
  const edited = withFields(
    contact,
    FIELD_NAMES.flatMap((name) => tidied(name, given[name], contact)),
  )
  // A wrong number counts as given up, or texts about the visit that was booked with it would go on to a stranger. Calls and
  // texts from it are somebody else's: a parent's, say, who has booked for a child.
  const wrong = patch.corrected_phone ? [patch.corrected_phone] : []
  const isOthers = (phone: string) => patch.no_new_phone || shared.includes(phone) || wrong.includes(phone)
  const givenUp = [...contact.phones, ...wrong].filter((phone) => !edited.phones.some((one) => samePhone(one, phone)))
  const former_phones = [
    ...(contact.former_phones ?? []),
    ...givenUp.map((phone) => ({ phone, until: now, ...(isOthers(phone) && { shared: true as const }) })),
  ]
  const former_emails = [
    ...(contact.former_emails ?? []),
    ...contact.emails.flatMap((email) => (edited.emails.includes(email) ? [] : { email, until: now })),
  ]
  const former = fullName(contact)
  const patched = {
    ...edited,
    ...(givenUp.length > 0 && { former_phones }),
    ...(former_emails.length > 0 && { former_emails }),
    ...(former && former !== fullName(edited) && { former_names: [...(contact.former_names ?? []), former] }),
  }
  const status = oneOf(CONTACT_STATUSES, patch.status)
  return status && status !== contact.status ? withStatus(patched, status, 'person', now) : patched
}

export function newPayload(
  { source, ...input }: ContactInput & { source?: Record<string, unknown> | null },
  now = new Date().toISOString(),
): ContactPayload {
  const blank = withFields(
    {},
    FIELD_NAMES.map((name) => [name, CONTACT_FIELDS[name].read(undefined, {})]),
  )
  const made = { ...blank, source: source ?? { kind: 'manual' }, created_at: now, status_changed_at: now }
  return applyPatch(made, input, now)
}

/**
 * Merges a contact into the surviving one, whose values win where only one can stay. Throws "NOTES_TOO_LONG" or
 * "TOO_MANY_TAGS" when the result wouldn't hold all of both.
 */
export function mergePayloads(survivor: ContactPayload, dropped: ContactPayload): ContactPayload {
  // A client with a visit must not turn into one whom nobody has contacted.
  const kept = isUntouched(survivor)
    ? withStatus(survivor, dropped.status, dropped.status_source, dropped.status_changed_at)
    : survivor
  const merged = <Name extends FieldName>(name: Name): [FieldName, unknown] => [
    name,
    fieldOf(name).merge(kept[name], dropped[name]),
  ]
  return withFields({ ...unknownPayloadKeys(dropped), ...kept }, FIELD_NAMES.map(merged))
}
