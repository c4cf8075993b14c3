/*
 * Small readers for values from outside: each returns the value in an accepted form, or null, and
 * leaves it to the caller to decide what null means.
 */
import { isDay } from '#shared/time/day.ts'
import { matching, textOf } from '#shared/values/read.ts'

export const PAYMENTS_PERSON_ID_RE = /^[A-Za-z0-9_.:-]{1,100}$/
export const PAYMENTS_SUB_RE = /^[A-Za-z0-9_.:|@-]{1,128}$/
export const PAYMENTS_PAYOUT_ID_RE = /^po_[A-Za-z0-9_]{1,200}$/

const CODE_RE = /^[a-z0-9_]{1,64}$/
// oxlint-disable-next-line no-control-regex
const NOT_IN_A_NAME = /[\u0000-\u001F\u007F<>]/

/**
 * Longer text gives null and isn't cut; empty text passes.
 */
export const textUpTo = (value: unknown, length: number): string | null =>
  typeof value === 'string' && value.length <= length ? value : null

/**
 * Fractions, numeric text and integers too large to be exact give null.
 */
export const wholeNumber = (value: unknown): number | null => (Number.isSafeInteger(value) ? (value as number) : null)

export const dayOrNull = (value: unknown): string | null => (isDay(textOf(value)) ? textOf(value) : null)

export const wordOrNull = (value: unknown): string | null => matching(value, CODE_RE)

/** The service's own spelling of a time. */
export function timeTextOrNull(value: unknown): string | null {
  const text = textUpTo(value, 40)
  return text && !Number.isNaN(Date.parse(text)) ? text : null
}

export function isoOrNull(value: unknown): string | null {
  const text = timeTextOrNull(value)
  // An offset is converted: 10:00+02:00 becomes 08:00 UTC.
  return text && new Date(text).toISOString()
}

/** A name or notice that someone typed elsewhere, on one line and without markup. */
export function staffNameOf(value: unknown, length = 120): string | null {
  // White space is folded first, so a line break becomes a space and passes, while an angle
  // bracket refuses the whole name.
  const name = textOf(value).replace(/\s+/g, ' ').trim()
  return name && name.length <= length && !NOT_IN_A_NAME.test(name) ? name : null
}
