import { digitsOf } from '#shared/clients/phone.ts'

type Part = string | false | null | undefined

/** Joins the non-empty parts with " · ". */
export const dots = (...parts: Part[]): string => parts.filter(Boolean).join(' · ')

/** "Ana", "Ana and Ben", "Ana, Ben and Cleo" */
export function andList(items: readonly string[]): string {
  return items.length < 2 ? (items[0] ?? '') : `${items.slice(0, -1).join(', ')} and ${items.at(-1)}`
}

/** "1,200". Creating an `Intl.NumberFormat` takes 20 ms, and every start would wait for it. */
export const formatCount = (count: number): string => count.toLocaleString('en-US')

/** "1 call", "1,200 calls" */
export const plural = (count: number, one: string, many = `${one}s`): string =>
  `${formatCount(count)} ${count === 1 ? one : many}`

export const peopleCount = (count: number): string => plural(count, 'person', 'people')

export const capitalize = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1)

/** For a phrase that goes into the middle of a sentence. */
export const lowerFirst = (text: string): string => text.charAt(0).toLowerCase() + text.slice(1)

/**
 * The first word of a name. A name that starts with a title ("Dr. Ana Ruiz") stays whole. "Ana Ruiz or Ben Ruiz", who share
 * a phone, are "Ana or Ben", and the couple "Ana & Ben Ruiz" is "Ana & Ben". A note such as "(Leo and Mia's mom)" is no name.
 */
export function firstName(name: string | null | undefined): string | undefined {
  const parts = (name ?? '')
    .replaceAll(/\s\([^)]*\)/g, '')
    .trim()
    .split(/(\s+(?:or|and|&)\s+)/)
  return parts.map((part, index) => (index % 2 ? part : firstWord(part))).join('') || undefined
}

function firstWord(name: string): string {
  const [first = ''] = name.split(/\s/, 1)
  return first.endsWith('.') ? name : first
}

/** Seconds as "0:42" or "10:05"; empty when there are none to tell. */
export function fmtClock(seconds: number | null | undefined): string {
  if (typeof seconds !== 'number' || !Number.isFinite(seconds)) return ''
  const whole = Math.max(0, Math.round(seconds))
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}

const KB = 1024
const MB = 1024 * KB

/** "340 KB", "1.2 MB" */
export const fileSize = (bytes: number): string =>
  bytes >= MB ? `${(bytes / MB).toFixed(1)} MB` : `${Math.round(bytes / KB)} KB`

/**
 * For comparing what someone types: no capitals, accents, apostrophes or repeated blanks, so that "jose obrien" finds
 * "José O’Brien". It runs over every contact at each key press.
 */
export function fold(text: string): string {
  const lower = text.toLowerCase()
  // Most texts need nothing else.
  if (!/[^ -&(-~]| {2}/.test(lower)) return lower
  return lower
    .normalize('NFD')
    .replace(/[\p{M}'’‘ʼ´]/gu, '')
    .replace(/\s+/g, ' ')
}

/** Whether a word of the text starts like this. */
export function startsWord(text: string, part: string): boolean {
  for (let at = text.indexOf(part); at >= 0; at = text.indexOf(part, at + 1))
    if (!/[\p{L}\d]/u.test(text.charAt(at - 1))) return true
  return false
}

/** Whether each word of the query starts one of the text's, in any order: "chen maya" finds "Maya Chen". */
export const hasAllWords = (text: string, query: string): boolean =>
  query.includes(' ') && query.split(' ').every((word) => startsWord(text, word))

const MIN_SEARCH_DIGITS = 3

/** Whether a phone number contains what was typed, which has at least three digits and no letters: "leo503@…" is no number. */
export function searchNumbers(query: string): (phone: string) => boolean {
  const digits = /[\p{L}@]/u.test(query) ? '' : digitsOf(query)
  return (phone) => digits.length >= MIN_SEARCH_DIGITS && digitsOf(phone).includes(digits)
}

/**
 * The rule of every search field: one of the words contains the query or all of its words, or one of the numbers does. A
 * blank query matches everything.
 */
export function searchFor(query: string): (words: readonly Part[], phones?: readonly Part[]) => boolean {
  const text = fold(query).trim()
  const isIn = searchNumbers(text)
  const matches = (word: string) => word.includes(text) || hasAllWords(word, text)
  return (words, phones = []) =>
    text === '' || words.some((word) => word && matches(fold(word))) || phones.some((phone) => phone && isIn(phone))
}

/** "Dana’s", "Reyes’" */
export const possessive = (name: string): string => (name.endsWith('s') ? `${name}’` : `${name}’s`)
