import type { ServiceAnswer } from '#main/core/signedInRequest.ts'
import { errorIn, isRecordObject, textOrNull } from '#shared/values/read.ts'

export const OUTCOME_UNKNOWN = 'UNKNOWN: Kivo can’t tell whether that went through. Check before you try again.'

/** The response's JSON body; without one, throws "<CODE>: <message>" for the screens to show. */
export function bodyOf({ status, outcome, data }: ServiceAnswer): Record<string, unknown> {
  if (outcome === 'done' && isRecordObject(data)) return data
  const error = errorIn(data)
  const code = textOrNull(error.code)
  const message = textOrNull(error.message) ?? `Something went wrong (HTTP ${status})`
  throw new Error(code ? `${code}: ${message}` : message)
}

/** The same for a write, which is never reported as failed while it may have been carried out. */
export function bodyOfWrite(answer: ServiceAnswer): Record<string, unknown> {
  const isUnreadable = answer.outcome === 'done' && !isRecordObject(answer.data)
  if (isUnreadable || answer.outcome === 'unknown') throw new Error(OUTCOME_UNKNOWN)
  return bodyOf(answer)
}
