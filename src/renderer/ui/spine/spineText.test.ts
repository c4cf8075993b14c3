/*
 * Checks the text helpers with fixed inputs: clock times, runs of digits and reworded sentences.
 */
import { expect, test } from 'vitest'

import { kivoWords, numberRuns, spineTime } from './spineText.ts'

// Midnight and noon are the edge cases: hour 0 reads as 12 am and hour 12 as 12 pm.
test('spineTime reads a 12-hour clock', () =>
  expect(
    [
      [0, 5],
      [12, 0],
      [13, 7],
    ].map(([hour, minute]) => Object.values(spineTime(new Date(2026, 0, 2, hour, minute))).join(' ')),
  ).toEqual(['12:05 am', '12:00 pm', '1:07 pm']))

test('numberRuns parts digits from the rest', () =>
  expect(numberRuns('(555) 123-4567').map(({ text }) => text)).toEqual(['(', '555', ') ', '123', '-', '4567']))

// The plural in the last case must stay as it is, and "every call" goes before the brackets.
test.each([
  ['Answered by the AI receptionist', 'Kivo answered'],
  ['The AI receptionist answers every call until 5', 'Kivo answers every call (AI receptionist) until 5'],
  ['At night AI receptionist answers', 'At night Kivo answers (AI receptionist)'],
  ['Calls go to the AI receptionist.', 'Calls go to Kivo (AI receptionist).'],
  ['The AI receptionist flagged this call', 'Kivo flagged this call'],
  ['The AI receptionists flagged it', 'The AI receptionists flagged it'],
])('kivoWords: %s', (sentence, words) => expect(kivoWords(sentence)).toBe(words))
