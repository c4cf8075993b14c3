import { parseApiError } from '#shared/values/apiErrorText.ts'
import { listOf, recordOf, textOrNull } from '#shared/values/read.ts'

const BRIDGE_PREFIX = /^(Error invoking remote method '[^']*': )?(\w*Error: )?/
const CODE_PREFIX = /^[A-Z][A-Z0-9_]+: /
const SENTENCE = /^\p{Lu}.*\s.*[.!?…)]$/su

/** The message as the main process threw it. */
export function thrownText(error: unknown): string {
  const text = error instanceof Error ? error.message : typeof error === 'string' ? error : ''
  return text.replace(BRIDGE_PREFIX, '').trim()
}

/** "INVALID_FIELDS: " and a list of the fields at fault: what is wrong with the first. */
function fieldProblem(text: string): string | null {
  const list = /INVALID_FIELDS: (\[.*\])/s.exec(text)?.[1]
  if (!list) return null
  try {
    return textOrNull(recordOf(listOf(JSON.parse(list))[0]).message)
  } catch {
    return null
  }
}

/**
 * The readable part of a failure: the service's message, or a sentence that the main process threw. Codes and network
 * errors help nobody, so the caller's sentence is used instead.
 */
export function errText(error: unknown, fallback = 'Something went wrong. Try again.'): string {
  const refusal = parseApiError(error)
  if (refusal) return refusal.message ?? fallback
  const thrown = thrownText(error)
  const problem = fieldProblem(thrown)
  if (problem) return problem
  const words = thrown.replace(CODE_PREFIX, '').trim()
  return SENTENCE.test(words) ? words : fallback
}

export const UNKNOWN_OUTCOME = 'Kivo can’t tell whether that went through. Check before you try again.'

/** Says why a change failed. Without an answer, it may have been made after all. */
export function workErrText(error: unknown, fallback?: string): string {
  const refusal = parseApiError(error)
  const isUnknown = refusal ? refusal.code === 'UNKNOWN' || refusal.status >= 500 : /^UNKNOWN\b/.test(thrownText(error))
  return isUnknown ? UNKNOWN_OUTCOME : errText(error, fallback)
}
