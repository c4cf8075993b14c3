/*
 * Checks how the answers of several lines combine into what stops a text, and how raw input
 * becomes a number that can be reached or none.
 */
import { expect, test } from 'vitest'

import { reachActions, stoppedBy } from './useReach.ts'

const PHONE = '+15035550142'
const CLEAR = { opted_out: [], blocked: [] }
/**
 * Written without the country code, unlike PHONE, so these cases also need the two spellings to
 * count as one number.
 */
const OPTED_OUT = { ...CLEAR, opted_out: ['5035550142'] }
const BLOCKED = { ...CLEAR, blocked: [PHONE] }

test.each([
  { why: 'no line was asked', checks: [], stops: {} },
  { why: 'a line that didn’t answer may still text', checks: [OPTED_OUT, null], stops: {} },
  { why: 'one line can text', checks: [OPTED_OUT, CLEAR], stops: {} },
  { why: 'STOP on every line', checks: [OPTED_OUT, OPTED_OUT], stops: { optedOut: true } },
  { why: 'no line can text', checks: [OPTED_OUT, BLOCKED], stops: { blocked: true } },
])('what stops a text: $why', ({ checks, stops }) => expect(stoppedBy(PHONE, checks)).toEqual(stops))

test('an emergency code is neither called nor texted, and a number abroad keeps its country code', () => {
  expect(reachActions('911', { pref: 'none' })).toMatchObject({ phone: null, hint: expect.any(String) })
  expect(reachActions('+47 22 12 34 56', { pref: 'none' }).phone).toBe('+4722123456')
})
