import type { ContactCard } from '#shared/clients/contacts.ts'
import { isRecordObject, numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

const TEXTS = [
  'first_name',
  'last_name',
  'title',
  'email',
  'company',
  'website',
  'photo_b64',
  'label',
  'notes',
] as const
const RECORDS = ['address', 'social'] as const

/** What people edit here. Two may do so at once, or offline, and then neither undoes what the other wrote. */
export const EDITED = ['display_name', 'email', 'company', 'notes', 'label'] as const
/** In ms since 1970. A field without a time was edited with the card's last change. */
export type EditTimes = Partial<Record<(typeof EDITED)[number], number>>

type Given<Keys extends readonly string[], Value> = Partial<Record<Keys[number], Value>>

/** A card as the computers of a line send it to each other. What isn't known is left out. */
export interface ContactCardPayload
  extends Given<typeof TEXTS, string>, Given<typeof RECORDS, Record<string, unknown>> {
  phone_norm: string
  display_name: string
  edited_at?: EditTimes
  /** In ms since 1970. */
  updated_at: number
}

function given<Key extends string, Value>(keys: readonly Key[], read: (key: Key) => Value | null) {
  const entries = keys.map((key) => [key, read(key)] as const).filter(([, value]) => value !== null)
  return Object.fromEntries(entries) as Partial<Record<Key, Value>>
}

function parsed(json: string): Record<string, unknown> | null {
  const value: unknown = json ? JSON.parse(json) : null
  return isRecordObject(value) ? value : null
}

function editTimesFrom(value: unknown): EditTimes {
  const record = recordOf(value)
  return given(EDITED, (field) => numberOrNull(record[field]))
}

export const parseEditTimes = (json: string | null): EditTimes => editTimesFrom(json ? JSON.parse(json) : null)

export function contactToPayload(card: ContactCard, edited_at: EditTimes): ContactCardPayload {
  const { phone_norm, display_name, updated_at } = card
  return {
    phone_norm,
    display_name,
    ...given(TEXTS, (key) => card[key] || null),
    ...given(RECORDS, (key) => parsed(card[key])),
    edited_at,
    updated_at,
  }
}

/** Parses a card from another computer; null without a number. A card without a time takes that of its feed item. */
export function cardPayloadFrom(value: unknown, sentAt: number): ContactCardPayload | null {
  const record = recordOf(value)
  const phone_norm = textOrNull(record.phone_norm)
  if (!phone_norm) return null
  return {
    phone_norm,
    display_name: textOf(record.display_name),
    ...given(TEXTS, (key) => textOrNull(record[key])),
    ...given(RECORDS, (key) => (isRecordObject(record[key]) ? record[key] : null)),
    edited_at: editTimesFrom(record.edited_at),
    updated_at: numberOrNull(record.updated_at) ?? sentAt,
  }
}
