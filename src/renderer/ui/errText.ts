import { parseApiError } from '#shared/apiErrorText.ts'

const BRIDGE_PREFIX = /^(Error invoking remote method '[^']*': )?(\w*Error: )?/
const CODE_PREFIX = /^[A-Z][A-Z0-9_]+: /
const SENTENCE = /^\p{Lu}.*\s.*[.!?…)]$/su

/** The message as the main process threw it. */
export function thrownText(error: unknown): string {
  const text = error instanceof Error ? error.message : typeof error === 'string' ? error : ''
  return text.replace(BRIDGE_PREFIX, '').trim()
}

/**
 * The readable part of a failure: the service's message, or a sentence that the main process threw. Codes and network
 * errors help nobody, so the caller's sentence is used instead.
 */
export function errText(error: unknown, fallback = 'Something went wrong. Try again.'): string {
  const refusal = parseApiError(error)
  if (refusal) return refusal.message ?? fallback
  const words = thrownText(error).replace(CODE_PREFIX, '').trim()
  return SENTENCE.test(words) ? words : fallback
}
