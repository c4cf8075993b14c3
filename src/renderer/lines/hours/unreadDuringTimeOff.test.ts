/*
 * Checks when somebody who enters time off is told that no one else reads their line, and which of
 * two hints they get. Each row changes the readers, the size of the team, the days or the away
 * message.
 */
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'

import { unreadDuringTimeOff } from './unreadDuringTimeOff.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Three days in a row, while the holiday row has two single days far apart.
 */
const WEEK = ['2027-01-04', '2027-01-05', '2027-01-06']
const ADD_COLLEAGUE =
  'Only Sam reads this line’s texts and voicemails. If they’ll be away, add a colleague to the line.'
const SET_AWAY =
  'Nobody else reads this line’s texts and voicemails. Its away message can tell clients when you’re back.'

test.each([
  { why: 'for days, on a line of their own', people: ['Sam'], says: ADD_COLLEAGUE },
  { why: 'for a holiday', off: ['2027-01-01', '2027-01-18'], people: ['Sam'], says: null },
  { why: 'while a colleague reads the line, too', people: ['Sam', 'Dana'], says: null },
  { why: 'and works alone', people: ['Sam'], colleagues: 0, says: SET_AWAY },
  { why: 'and works alone, with an away message', people: ['Sam'], colleagues: 0, ends_at: '2027-01-07', says: null },
])('whoever enters time off $why reads whether clients write to nobody', async (given) => {
  const { off = WEEK, people, colleagues = 1, ends_at = '', says } = given
  // Before all the days off, so they are still to come.
  vi.useFakeTimers({ now: Date.parse('2026-12-30T12:00Z'), toFake: ['Date'] })
  // The team is made of empty objects, as only its size counts. The away message is on in each
  // row, but only the last gives it an end, the day after `WEEK`.
  playKivo({
    lines: {
      getAutoReply: async () => ({ enabled: true, out_of_office: { enabled: true, ends_at } }),
    },
    lineControls: { ringing: async () => ({ people: people.map((name) => ({ name })) }) as never },
    users: { list: async () => Array.from({ length: 1 + colleagues }, () => ({})) as never },
  })
  expect(await unreadDuringTimeOff('sam', off)).toEqual(says ? [{ text: says, path: '/lines/sam' }] : [])
})
