/*
 * Checks and shapes the parts of an address answer, each stored under its own part key. Whether
 * the address counts as American decides which postal pattern applies and whether the state is
 * looked up. Blank parts are reported by the missing check and passed over by the invalid one.
 */
import { CHECK_COPY } from '#renderer/formspec/formCopy.ts'
import type { ElementOf } from '#shared/formspec/formSpec.ts'
import { US_POSTAL_STATES } from '#shared/values/usStates.ts'

import { addressPartsOf, partKey, partText, type AddressPart, type FormValues } from './formValues.ts'
import { digitsOf } from './phoneRules.ts'

type Address = ElementOf<'address'>

const ZIP_PATTERN = String.raw`\d{5}(-\d{4})?`
export const US_ZIP_MAX_LENGTH = 10
/**
 * Compared after lower-casing and dropping all but letters, so “U.S.A.” matches as “usa”. The
 * empty entry makes a blank country count as American.
 */
const US_NAMES = new Set(['', 'us', 'usa', 'unitedstates', 'unitedstatesofamerica', 'america'])

/** With the territories and military codes, without which people there couldn't send a form. */
export const STATE_NAMES = new Map(Object.entries(US_POSTAL_STATES))

export const isZipPattern = (pattern: string | undefined): boolean => pattern?.replace(/^\^|\$$/g, '') === ZIP_PATTERN

/**
 * “123456789” becomes “12345-6789”. The lookahead waits for a sixth digit, so “12345” gets no
 * trailing hyphen.
 */
export const formatUsZip = (text: string): string =>
  digitsOf(text)
    .slice(0, 9)
    .replace(/^(\d{5})(?=\d)/, '$1-')

export const formatPostalCode = (text: string): string =>
  text
    .replace(/[^a-z\d -]/gi, '')
    .toUpperCase()
    .slice(0, 10)

const isValidUsZip = (text: string) => new RegExp(`^${ZIP_PATTERN}$`).test(text)
/**
 * Three to ten characters, with a letter or digit at both ends.
 */
const isValidPostalCode = (text: string) => /^[a-z\d][a-z\d -]{1,8}[a-z\d]$/i.test(text)

/** Letters of any script count, so that "日本" is not taken for no country at all. */
const isUsCountry = (country: unknown = ''): boolean =>
  typeof country === 'string' && US_NAMES.has(country.toLowerCase().replace(/\P{L}/gu, ''))

export const addressIsUs = (element: Address, values: FormValues): boolean =>
  !addressPartsOf(element).includes('country') || isUsCountry(values[partKey(element.id, 'country')])

export const getAddressMissingParts = (element: Address, values: FormValues): AddressPart[] =>
  addressPartsOf(element).filter((part) => part !== 'line2' && !partText(values, element.id, part))

export function getAddressInvalidParts(
  element: Address,
  values: FormValues,
): { parts: AddressPart[]; message: string } {
  // A part that the question doesn't ask for reads as blank, so a value left under its key raises
  // no fault.
  const shown = (part: AddressPart) =>
    addressPartsOf(element).includes(part) ? partText(values, element.id, part) : ''
  const [postal, state, isUs] = [shown('postal'), shown('state'), addressIsUs(element, values)]
  const faults: [AddressPart, string][] = []
  if (postal && isUs && !isValidUsZip(postal)) faults.push(['postal', CHECK_COPY.zip])
  if (postal && !isUs && !isValidPostalCode(postal)) faults.push(['postal', CHECK_COPY.postal])
  if (state && isUs && !STATE_NAMES.has(state.toUpperCase())) faults.push(['state', CHECK_COPY.state])
  // Every faulty part is listed, but only the first message is given, postal before state.
  return { parts: faults.map(([part]) => part), message: faults[0]?.[1] ?? '' }
}
