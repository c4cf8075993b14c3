import { failureOf } from '#renderer/data/reading/failure.ts'
import { parseApiError } from '#shared/values/apiErrorText.ts'

export interface Refusal {
  /** In capitals; empty without one. */
  code: string
  /** Empty when the failure has no sentence for people. */
  message: string
  /** The request may have been carried out. It counts only when the code isn't a known refusal. */
  unknown: boolean
}

export function refusalIn(error: unknown): Refusal {
  const { kind, code, text } = failureOf(error, { failure: '' })
  const unknown = kind === 'unknown'
  return {
    code: code?.toUpperCase() ?? '',
    message: parseApiError(error)?.message ?? (unknown ? '' : text),
    unknown,
  }
}
