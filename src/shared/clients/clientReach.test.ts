import { expect, test } from 'vitest'

import { DAY_MS } from '#shared/time/day.ts'

import { hourForClient, permitFor, untoldBy } from './clientReach.ts'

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

test.each([
  {
    body: 'at {time} on {date}',
    doubtful: [['mother', 'daughter'], ['weekly', 'weekly'], ['father']],
  },
  { body: 'on {date}', doubtful: [['weekly', 'weekly']] },
  { body: 'until March', doubtful: [] },
])('whoever gets no text has to be called, and after “$body” so has $doubtful', ({ body, doubtful }) => {
  const visit = (id: string, clientPhone: string | null, start: number, gaveUp?: { phone: string }) => ({
    id,
    clientPhone,
    start,
    ...(gaveUp && { gaveUp }),
  })
  const visits = [
    visit('no phone', null, 9),
    visit('mother', '+15035550184', 10),
    visit('daughter', '(503) 555-0184', 11),
    visit('alone', '+15035550142', 10),
    visit('twins', '+15035550196', 12),
    visit('twins', '+15035550196', 12),
    visit('weekly', '+15035550150', 10),
    visit('weekly', '+15035550150', 10 + 7 * DAY_MS),
    // Has a phone of his own by now.
    visit('son', '+15035550161', 10, { phone: '+15035550160' }),
    visit('father', '+15035550160', 11),
  ]
  const getsText = ({ clientPhone, gaveUp }: (typeof visits)[number]) => clientPhone !== null && !gaveUp
  const { missed, sharing } = untoldBy(visits, getsText, body, null)
  expect(missed.map(({ id }) => id)).toEqual(['no phone', 'son'])
  expect(sharing.map((visits) => visits.map(({ id }) => id))).toEqual(doubtful)
})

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
