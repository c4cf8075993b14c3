import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'

import { unreadDuringTimeOff } from './unreadDuringTimeOff.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test.each([
  {
    why: 'for days, on a line of their own',
    off: ['2027-01-04', '2027-01-05', '2027-01-06'],
    people: ['Sam'],
    is: true,
  },
  { why: 'for a holiday', off: ['2027-01-01', '2027-01-18'], people: ['Sam'], is: false },
  {
    why: 'while a colleague reads the line, too',
    off: ['2027-01-04', '2027-01-05', '2027-01-06'],
    people: ['Sam', 'Dana'],
    is: false,
  },
])('whoever enters time off $why reads whether clients write to nobody: $is', async ({ off, people, is }) => {
  vi.useFakeTimers({ now: Date.parse('2026-12-30T12:00Z'), toFake: ['Date'] })
  playKivo({
    lines: { getScheduling: async () => ({ form_id: 'form', data: { timezone: 'UTC', blocked_dates: off } }) as never },
    lineControls: { ringing: async () => ({ people: people.map((name) => ({ name })) }) as never },
    users: { list: async () => [{}, {}] as never },
  })
  const needs = await unreadDuringTimeOff('sam')
  const text = 'Only Sam reads this line’s texts and voicemails. If they’ll be away, add a colleague to the line.'
  expect(needs).toEqual(is ? [{ text, path: '/lines/sam' }] : [])
})
