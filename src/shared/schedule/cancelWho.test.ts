/*
 * Checks which cancel details parseCancelWho accepts, against a fixed `now`, so that the limit on
 * clocks running ahead can be tested to the second.
 */
import { expect, test } from 'vitest'

import { parseCancelWho } from './cancelWho.ts'

const now = Date.parse('2026-03-01T12:00:00Z')
const client = (asked: string) => ({ cancel_source: 'client', client_asked_at: asked, rescheduled: false })

// The limit is one minute: 59 seconds ahead passes, 61 doesn't.
test.each([
  { why: 'no details', value: null, passes: true },
  { why: 'a client’s clock may run a little ahead', value: client('2026-03-01T12:00:59Z'), passes: true },
  { why: 'but not more', value: client('2026-03-01T12:01:01Z'), passes: false },
  { why: 'a time without its zone', value: client('2026-03-01T12:00:00'), passes: false },
  { why: 'a client without the time', value: { cancel_source: 'client', rescheduled: false }, passes: false },
  {
    why: 'a practice with a client’s time',
    value: { ...client('2026-03-01T11:00:00Z'), cancel_source: 'practice' },
    passes: false,
  },
])('$why', ({ value, passes }) => {
  // Returns a thrown error as a value, so one assertion serves both outcomes; undefined becomes
  // null to match the case without details.
  const parsed = () => {
    try {
      return parseCancelWho(value, now) ?? null
    } catch (error) {
      return error
    }
  }
  expect(parsed()).toEqual(passes ? value : new Error('invalid_cancel_details'))
})
