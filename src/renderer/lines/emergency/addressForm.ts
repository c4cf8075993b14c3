/*
 * Checks, tidies and prints the address form that the 911 dialogs share. The functions are pure
 * and return new values, so a form held in state is never changed.
 */
import type { EmergencyAddressInput } from '#shared/lines/lines.ts'

export const EMPTY_FORM: EmergencyAddressInput = {
  street_address: '',
  extended_address: '',
  locality: '',
  administrative_area: '',
  postal_code: '',
}

/**
 * The suite is optional. The ZIP code needs five digits, or nine written as 12345-6789.
 */
export const isCompleteAddress = (form: EmergencyAddressInput): boolean =>
  [form.street_address, form.locality, form.administrative_area].every((part) => part.trim() !== '') &&
  /^\d{5}(-\d{4})?$/.test(form.postal_code.trim())

const KEEP_UPPER = new Set(['N', 'S', 'E', 'W', 'NE', 'NW', 'SE', 'SW', 'PO'])

function normalWord(word: string): string {
  // Ordinals go to lower case entirely: 1ST becomes 1st.
  if (/^\d+(ST|ND|RD|TH)$/.test(word)) return word.toLowerCase()
  // Left alone are words without capitals, unit numbers such as 12B, and the kept words with
  // punctuation ignored, so P.O. counts as PO.
  if (!/[A-Z]/.test(word) || /\d/.test(word) || KEEP_UPPER.has(word.replace(/[^A-Z]/g, ''))) return word
  // Raises the first letter, even behind a bracket, and letters after a hyphen, apostrophe, slash
  // or dot: (REAR) becomes (Rear), LAKE-VIEW becomes Lake-View.
  return word.toLowerCase().replace(/(?<=^\P{L}*|[-'’/.])\p{L}/gu, (letter) => letter.toUpperCase())
}

/** The 911 services answer in capitals. Anything in mixed case is left as it is. */
export const normalCase = (text: string): string => (/[a-z]/.test(text) ? text : text.replace(/\S+/g, normalWord))

export const normalCaseAddress = (form: EmergencyAddressInput): EmergencyAddressInput => ({
  street_address: normalCase(form.street_address),
  extended_address: normalCase(form.extended_address),
  locality: normalCase(form.locality),
  administrative_area: form.administrative_area.trim().toUpperCase(),
  postal_code: form.postal_code.trim(),
})

export const addressInOneLine = (form: EmergencyAddressInput): string =>
  [form.street_address, form.extended_address, form.locality, `${form.administrative_area} ${form.postal_code}`]
    .map((part) => part.trim())
    .filter(Boolean)
    .join(', ')
