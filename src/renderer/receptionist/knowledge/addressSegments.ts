/*
 * Splits an address into the runs callers hear and those they don't. displayParts prefers the
 * separate address fields and otherwise parses the text. addressSegments turns the parts into runs
 * for the chosen mode, or works from the raw text if there are no parts. addressLabel then puts
 * the shared runs into words for screen readers.
 */
import type { ClientLocationMode } from '#shared/ipcChannels/core.ts'
import type { KnowledgeFromSettings } from '#shared/practice/receptionist.ts'

interface AddressParts {
  street: string
  line2: string
  city: string
  state: string
  postal_code: string
}

/** A run of the shown address. */
export interface AddressSegment {
  text: string
  /** Callers hear it. */
  shared: boolean
}

/**
 * Cuts trailing spaces and punctuation so that joining doesn't double them: "Austin, " becomes
 * "Austin".
 */
const tidyPart = (text: string | null | undefined) => (text ?? '').trim().replace(/[\s.,;]+$/, '')
/**
 * Empty parts are left out along with their separator, so a missing state gives "Austin" and not
 * "Austin, ".
 */
const joined = (parts: readonly string[], by: string) => parts.filter(Boolean).join(by)

/** "1 Main St, Suite 4, Austin, tx 78701"; the street may itself hold commas. */
const ADDRESS = /^(?<street>.+),\s*(?<city>[^,]+),\s*(?<state>[a-z]{2})(?:\s+(?<zip>\d{5}(?:-\d{4})?))?$/is

function partsFromString(text: string): AddressParts | null {
  // The city can't hold a comma, so "1 Main St, Suite 4, Austin, tx 78701" gives the street "1
  // Main St, Suite 4", the city "Austin" and the state "TX". The suite stays in the street and
  // line2 is empty. Text without a two-letter state near its end gives null.
  const found = ADDRESS.exec(text.trim())?.groups
  return found
    ? {
        street: tidyPart(found.street),
        line2: '',
        city: tidyPart(found.city),
        state: found.state?.toUpperCase() ?? '',
        postal_code: found.zip ?? '',
      }
    : null
}

export const addressText = ({ business_address, address }: KnowledgeFromSettings): string =>
  business_address ?? address ?? ''

export function displayParts(facts: KnowledgeFromSettings): AddressParts | null {
  const { street, line2, city, state, postal_code, zip } = facts.business_address_parts ?? {}
  const parts = {
    street: tidyPart(street),
    line2: tidyPart(line2),
    city: tidyPart(city),
    state: tidyPart(state),
    postal_code: tidyPart(postal_code ?? zip),
  }
  // One filled field is enough to use the separate fields; the empty ones aren't filled in from
  // the text.
  return Object.values(parts).some(Boolean) ? parts : partsFromString(addressText(facts))
}

/** The address, split into what callers hear and what stays private. */
export function addressSegments(mode: ClientLocationMode, parts: AddressParts | null, text: string): AddressSegment[] {
  // One run for the entire address, shared only in full mode. An empty address gives no runs.
  const whole = (address: string) => (address ? [{ text: address, shared: mode === 'full' }] : [])
  // Text that couldn't be split is private in city_state mode too, since the city can't be told
  // from the street.
  if (!parts) return whole(tidyPart(text))

  const { city, state, postal_code: zip } = parts
  const street = joined([parts.street, parts.line2], ' ')
  if (mode !== 'city_state') return whole(joined([street, city, joined([state, zip], ' ')], ', '))

  const place = joined([city, state], ', ')
  // With neither city nor state there is nothing to share, so street and ZIP form one private run.
  if (!place) return joined([street, zip], ', ') ? [{ text: joined([street, zip], ', '), shared: false }] : []
  // "1 Main St", "Austin", "TX" and "78701" become "1 Main St, " (private), "Austin, TX" (shared)
  // and " 78701" (private). The separators belong to the private runs, so the pieces read as one
  // address side by side. An empty street or ZIP drops out in the filter.
  return [
    { text: street && `${street}, `, shared: false },
    { text: place, shared: true },
    { text: zip && ` ${zip}`, shared: false },
  ].filter((segment) => segment.text)
}

export const ADDRESS_NOTES: Readonly<Record<ClientLocationMode, { icon: 'eye' | 'eye-off'; text: string }>> = {
  full: { icon: 'eye', text: 'All of it is shared with callers' },
  city_state: { icon: 'eye-off', text: 'Street and ZIP stay private' },
  virtual: { icon: 'eye-off', text: 'None of it is shared · callers hear you’re online' },
}

export function addressLabel(mode: ClientLocationMode, segments: readonly AddressSegment[]): string {
  const shared = segments
    .filter((segment) => segment.shared)
    .map(({ text }) => text)
    .join(' ')
    .trim()
  // Reached in virtual mode, for an empty address, and in city_state mode when no city or state
  // was found.
  if (!shared) return 'Not shared with callers'
  return `Shared with callers: ${mode === 'full' ? 'full address' : shared}`
}
