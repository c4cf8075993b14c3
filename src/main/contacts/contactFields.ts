import {
  CONTACT_STATUSES,
  normalizeEmail,
  normalizePhone,
  TAGS_MAX,
  tidyTags,
  type ContactFields,
  type ContactInput,
  type FormerEmail,
  type FormerPhone,
  type TakenPhone,
} from '#shared/clients/contacts.ts'
import {
  isRecordObject,
  listOf,
  oneOf,
  recordOf,
  textOf,
  textOr,
  textOrNull,
  textsIn,
  timeOrNull,
} from '#shared/values/read.ts'

import { joinedConsents } from './consentRecords.ts'
import { joinedLanguage, stricterPref } from './payments/joinedSettings.ts'

const NAME_LENGTH = 80
const NOTES_LENGTH = 4000
const VISITS_KEPT = 200

export type FieldName = keyof ContactFields

export interface Field<Value> {
  /** Reads an opened document, whoever wrote it. */
  read: (value: unknown, document: Record<string, unknown>) => Value
  /** Puts what someone has filled in into its stored form. `held` is what the contact had before. */
  tidy?: (value: unknown, held: Value) => Value
  /** For two contacts that become one. Throws where the result doesn't fit, since nothing may be lost. */
  merge: (kept: Value, dropped: Value) => Value
}

/** For what people edit: without it, an edit would be dropped. A status has a way of its own. */
type Tidied<Value> = Required<Pick<Field<Value>, 'tidy'>>

const nameOf = (value: unknown) => textOf(value).trim().slice(0, NAME_LENGTH)
const textOrNone = (value: unknown) => textOrNull(value) ?? undefined
const asStored = (value: unknown) => value

/** Invalid values are dropped, unless the contact already had them. */
const normalized =
  (normalize: (raw: string) => string | null) =>
  (values: unknown, held: readonly string[]): string[] => [
    ...new Set(textsIn(values).flatMap((raw) => normalize(raw) ?? (held.includes(raw) ? raw : []))),
  ]

function formerPhonesIn(value: unknown): FormerPhone[] | undefined {
  if (value === undefined) return undefined
  return listOf(value).flatMap((entry) => {
    const { phone, until, shared } = recordOf(entry)
    if (!textOrNull(phone) || timeOrNull(until) === null) return []
    return { phone: textOf(phone), until: textOf(until), ...(shared === true && { shared }) }
  })
}

function takenPhonesIn(value: unknown): TakenPhone[] | undefined {
  return formerPhonesIn(value)?.map(({ phone, until }) => ({ phone, until }))
}

function formerEmailsIn(value: unknown): FormerEmail[] | undefined {
  if (value === undefined) return undefined
  return listOf(value).flatMap((entry) => {
    const { email, until } = recordOf(entry)
    return textOrNull(email) && timeOrNull(until) !== null ? { email: textOf(email), until: textOf(until) } : []
  })
}

const kept = <Value>(value: Value): Value => value
/** An initial gives way to the name that it stands for. */
function fullerName(name: string, other: string): string {
  const initial = /^(\p{L})\.?$/u.exec(name.trim())?.[1]
  return !name || (initial && other.toLowerCase().startsWith(initial.toLowerCase())) ? other : name
}
const firstHeld = <Value>(value: Value, other: Value): Value => value ?? other
/** A repeated merge adds nothing. */
function bothLists<Entry>(entries?: Entry[], others?: Entry[]): Entry[] | undefined {
  const all = [...(entries ?? []), ...(others ?? [])]
  return all.length > 0 ? [...new Map(all.map((entry) => [JSON.stringify(entry), entry])).values()] : undefined
}
const joined = (values: string[] = [], others: string[] = []): string[] => [...new Set([...values, ...others])]

export const newestVisits = (earlier: string[] = [], later: string[] = []): string[] =>
  joined(earlier, later).slice(-VISITS_KEPT)

function joinedTags(tags: string[], others: string[]): string[] {
  if (new Set(joined(tags, others).map((tag) => tag.toLowerCase())).size > TAGS_MAX) throw new Error('TOO_MANY_TAGS')
  return tidyTags([...tags, ...others])
}

const paragraphsOf = (text: string) => text.trim().split(/\n{2,}/)

/** A paragraph that both have stays once, so that a repeated merge adds nothing. */
function joinedNotes(notes: string, others: string): string {
  const known = paragraphsOf(notes)
  const more = paragraphsOf(others).filter((paragraph) => !known.includes(paragraph))
  const text = [notes.trim(), ...more].filter(Boolean).join('\n\n')
  if (text.length > NOTES_LENGTH) throw new Error('NOTES_TOO_LONG')
  return text
}

/** Whatever reads, edits or merges contacts goes through this table, so a new field needs nothing but its row. */
export const CONTACT_FIELDS: {
  [Name in FieldName]: Field<ContactFields[Name]> &
    (Name extends Exclude<keyof ContactInput, 'status'> ? Tidied<ContactFields[Name]> : unknown)
} = {
  v: { read: () => 1, merge: kept },
  first_name: { read: textOf, tidy: nameOf, merge: fullerName },
  last_name: { read: textOf, tidy: nameOf, merge: fullerName },
  former_names: { read: (names) => (names === undefined ? names : textsIn(names)), merge: joined },
  phones: { read: textsIn, tidy: normalized(normalizePhone), merge: joined },
  former_phones: { read: formerPhonesIn, merge: bothLists },
  taken_phones: { read: takenPhonesIn, merge: bothLists },
  emails: { read: textsIn, tidy: normalized(normalizeEmail), merge: joined },
  former_emails: { read: formerEmailsIn, merge: bothLists },
  status: { read: (value) => oneOf(CONTACT_STATUSES, value) ?? 'new', merge: kept },
  status_changed_at: { read: (value, { created_at }) => textOr(value, textOf(created_at)), merge: kept },
  status_source: { read: (value) => (value === 'person' ? 'person' : 'event'), merge: kept },
  tags: { read: textsIn, tidy: (tags) => tidyTags(textsIn(tags)), merge: joinedTags },
  assigned_to: { read: (value) => textOr(value, null), tidy: textOrNull, merge: firstHeld },
  notes: { read: textOf, tidy: (value) => textOf(value).slice(0, NOTES_LENGTH), merge: joinedNotes },
  source: { read: (value) => (isRecordObject(value) ? value : null), merge: kept },
  created_at: { read: textOf, merge: (at, other) => [at, other].filter(Boolean).toSorted()[0] ?? '' },
  referred_by_fax_contact_id: { read: textOrNone, tidy: textOrNone, merge: firstHeld },
  merged_ids: { read: (ids) => (ids === undefined ? ids : textsIn(ids)), merge: joined },
  booked_visits: { read: (ids) => (ids === undefined ? ids : textsIn(ids)), merge: newestVisits },
  texting_consent: { read: asStored, merge: joinedConsents },
  usually_paid_by: { read: asStored, merge: firstHeld },
  former_payer_phones: { read: (phones) => (phones === undefined ? phones : textsIn(phones)), merge: joined },
  channel_pref: { read: asStored, merge: stricterPref },
  missed_visit_fees_off: { read: asStored, merge: firstHeld },
  language_access: { read: asStored, merge: joinedLanguage },
}
