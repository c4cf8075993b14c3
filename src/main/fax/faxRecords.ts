/*
 * Turns API rows and opened sealed bodies into fax, contact and number records, and builds the
 * contact body that is to be sealed. Nothing here makes requests or opens seals; callers pass in
 * values already fetched and opened. A row without its essentials, such as an id, gives null so
 * that callers can drop it, while many lesser fields fall back to a default or null.
 */
import { faxE164, readDialled } from '#shared/clients/phone.ts'
import {
  FAX_CONTACT_KINDS,
  FAX_LABELS,
  FAX_STATUSES,
  LABEL_TEXT_LENGTH,
  type AvailableFaxNumber,
  type FaxContact,
  type FaxContactInput,
  type FaxNumber,
  type FaxRecord,
} from '#shared/practice/fax.ts'
import { countOf, listOf, numberOrNull, oneOf, recordOf, textOf, textOrNull, timeOrNull } from '#shared/values/read.ts'

const oneLine = (text: string) => text.trim().replaceAll(/\s+/g, ' ')

/** What the row holds sealed, already opened, and who is asking. */
interface Opened extends Pick<FaxRecord, 'number' | 'locked' | 'labelText'> {
  me: string | null
}

/**
 * The caller's own id is split off from the opened values, so it serves to work out mine and
 * doesn't end up in the record.
 */
export function faxFromApi(row: Record<string, unknown>, { me, ...opened }: Opened): FaxRecord | null {
  const id = textOrNull(row.id)
  if (!id) return null
  // A status that FAX_STATUSES doesn't list is read as failed, so the record still has a status
  // the rest of the code knows.
  const status = oneOf(FAX_STATUSES, row.status) ?? 'failed'
  const createdBy = textOrNull(row.created_by)
  const completedAt = timeOrNull(row.completed_at)
  // A page count of 0 becomes null, meaning not known. The completion time stands in for a missing
  // delivery time only when the status is delivered, so a failed fax doesn't get one.
  return {
    id,
    ...opened,
    faxNumberId: textOrNull(row.fax_number_id),
    direction: row.direction === 'outbound' ? 'outbound' : 'inbound',
    status,
    pages: countOf(row.page_count) || null,
    failureCode: textOrNull(row.failure_code),
    failureMessage: textOrNull(row.failure_message),
    hasFile: row.has_file === true,
    coverPage: row.cover_page === true,
    contactId: textOrNull(row.contact_id),
    faxContactId: textOrNull(row.fax_contact_id),
    label: oneOf(FAX_LABELS, row.label),
    done: row.done === true,
    doneBy: textOrNull(row.done_by),
    createdBy,
    mine: createdBy !== null && createdBy === me,
    createdAt: timeOrNull(row.created_at) ?? 0,
    completedAt,
    deliveredAt: timeOrNull(row.delivered_at) ?? (status === 'delivered' ? completedAt : null),
    hasConfirmation: row.has_confirmation === true,
    escalatedAt: timeOrNull(row.escalated_at),
  }
}

/**
 * NFC comes first, so a letter typed with a separate accent is joined before the cut counts it.
 * Spaces are squeezed before the cut as well: '  Lab   results ' becomes 'Lab results'.
 */
export const tidyLabelText = (text: string): string => oneLine(text.normalize('NFC')).slice(0, LABEL_TEXT_LENGTH)

/** Equal names hash alike, so the service can count their uses without reading them. */
export const labelHashInput = (text: string): string => `fax_label:${oneLine(text.normalize('NFC')).toLowerCase()}`

/** A custom name is sealed as a bare string; other apps wrap it in a record. */
export function labelTextOf(opened: unknown): string | null {
  const { text, name } = recordOf(opened)
  // The bare string is tried first, then text, then name. A name with nothing left after tidying
  // gives null rather than an empty label.
  return tidyLabelText(textOrNull(opened) ?? textOrNull(text) ?? textOf(name)) || null
}

/** The sealed body of a fax contact. Null without a usable name and number. */
export function faxContactRecord({ name, faxNumber, kind, phone, note = '' }: FaxContactInput) {
  // Only the name and the fax number can make the contact fail. A phone number that isn't read as
  // a US one is stored as null.
  const [tidyName, number, dialled] = [oneLine(name).slice(0, 120), faxE164(faxNumber), readDialled(phone ?? '')]
  if (!tidyName || !number) return null
  // faxContactFromApi reads these same field names and insists on this type, so the two have to
  // change together.
  return {
    type: 'fax_contact_record',
    v: 1,
    name: tidyName,
    fax_number: number,
    kind,
    phone: dialled.kind === 'us' ? dialled.number : null,
    note: note.trim().slice(0, 1000),
  }
}

export function faxContactFromApi(value: unknown, opened: unknown): FaxContact | null {
  const [row, body] = [recordOf(value), recordOf(opened)]
  const [id, name, faxNumber] = [textOrNull(row.id), textOf(body.name).trim(), faxE164(textOf(body.fax_number))]
  // The id, deletion mark and revision come from the plain row, the name and number from the
  // sealed body. A body that couldn't be opened has no matching type, so the contact is left out.
  if (!id || row.deleted === true || body.type !== 'fax_contact_record' || !name || !faxNumber) return null
  return {
    id,
    name,
    faxNumber,
    kind: oneOf(FAX_CONTACT_KINDS, body.kind) ?? 'other',
    phone: textOrNull(body.phone),
    note: textOf(body.note),
    source: oneOf(['sent', 'named_sender'], row.source) ?? 'manual',
    rev: numberOrNull(row.rev) ?? 0,
    createdBy: textOrNull(row.created_by),
    createdAt: timeOrNull(row.created_at) ?? 0,
    updatedAt: timeOrNull(row.updated_at) ?? 0,
  }
}

export function faxNumberFromApi(value: unknown): FaxNumber | null {
  const row = recordOf(value)
  const [id, phoneNumber] = [textOrNull(row.id), textOrNull(row.phone_number)]
  if (!id || !phoneNumber) return null
  // The two port-out fields are copied only if the row has them, so an absent field stays distinct
  // from one that is null.
  return {
    id,
    phoneNumber,
    displayName: textOrNull(row.display_name) ?? 'Fax',
    source: row.source === 'ported' ? 'ported' : 'ordered',
    portRequestId: textOrNull(row.port_request_id),
    createdAt: textOf(row.created_at),
    ...('port_out' in row && { portOut: row.port_out }),
    ...('port_out_stopped' in row && { portOutStopped: row.port_out_stopped }),
    status: row.status === 'released' ? 'released' : 'active',
  }
}

export function availableNumberFromApi(value: unknown): AvailableFaxNumber | null {
  const { phone_number, region } = recordOf(value)
  const regions = listOf(region).map(recordOf)
  const named = (type: string) => textOf(regions.find(({ region_type }) => region_type === type)?.region_name)
  // Everything is lowered first, because the replacement only raises the first letter of each
  // word: 'SAN DIEGO' becomes 'San Diego'.
  const city = named('rate_center')
    .toLowerCase()
    .replaceAll(/\b[a-z]/g, (letter) => letter.toUpperCase())
  const phoneNumber = textOrNull(phone_number)
  // Empty parts are dropped before joining: 'San Diego' and 'CA' give 'San Diego, CA', and a state
  // alone gives 'CA' without a stray comma.
  return phoneNumber ? { phoneNumber, place: [city, named('state')].filter(Boolean).join(', ') || null } : null
}
