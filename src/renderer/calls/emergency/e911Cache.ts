/*
 * Turns an address list and the phone lines into a small lookup that can be kept as JSON, and
 * reads it back without its unusable parts. Each line's address is settled while building, so a
 * lookup needs just the line id and otherwise gives the practice's default.
 */
import type { EmergencyAddresses } from '#shared/lines/lines.ts'
import { isRecordObject, numberOrNull, recordOf, textOf, textOr } from '#shared/values/read.ts'

/**
 * In characters, for a stored line address: 300 is kept, 301 is dropped.
 */
const MAX_ADDRESS = 300

export interface E911AddressCache {
  /** The practice's default address. */
  practice: string | null
  /** By line id, the address that the line's emergency calls carry. */
  lines: Record<string, string>
  /** When everything was last read; 0 for never. */
  at: number
}

export type AddressList = Pick<EmergencyAddresses, 'addresses' | 'default_id'>

/**
 * Blank text counts as none, so that `??` moves on to the next candidate.
 */
const trimmed = (value: unknown) => textOf(value).trim() || null

export const addressText = ({ addresses }: AddressList, addressId: string | null): string | null =>
  trimmed(addresses.find(({ id }) => id === addressId)?.text)

export function buildE911Cache(
  list: AddressList,
  lines: readonly Record<string, unknown>[],
  now = Date.now(),
): E911AddressCache {
  // Only a missing id falls through to the next one. An id that the list doesn't hold gives null,
  // not the default's text.
  const ownAddress = (line: Record<string, unknown> | undefined) =>
    line &&
    addressText(list, trimmed(line.emergency_address_applied) ?? trimmed(line.emergency_address_id) ?? list.default_id)

  const entries = lines.flatMap((line) => {
    // A toll-free line calls 911 through a local line, and so with that line's address.
    const via = trimmed(recordOf(line.emergency_via).line_id)
    const [lineId, address] = [trimmed(line.id), ownAddress(via ? lines.find(({ id }) => id === via) : line)]
    // A line without an id or a known address is left out; `addressFor` then gives it the
    // practice's default.
    return lineId && address ? [[lineId, address] as const] : []
  })
  return { practice: addressText(list, list.default_id), lines: Object.fromEntries(entries), at: now }
}

export function parseE911Cache(stored: string | null): E911AddressCache | null {
  try {
    const cache: unknown = JSON.parse(stored ?? '')
    if (!isRecordObject(cache)) return null
    const lines = Object.entries(recordOf(cache.lines)).filter(
      (entry): entry is [string, string] => typeof entry[1] === 'string' && entry[1].length <= MAX_ADDRESS,
    )
    // Without a usable time the copy counts as never read, so the next refresh is due.
    return { practice: textOr(cache.practice, null), lines: Object.fromEntries(lines), at: numberOrNull(cache.at) ?? 0 }
  } catch {
    return null
  }
}

export const addressFor = (cache: E911AddressCache | null, lineId: string | null): string | null =>
  (lineId && cache?.lines[lineId]) || (cache?.practice ?? null)
