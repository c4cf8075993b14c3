// How an answer compares with a condition's value, which depends on the type of the question.
import { BOOLEAN } from '#shared/formspec/elementTypes.ts'
import { isRecordObject, listOf } from '#shared/values/read.ts'

import { hasMark, readSignature } from './signatureAnswer.ts'

export const BOOLEAN_TYPES: ReadonlySet<string> = new Set([...BOOLEAN, 'subscribe'])

/** A subscribe question is a tick box or a text box; its answer tells which. */
const isYesNo = (answer: unknown, type: string) =>
  BOOLEAN_TYPES.has(type) && !(type === 'subscribe' && typeof answer === 'string')

/**
 * A condition's value may be the text “true” as well as the boolean.
 */
export const isYes = (value: unknown): boolean => value === true || value === 'true'

/**
 * Looks into records and lists their values, so `{ first: '' }` is empty, and so is a record with
 * no entries.
 */
function isTrulyEmpty(value: unknown): boolean {
  if (typeof value === 'string') return !value.trim()
  if (Array.isArray(value)) return value.length === 0
  if (isRecordObject(value)) return Object.values(value).every(isTrulyEmpty)
  return value === undefined || value === null || value === false
}

export function isEmptyByType(value: unknown, type: string): boolean {
  // Only a tick is an answer: an unticked box is as empty as one that was never touched.
  if (isYesNo(value, type)) return value !== true
  // The date is filled in before the client does anything.
  if (type === 'signature') return !hasMark(readSignature(value))
  if (typeof value === 'string') return !value.trim()
  if (type === 'checkbox_group') return listOf(value).length === 0
  // Text was settled above, so “12” already counts as an answer. Here 0 counts too, while null
  // doesn't.
  if (type === 'number') return typeof value !== 'number'
  return value !== false && isTrulyEmpty(value)
}

/**
 * Blank text gives null, not the 0 that `Number('')` would give. Booleans read as 1 and 0.
 */
export function coerceNumber(value: unknown): number | null {
  const readable =
    typeof value === 'string' ? value.trim() !== '' : typeof value === 'number' || typeof value === 'boolean'
  return readable && Number.isFinite(Number(value)) ? Number(value) : null
}

/**
 * The parts `{ first: 'Maya', last: 'Lee' }` become “Maya Lee”, so a whole name can be compared
 * with one text. Null and undefined become the empty string.
 */
function textForm(value: unknown): string {
  if (Array.isArray(value)) return value.map(textForm).join(',')
  if (isRecordObject(value)) return Object.values(value).map(textForm).join(' ')
  return typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean' ? String(value) : ''
}

const normalizeString = (value: unknown): string => textForm(value).trim().toLowerCase()

const asList = (value: unknown): unknown[] => (Array.isArray(value) ? value : [value])

const shareAnItem = (one: unknown, other: unknown) =>
  asList(one).some((item) => asList(other).map(normalizeString).includes(normalizeString(item)))

export function equalsByType(answer: unknown, value: unknown, type: string): boolean {
  if (value === undefined) return false
  // An untouched box equals `false`, because anything but `true` counts as no.
  if (isYesNo(answer, type)) return (answer === true) === isYes(value)
  // Without the null check, an unanswered question would equal a value that is no number, as both
  // read as null.
  if (type === 'number') return coerceNumber(answer) !== null && coerceNumber(answer) === coerceNumber(value)
  // Equality here means one item in common: `['a', 'b']` equals “B”. The type check keeps an
  // unanswered group from matching a blank value, since both would normalize to the empty string.
  if (type === 'checkbox_group')
    return (typeof answer === 'string' || Array.isArray(answer)) && shareAnItem(answer, value)
  return normalizeString(answer) === normalizeString(value)
}

export function inByType(answer: unknown, list: unknown[], type: string): boolean {
  // Each item is compared by type, so a number answer “12” is found in `[12]` by value and not by
  // spelling.
  if (type === 'number' || isYesNo(answer, type)) return list.some((item) => equalsByType(answer, item, type))
  return shareAnItem(answer, list)
}

/** A list contains only whole items. */
export const containsText = (answer: unknown, text: string): boolean =>
  Array.isArray(answer) ? shareAnItem(answer, text) : normalizeString(answer).includes(normalizeString(text))
