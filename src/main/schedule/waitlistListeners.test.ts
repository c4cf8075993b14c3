/*
 * Checks when an opening leads to a notice and how its time is passed on in the event. The cases
 * are spread over one shared message, so each row shows only what differs.
 */
import { expect, test } from 'vitest'

import { waitlistEvent, waitlistNotice } from './waitlistListeners.ts'

const opening = { event: 'opening', line_id: 'l1' }

// A waiting count of 0.9 is rounded down to 0, so it counts as nobody.
test.each([
  { why: 'nobody waits', frame: { waiting: 0.9 }, label: 'Front desk', body: undefined },
  { why: 'an unknown line', frame: { waiting: 2 }, label: null, body: undefined },
  {
    why: 'one person waits',
    frame: { waiting: 1 },
    label: 'Front desk',
    body: '1 person is on the waitlist for Front desk.',
  },
])('the notice of an opening: $why', ({ frame, label, body }) =>
  expect(waitlistNotice({ ...opening, ...frame }, label)?.body).toBe(body),
)

// 09:00 at +01:00 is 08:00 in UTC. A text that is no date leaves slotStart out.
test.each([
  { slot: '2026-12-26T09:00:00+01:00', more: { slotStart: '2026-12-26T08:00:00.000Z' } },
  { slot: 'soon', more: {} },
])('an opening at "$slot"', ({ slot, more }) =>
  expect(waitlistEvent({ ...opening, slot_start: slot })).toEqual({
    type: 'waitlist',
    lineId: 'l1',
    event: 'opening',
    ...more,
  }),
)
