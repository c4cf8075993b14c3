import { expect, test } from 'vitest'

import type { CallHistoryRow } from '#shared/callHistory.ts'
import type { CallScreening } from '#shared/callScreening.ts'

import { buildCallItems } from './callItems.ts'
import { callRowAction, inTab, matchesCallSearch, tabCounts } from './callList.ts'
import { callSubtitle } from './callWords.ts'
import { crisisSteps } from './crisisLabels.ts'
import { screeningSteps } from './screeningLabels.ts'
import { testCall, TEST_CALLER } from './testCalls.ts'

type Fields = Partial<CallHistoryRow>

const left = {
  id: 'v',
  call_id: 'left',
  line_id: 'front',
  from_number: '',
  created_at: 0,
  duration_s: 42,
  listened_at: null,
}
const screened = (more: Partial<CallScreening>): Fields => ({
  screening: { action: 'ring', seconds: null, category_id: null, label: null, ...more },
})

function itemOf(fields: Fields, ...others: Fields[]) {
  const call = testCall(fields)
  const items = buildCallItems([call, ...others.map((other) => testCall({ id: 'other', ...other }))], [left])
  const item = items.find((one) => one.call === call)
  if (!item) throw new Error('The call was dropped')
  return item
}

test.each<[Fields, string, string | null, number]>([
  [{}, 'Missed · Desk · no voicemail', 'call', 1],
  [{ done_at: 1, done_by_name: 'Sam Okafor' }, 'Missed · Desk · no voicemail · done by Sam', 'call', 0],
  [{ called_back_at: 1, called_back_by_name: 'Dr. Reyes' }, 'Missed · Desk · called back by Dr. Reyes', null, 0],
  [{ id: 'left' }, 'Voicemail · Desk · 0:42', 'play', 1],
  [{ id: 'left', recording_deleted: true }, 'Missed · Desk · no voicemail', 'call', 1],
  [{ id: 'left', outcome: 'answered', duration_s: 125 }, 'Incoming · Desk · 2:05', null, 0],
  [{ direction: 'outbound', outcome: 'no_answer', duration_s: 30 }, 'Outgoing · Desk · no answer', null, 0],
  [{ outcome: 'crisis_988', ...screened({ action: 'end' }) }, 'Screened · flagged as a possible crisis', 'call', 1],
  [
    { outcome: 'crisis_escalated', crisis_handled_at: 1 },
    'Kivo answered · flagged as a possible crisis · handled',
    null,
    0,
  ],
  [
    { ai_transfer: { status: 'missed', to_name: 'Dana', answered_by_name: null } },
    'Missed · Transfer to Dana not answered · Desk · no voicemail',
    'call',
    1,
  ],
  [{ callback: { id: 'c', best_time: 'at noon', done_at: null } }, 'Wants a call back · at noon · Desk', 'call', 0],
  [{ outcome: 'voicemail', ...screened({ action: 'end', label: 'Robocall' }) }, 'Screened · Robocall → Ended', null, 0],
  [screened({ mode: 'basic', action: 'voicemail' }), 'Screened (basic) → Voicemail (no response)', 'call', 1],
  [screened({ mode: 'basic', method: 'press_1' }), 'Screened (basic) · Pressed 1 · Missed · no voicemail', 'call', 1],
])('%j reads "%s"', (fields, subtitle, action, waiting) => {
  const item = itemOf(fields)
  expect([callSubtitle(item, 'Desk'), callRowAction(item), tabCounts([item]).missed]).toEqual([
    subtitle,
    action,
    waiting,
  ])
})

const dialled = (to_number: string, created_at = 2000): Fields => ({ direction: 'outbound', to_number, created_at })
const FORWARDED = { outcome: 'forwarded', created_at: 2000 }

test.each([
  { why: 'a later call out, in any spelling', later: dialled('(503) 555-0142'), calledBack: true },
  { why: 'a later answered call in', later: { outcome: 'answered', created_at: 2000 }, calledBack: true },
  { why: 'a call in to a forwarded phone', later: { ...FORWARDED, duration_s: 60 }, calledBack: true },
  { why: 'one that nobody picked up there', later: { ...FORWARDED, duration_s: 0 }, calledBack: false },
  { why: 'a call out that failed here', later: { ...dialled(TEST_CALLER), outcome: 'failed' }, calledBack: false },
  { why: 'a call out at the same moment', later: dialled(TEST_CALLER, 1000), calledBack: false },
  { why: 'the same digits in another country', later: dialled('+445035550142'), calledBack: false },
  {
    why: 'another withheld caller',
    from: '',
    later: { from_number: '', outcome: 'answered', created_at: 2000 },
    calledBack: false,
  },
])('called back after $why: $calledBack', ({ from = TEST_CALLER, later, calledBack }) => {
  expect(itemOf({ from_number: from }, later).calledBack).toBe(calledBack)
})

test('a call that screening ended leaves the All tab, but not one whose caller hung up', () => {
  const ended = itemOf({ outcome: 'screened_out' })
  const hungUp = itemOf({ outcome: 'screened_out', ...screened({ action: 'unclear', caller_left: true }) })
  expect([inTab(ended, 'all', true), inTab(hungUp, 'all', true)]).toEqual([false, true])
  expect(screeningSteps(hungUp, '', '').map(({ title }) => title)).toEqual([
    'Screened · Caller hung up',
    'The caller hung up',
  ])
})

test.each<[Fields, string]>([
  [
    { crisis_status: 'dialing', crisis_steps: [{ kind: 'tried', at: 1, result: 'no_answer' }] },
    'Calling on-call contacts',
  ],
  [{ crisis_status: 'dialing', crisis_steps: [{ kind: 'lifeline', at: 1 }] }, 'Connected the caller to 988'],
  [{ crisis_status: 'connected', crisis_connected_to: 'Sam' }, 'Connected the caller to Sam'],
  [{ crisis_status: 'new_word' }, 'Flagged as a possible crisis'],
])('the crisis timeline of %j ends with "%s"', (fields, text) => {
  expect(crisisSteps(testCall(fields), '').at(-1)?.text).toBe(text)
})

test.each([
  ['555-01', true],
  ['55', false],
  [' MISSED maya ', true],
  ['maya voicemail', false],
])('searching for "%s" finds Maya’s missed call: %s', (query, found) => {
  expect(matchesCallSearch(itemOf({}), query, { name: 'Maya Chen', subtitle: '' })).toBe(found)
})
