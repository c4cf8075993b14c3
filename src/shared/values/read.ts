// Readers for untrusted values: each returns a valid value or null.

export function isRecordObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

export function recordOf(value: unknown): Record<string, unknown> {
  return isRecordObject(value) ? value : {}
}

/** The code, message and details in an error response, in any of the shapes that the service and the broker use. */
export function errorIn(body: unknown): Record<string, unknown> {
  const { error, error_code: errorCode } = recordOf(body)
  const own = recordOf(error)
  // A sentence in place of the code is none.
  const code = [own.code, error, errorCode].find((one) => matching(one, /^[\w.-]+$/))
  return code === undefined ? own : { ...own, code }
}

export const errorCodeIn = (body: unknown): string | null => textOrNull(errorIn(body).code)

/** The human-readable message of an error response. */
export function errorMessageIn(body: unknown): string | null {
  return textOrNull(errorIn(body).message)
}

export function textOr<Else>(value: unknown, otherwise: Else): string | Else {
  return typeof value === 'string' ? value : otherwise
}

export function textOf(value: unknown): string {
  return textOr(value, '')
}

/** A non-empty string, or null. */
export function textOrNull(value: unknown): string | null {
  return typeof value === 'string' && value !== '' ? value : null
}

/** A string that isn't blank, as it is; else null. */
export function nonBlankOrNull(value: unknown): string | null {
  return textOf(value).trim() ? textOf(value) : null
}

/** A string of the given form, or null. */
export function matching(value: unknown, pattern: RegExp): string | null {
  return typeof value === 'string' && pattern.test(value) ? value : null
}

export function booleanOrNull(value: unknown): boolean | null {
  return typeof value === 'boolean' ? value : null
}

export function numberOrNull(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) ? value : null
}

/** A whole number from 0, or null. */
export function countOrNull(value: unknown): number | null {
  return typeof value === 'number' && Number.isSafeInteger(value) && value >= 0 ? value : null
}

/** The same where a missing count means none. Fractions are rounded down. */
export function countOf(value: unknown): number {
  return Math.max(0, Math.floor(numberOrNull(value) ?? 0))
}

/** Epoch milliseconds of a date string, or null. */
export function timeOrNull(value: unknown): number | null {
  return numberOrNull(Date.parse(textOf(value)))
}

/** The service's ids, safe in a path. */
export const RECORD_ID = /^[\w-]{1,128}$/
export const isRecordId = (value: unknown): value is string => matching(value, RECORD_ID) !== null

/** Ids are strings or numbers, depending on the record. */
export function idOf(value: unknown): string | null {
  return textOrNull(value) ?? (numberOrNull(value) === null ? null : String(value))
}

export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

export function textsIn(value: unknown): string[] {
  return listOf(value).filter((item) => typeof item === 'string')
}

export function oneOf<const T extends string>(words: readonly T[], value: unknown): T | null {
  return words.find((word) => word === value) ?? null
}
