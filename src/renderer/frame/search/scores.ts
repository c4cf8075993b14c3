// How closely a query matches, from 0 to 95. These run over every contact at each key press.
import { fold, hasAllWords, startsWord } from '#shared/values/words.ts'

const EQUAL = 95
const STARTS = 80
const WORD_STARTS = 65
const INSIDE = 50
/** A keyword counts a little less than the same match in a name that the person can see. */
const KEYWORD_DISCOUNT = 10
const MIN_DIGITS = 3

export const digits = (text: string): string => text.replace(/\D/g, '')

export const looksLikePhone = (text: string): boolean => /^[\d+\s().-]+$/.test(text) && /\d/.test(text)

/** `query` is already folded. Its words may come in any order: "chen maya" finds "Maya Chen". */
export const textScore = (text: string | null | undefined, query: string): number =>
  text && query ? foldedScore(fold(text), query) : 0

export function foldedScore(folded: string, query: string): number {
  if (folded.startsWith(query)) return folded === query ? EQUAL : STARTS
  if (folded.includes(query)) return startsWord(folded, query) ? WORD_STARTS : INSIDE
  return hasAllWords(folded, query) ? WORD_STARTS : 0
}

/** For what isn't shown with the result: less than any match in its name. */
export const keywordScore = (folded: string, query: string): number =>
  foldedScore(folded, query) > 0 ? INSIDE - KEYWORD_DISCOUNT : 0

/** Keywords match only from the start of a word. */
export function wordsScore(words: readonly string[], query: string): number {
  const best = Math.max(textScore(words.join(' '), query), ...words.map((word) => textScore(word, query)))
  return best > INSIDE ? best - KEYWORD_DISCOUNT : 0
}

/** `phone` is in E.164. */
export function phoneScore(phone: string, typed: string): number {
  if (typed.length < MIN_DIGITS || !phone.includes(typed)) return 0
  const starts = phone.startsWith(typed, '+'.length) || (phone.startsWith('+1') && phone.startsWith(typed, '+1'.length))
  if (phone.endsWith(typed)) return starts ? EQUAL : WORD_STARTS
  return starts ? STARTS : INSIDE
}
