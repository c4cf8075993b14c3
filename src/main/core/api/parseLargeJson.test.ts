/*
 * Checks that parsing gives back the value that was serialised, whether or not its strings are
 * long enough to be copied apart, and that truncated input throws.
 */
import { expect, test } from 'vitest'

import { parseLargeJson } from './parseLargeJson.ts'

/**
 * 1.2 million characters, enough on its own to start the search for long strings.
 */
const sound = 'SUQz'.repeat(300_000)

test.each([
  { why: 'sound between short texts', value: { items: [{ id: 'a"\\', audio: sound, by: 'Zoë' }, { audio: sound }] } },
  { why: 'long words with quotes and accents', value: [`\\"${sound}\\`, `é${sound}`, sound, ''] },
  { why: 'a long name of a field', value: { [sound]: [1, null, true] } },
  { why: 'thousands of short texts', value: Array.from({ length: 90_000 }, (_, at) => `text ${at}`) },
  { why: 'a small answer', value: { error: { code: 'NOT_FOUND' } } },
])('$why read as they were written', ({ value }) => {
  expect(parseLargeJson(Buffer.from(JSON.stringify(value)))).toEqual(value)
})

test('a large response that was cut off fails to parse', () => {
  expect(() => parseLargeJson(Buffer.from(`{"audio":"${sound}`))).toThrow(SyntaxError)
  // The closed text is copied out here, so the missing brace has to fail in what remains.
  expect(() => parseLargeJson(Buffer.from(`{"audio":"${sound}"`))).toThrow(SyntaxError)
})
