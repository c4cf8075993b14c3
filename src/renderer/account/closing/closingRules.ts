/*
 * Holds the name check, dates and wording shared by the closing and deletion cards.
 */
import { formatDate } from '#shared/time/day.ts'

const RELEASE_DAYS = 30
const EXPORT_DAYS = 90

/**
 * Turns " st. anne's   CLINIC " into "st. anne's clinic". Both sides go through it, so a curly
 * apostrophe in the stored name matches a straight one from the keyboard.
 */
const normalized = (name: string) =>
  name.normalize('NFKC').replaceAll('’', "'").replace(/\s+/g, ' ').trim().toLowerCase()

/**
 * A name that is blank once normalized can't be confirmed; otherwise an untouched field would
 * match it.
 */
export const sameName = (typed: string, name: string): boolean =>
  normalized(name) !== '' && normalized(typed) === normalized(name)

export function closeDates(from: Date): { released: string; exportUntil: string } {
  // setDate rolls over month ends in local time, on a copy so that from stays unchanged. From
  // January 31, 2027, day 31 + 30 = 61 becomes March 2, and 31 + 90 = 121 becomes May 1. Adding
  // 24-hour blocks could miss by a day when the clocks change.
  const after = (days: number) => formatDate(new Date(from).setDate(from.getDate() + days), 'monthDay')
  return { released: after(RELEASE_DAYS), exportUntil: after(EXPORT_DAYS) }
}

/** " on Mar 4", or nothing for a time that can't be read. */
export function onDay(time: string | null): string {
  const day = formatDate(Date.parse(time ?? ''), 'monthDay')
  return day && ` on ${day}`
}

export function numbersPhrase(count: number): string {
  // The verb is part of the phrase because it has to agree with the count: 1 gives "Your number
  // is", 3 gives "Your 3 numbers are".
  if (count === 1) return 'Your number is'
  return count > 1 ? `Your ${count} numbers are` : 'Your numbers are'
}
