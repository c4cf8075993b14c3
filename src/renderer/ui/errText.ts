import { parseApiError } from '#shared/apiErrorText.ts'

const BRIDGE_PREFIX = /^(Error invoking remote method '[^']*': )?(\w*Error: )?/
const CODE_PREFIX = /^[A-Z][A-Z0-9_]+: /
const SENTENCE = /^\p{Lu}.*\s.*[.!?…]$/su

/** The message as the main process threw it. */
export function thrownText(error: unknown): string {
  const text = error instanceof Error ? error.message : typeof error === 'string' ? error : ''
  return text.replace(BRIDGE_PREFIX, '').trim()
}

/**
 * What a person can read of a failure: the service's own words, or a sentence that the main process threw. Codes and the
 * network's wording help nobody, so then the caller's sentence stands.
 */
export function errText(error: unknown, fallback = 'Something went wrong. Try again.'): string {
  const refusal = parseApiError(error)
  if (refusal) return refusal.message ?? fallback
  const words = thrownText(error).replace(CODE_PREFIX, '').trim()
  return SENTENCE.test(words) ? words : fallback
}
