import { numberOrNull, recordOf } from '#shared/values/read.ts'

/** The service sends times as strings, as milliseconds, or as records with the seconds since 1970. */
export function serviceTime(value: unknown): string | null {
  if (typeof value === 'string') return value || null
  const seconds = numberOrNull(recordOf(value)['_seconds'] ?? recordOf(value).seconds)
  const date = new Date(seconds === null ? (numberOrNull(value) ?? Number.NaN) : seconds * 1000)
  return Number.isNaN(date.getTime()) ? null : date.toISOString()
}
