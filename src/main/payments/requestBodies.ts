/*
 * Prepares what the app sends to the payments service: list queries, items, consent records,
 * addresses and sealed notes. The functions share no state and only reshape their input.
 * Addresses, consent records and sealed notes that don't fit give null, so callers must check
 * before sending.
 */
import type { PaymentItemInput, PaymentsListQuery } from '#shared/practice/payments.ts'

const CONSENT_FIELDS = 16

/** "" or "?" and the query. */
export function listQueryString(query: PaymentsListQuery, cursor?: string): string {
  const given = {
    tab: query.tab,
    status: query.status,
    from: query.from,
    to: query.to,
    sender: query.sender,
    service_id: query.serviceId,
    method: query.method,
    tips_only: query.tipsOnly ? 'true' : undefined,
    person_id: query.personId,
    appointment_id: query.appointmentId,
    limit: query.limit === undefined ? undefined : String(query.limit),
    cursor,
  }
  // Drops whatever is undefined or empty, so tipsOnly false sends nothing rather than "false". A
  // query of only limit 20 and tipsOnly false gives "?limit=20".
  const entries = Object.entries(given).flatMap(([key, value]): [string, string][] => (value ? [[key, value]] : []))
  return entries.length > 0 ? `?${new URLSearchParams(entries).toString()}` : ''
}

/** Whether the answer holds everything of its tab, as far as it goes. */
export const isUnfilteredList = (query: PaymentsListQuery): boolean =>
  Object.entries(query).every(([key, value]) => key === 'tab' || key === 'limit' || !value)

export const itemsBody = (items: readonly PaymentItemInput[]) =>
  items.map((item) =>
    'serviceId' in item
      ? {
          service_id: item.serviceId,
          quantity: item.quantity,
          ...(item.amountCents !== undefined && { amount_cents: item.amountCents }),
        }
      : { label: item.label, amount_cents: item.amountCents, quantity: item.quantity },
  )

type Plain = string | number | null

/** A consent record as the service takes it: few, short and plain fields. */
export function consentBody(record: object | null): Record<string, Plain> | null {
  const entries = Object.entries(record ?? {}).filter((entry): entry is [string, Plain] => {
    const [key, value] = entry as [string, unknown]
    // Number.isFinite doesn't convert its argument, so booleans, NaN, undefined and nested values
    // are all dropped.
    const plain = value === null || Number.isFinite(value) || (typeof value === 'string' && value.length <= 200)
    return plain && key.length <= 40 && !['__proto__', 'constructor', 'prototype'].includes(key)
  })
  // Counted after the unfit fields are gone: 20 fields with 5 dropped leave 15 and pass, while 17
  // fit ones give null and aren't cut to 16.
  return entries.length > 0 && entries.length <= CONSENT_FIELDS ? Object.fromEntries(entries) : null
}

/**
 * Separators go first, then three forms are accepted. A number with a plus keeps its country code;
 * ten digits are taken as North American, so "(503) 555-0179" gives "+15035550179"; eleven digits
 * starting with 1 just gain the plus.
 */
export function normalisePhone(text: string): string | null {
  const digits = text.replace(/[\s().-]/g, '')
  if (/^\+[1-9]\d{6,14}$/.test(digits)) return digits
  if (/^\d{10}$/.test(digits)) return `+1${digits}`
  return /^1\d{10}$/.test(digits) ? `+${digits}` : null
}

export function normaliseEmail(text: string): string | null {
  const address = text.trim().toLowerCase()
  return address.length <= 254 && /^[^\s@]{1,64}@[^\s@]+\.[^\s@]+$/.test(address) ? address : null
}

/** A note that only the practice can read, as one string. */
export function memoSealedOf({ ciphertext_b64, key_version }: { ciphertext_b64: string; key_version: number }) {
  // Version 0 is allowed, but empty ciphertext isn't. Neither part can contain a dot, so the
  // joined string splits in one way: version 3 with "QUJD" gives "pk3.QUJD".
  const sound = Number.isInteger(key_version) && key_version >= 0 && /^[A-Za-z0-9+/_=-]+$/.test(ciphertext_b64)
  return sound ? `pk${key_version}.${ciphertext_b64}` : null
}
