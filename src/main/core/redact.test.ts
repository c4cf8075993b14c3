/*
 * Checks `sanitize` against a table of inputs and the copies expected from them, then times it on
 * one very long word. The error texts in the table are produced at run time, so the patterns meet
 * the real wording of the parser and the file system.
 */
import { readFileSync } from 'node:fs'

import { expect, test } from 'vitest'

import { sanitize } from './redact.ts'

/** The runtime's own words, which may change with its version. */
function errorOf(fails: () => unknown): string {
  try {
    // Without a throw, the prefix makes the comparison fail.
    return `none: ${String(fails())}`
  } catch (error) {
    return String(error)
  }
}

const circle: Record<string, unknown> = { id: 1 }
// On the second meeting the record is already among those around it, so `self` becomes
// '[circular]' and the walk ends.
circle.self = circle

test.each([
  {
    why: 'what may open something goes, whatever it holds',
    given: { device_code: null, payload: { a: 1 }, line_id: 'L1' },
    gives: { device_code: '[redacted]', payload: '[redacted]', line_id: 'L1' },
  },
  {
    why: 'records inside lists are looked through',
    given: [{ token: 'x' }, { to: 'Ada <ada@x.example>' }],
    gives: [{ token: '[redacted]' }, { to: 'Ada <[redacted_email]>' }],
  },
  {
    why: 'an invitation loses its key, not its address',
    given: 'https://chat.example/i#k=abc-_9&x=1',
    gives: 'https://chat.example/i#k=[redacted]&x=1',
  },
  {
    why: 'phone numbers as people write them',
    given: ['+1 (555) 123-4567', '555.123.4567', '555-1234', 5551234567],
    gives: ['[redacted_phone]', '[redacted_phone]', '555-1234', 5551234567],
  },
  {
    why: 'errors don’t quote what was read, nor a file’s name',
    given: [
      errorOf(() => JSON.parse('{"name": Maya Chen, aged 9}')),
      errorOf(() => readFileSync('/none/Maya Chen.pdf')),
    ],
    gives: [
      'SyntaxError: Unexpected token [redacted_json]',
      'Error: ENOENT: no such file or directory, open [redacted_path]',
    ],
  },
  { why: 'a record that holds itself ends', given: circle, gives: { id: 1, self: '[circular]' } },
])('sanitize: $why', ({ given, gives }) => expect(sanitize(given)).toEqual(gives))

test('redacting a very long word doesn’t hang', () => {
  const start = performance.now()
  // No "@" follows, so a search started anew at each letter would take about 200,000² / 2, or 20
  // billion, steps.
  sanitize('a'.repeat(200_000))
  expect(performance.now() - start).toBeLessThan(5000)
})
