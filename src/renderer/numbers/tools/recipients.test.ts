/*
 * Checks how readNumbers splits pasted text into US numbers, pieces it can't read and numbers
 * beyond the limit. The table passes an empty list of earlier numbers, so nothing there can run
 * over.
 */
import { expect, test } from 'vitest'

import { MAX_RECIPIENTS } from '#shared/messages/bulkTexts.ts'

import { readNumbers } from './recipients.ts'

test.each([
  ['(555) 223-4567, +1 555 223 4568', ['+15552234567', '+15552234568'], []],
  ['555-223-4567 5552234568', ['+15552234567', '+15552234568'], []],
  ['5552234567\n5552234567', ['+15552234567'], []],
  ['+44 20 7946 0958, 5552234567', ['+15552234567'], ['+44 20 7946 0958']],
  ['555 223 4567 x12', [], ['555 223 4567 x12']],
  ['555223456, 911', [], ['555223456', '911']],
])('reading %j', (text, numbers, unread) => {
  expect(readNumbers(text, [])).toEqual({ numbers, unread, over: [] })
})

test('numbers beyond the limit are named, and listed ones left out', () => {
  // One place is left: listed[0] is dropped as a repeat, 5559990001 takes the place and 5559990002
  // goes over.
  const listed = Array.from({ length: MAX_RECIPIENTS - 1 }, (_, at) => `+1555223${1000 + at}`)
  expect(readNumbers(`${listed[0]}, 5559990001, 5559990002`, listed)).toEqual({
    numbers: ['+15559990001'],
    unread: [],
    over: ['+15559990002'],
  })
})
