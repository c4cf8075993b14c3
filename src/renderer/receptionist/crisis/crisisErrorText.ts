import { failureOf } from '#renderer/data/reading/failure.ts'
import { MAYBE_SAVED } from '#renderer/data/saving/maybeSaved.ts'
import { capitalize } from '#shared/values/words.ts'

const codes = { ...MAYBE_SAVED, 403: 'Only practice owners and admins can change crisis settings.' }

export const CRISIS_SAVE_WORDS = {
  failure: 'Couldn’t save crisis settings. Nothing was changed. Try again.',
  codes,
}

/** The service's own words are no whole sentences. */
export function sentence(words: string): string {
  const text = capitalize(words.trim())
  return /[.!?]$/.test(text) ? text : `${text}.`
}

/** `unknown` is for a request that may have been carried out. */
export const crisisErrorText = (error: unknown, failure: string, unknown = failure): string =>
  sentence(failureOf(error, { failure, codes: { ...codes, UNKNOWN: unknown } }).text)
