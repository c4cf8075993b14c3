import { expect, test } from 'vitest'

import { hourForClient, permitFor } from './clientReach.ts'

test.each([
  { way: 'text', facts: { pref: 'none' }, may: 'yes' },
  { way: 'text', facts: { pref: 'no_email' }, may: 'yes' },
  { way: 'text', facts: { pref: 'no_texts' }, may: 'ask' },
  { way: 'email', facts: { pref: 'secure_only' }, may: 'ask' },
  { way: 'invite', facts: { pref: 'secure_only' }, may: 'yes' },
  { way: 'invite', facts: { pref: 'no_texts' }, may: 'ask' },
  { way: 'emailedInvite', facts: { pref: 'no_email' }, may: 'ask' },
  { way: 'text', facts: { pref: 'none', optedOut: true }, may: 'no' },
  { way: 'email', facts: { pref: 'none', givenUp: true }, may: 'no' },
  { way: 'text', facts: { blocked: true }, may: 'no' },
  // Contacts that can’t be read are no sign that the client wants texts.
  { way: 'text', facts: {}, may: 'unknown' },
] as const)('$way to somebody with $facts: $may', ({ way, facts, may }) => expect(permitFor(way, facts).may).toBe(may))

test('a client reads an hour on the calendar’s clock, with its zone where the practice has another', () => {
  const at = Date.parse('2026-03-04T18:00Z')
  const [here, there] = ['America/Los_Angeles', 'America/New_York']
  expect(hourForClient(at, here, here)).toBe('Wed Mar 4, 10:00 am')
  expect(hourForClient(at, there, here)).toBe('Wed Mar 4, 1:00 pm EST')
  expect(hourForClient(at, null, here)).toBe('Wed Mar 4, 10:00 am')
  // On the booking page they may have read it on a third clock.
  expect(hourForClient(at, null, here, true)).toBe('Wed Mar 4, 10:00 am PST')
  expect(hourForClient(at, there, here, true)).toBe('Wed Mar 4, 1:00 pm EST')
})
