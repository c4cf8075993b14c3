/*
 * Holds the rules for a practice's mailing address: reading it from loaded info, comparing two,
 * finding problems, wording a failed save and printing it on one line. Comparison and checks both
 * start from `trimmedAddress`, so an address that differs only in outer blanks or the case of its
 * state is judged the same by both.
 */
import { MAYBE_SAVED } from '#renderer/data/saving/maybeSaved.ts'
import type { MailingAddress, MailingAddressInfo } from '#shared/practice/mailingAddress.ts'
import { parseApiError } from '#shared/values/apiErrorText.ts'
import { US_POSTAL_STATES } from '#shared/values/usStates.ts'

const EMPTY_MAILING_ADDRESS: MailingAddress = { line1: '', line2: '', city: '', state: '', postal_code: '' }

/**
 * Copies just the five fields, so anything else on the loaded address stays out of the form.
 * Missing info gives five empty strings rather than undefined.
 */
export function addressIn(info: MailingAddressInfo | null | undefined): MailingAddress {
  const { line1, line2, city, state, postal_code } = info?.address ?? EMPTY_MAILING_ADDRESS
  return { line1, line2, city, state, postal_code }
}

export const trimmedAddress = (address: MailingAddress): MailingAddress => ({
  line1: address.line1.trim(),
  line2: address.line2.trim(),
  city: address.city.trim(),
  state: address.state.trim().toUpperCase(),
  postal_code: address.postal_code.trim(),
})

/**
 * Comparing JSON text works because `trimmedAddress` builds both sides with the same keys in the
 * same order.
 */
export const sameAddress = (one: MailingAddress, other: MailingAddress): boolean =>
  JSON.stringify(trimmedAddress(one)) === JSON.stringify(trimmedAddress(other))

const URL_LIKE =
  /[a-z][a-z\d+.-]*:\/\/|\bwww\.|@|\b[a-z\d-]+\.(com|net|org|io|co|info|biz|app|link|xyz|us|health|care|online|site)\b/i

/** Keyed by field, in the order of the form. */
export function mailingAddressProblems(address: MailingAddress): Partial<Record<keyof MailingAddress, string>> {
  const { line1, line2, city, state, postal_code } = trimmedAddress(address)
  // A falsy result means no problem. `missing` defaults to '', which is what makes a blank second
  // line acceptable while the other callers pass a message.
  const words = (text: string, most: number, missing = '') => {
    if (!text) return missing
    if (text.length > most) return `Use ${most} characters or fewer.`
    return URL_LIKE.test(text) && 'Addresses can’t include links.'
  }
  const problems = {
    line1: words(line1, 100, 'Enter a street address or P.O. box.'),
    line2: words(line2, 100),
    city: words(city, 60, 'Enter the city.'),
    state: !Object.hasOwn(US_POSTAL_STATES, state) && 'Use the two-letter state, like TX.',
    postal_code: !/^\d{5}(-\d{4})?$/.test(postal_code) && 'Use a 5-digit ZIP, like 78704.',
  }
  // Drops the fields without a problem, so a sound address gives an empty object and the keys left
  // keep the order above.
  return Object.fromEntries(Object.entries(problems).filter(([, problem]) => problem))
}

/**
 * The first match wins. An error that can't be parsed has neither status nor code and falls
 * through to the general message.
 */
export function mailingAddressSaveError(error: unknown): string {
  const { status, code } = parseApiError(error) ?? {}
  if (status === 403) return 'Only the practice owner or an admin can change the mailing address.'
  if (status === 400 || code === 'VALIDATION_ERROR') return 'Check the address. Addresses can’t include links.'
  if (status === 0 && code === 'NOT_SENT') return 'You’re offline. The address wasn’t saved.'
  if (code === 'UNKNOWN') return MAYBE_SAVED.UNKNOWN
  return 'The mailing address couldn’t be saved. Try again.'
}

const joined = (parts: string[], by: string) =>
  parts
    .map((part) => part.trim())
    .filter(Boolean)
    .join(by)

/**
 * Blank parts vanish along with their separators: with an empty second line the result reads “PO
 * Box 7, Austin, TX 78704”.
 */
export const formatMailingAddress = ({ line1, line2, city, state, postal_code }: MailingAddress): string =>
  joined([line1, line2, city, joined([state, postal_code], ' ')], ', ')
