/*
 * Pins down what call rows read as, what they offer and where they are listed. Partial fields go
 * through testCall and buildCallItems, so most cases cover how kind, voicemail and follow-up are
 * derived as well as the wording built on them. The crisis timeline cases skip the item and hand
 * the raw row to crisisSteps.
 */
import { expect, test } from 'vitest'

import type { CallHistoryRow } from '#shared/calls/callHistory.ts'
import type { CallScreening } from '#shared/calls/callScreening.ts'

import { buildCallItems } from './callItems.ts'
import { callRowAction, inTab, matchesCallSearch, tabCounts } from './callList.ts'
import { callSubtitle } from './callWords.ts'
import { crisisSteps } from './crisisLabels.ts'
import { screeningSteps } from './screeningLabels.ts'
import { testCall } from './testCalls.ts'

type Fields = Partial<CallHistoryRow>

/**
 * Passed along for each item, but matched through call_id, so just the cases with the id 'left'
 * can get a voicemail. Its 42 seconds are the 0:42 in their subtitles.
 */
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

/**
 * No lines of others and no admin flag are passed, so the defaults apply. The throw also narrows
 * the type, as the first element may be undefined.
 */
function itemOf(fields: Fields) {
  const [item] = buildCallItems([testCall(fields)], [left])
  if (!item) throw new Error('The call was dropped')
  return item
}

// The columns are the row's fields, its subtitle, its action and its share of the missed count. A
// caller's name is dropped when called_back_at lies over a minute before the following call: with
// 1 and 600,000, 1 is below 600,000 - 60,000, so the subtitle says "called back, 0:40" without a
// name. With ended_by 'done', the outcome of the following call decides instead, which gives "no
// answer". A deleted recording hides the voicemail, so that row reads as missed.
test.each<[Fields, string, string | null, number]>([
  [{ waits: 'missed' }, 'Missed · Desk · no voicemail', 'call', 1],
  [{ done_at: 1, done_by_name: 'Sam Okafor' }, 'Missed · Desk · no voicemail · done by Sam', 'call', 0],
  [
    { called_back_by_name: 'Dr. Reyes', followed_by: { at: 1, was: 'shortCall', outbound: true, seconds: null } },
    'Missed · Desk · called back by Dr. Reyes',
    null,
    0,
  ],
  [
    {
      called_back_by_name: 'Sam Okafor',
      ended_by: 'unanswered',
      followed_by: { at: 1, was: 'unanswered', outbound: true, seconds: null },
    },
    'Missed · Desk · Sam called, no answer',
    null,
    0,
  ],
  [
    { ended_by: 'shortCall', followed_by: { at: 1, was: 'shortCall', outbound: false, seconds: 28 } },
    'Missed · Desk · called again, 0:28',
    null,
    0,
  ],
  [{ id: 'left', waits: 'voicemail' }, 'Voicemail · Desk · 0:42', 'play', 1],
  [
    {
      id: 'left',
      waits: 'voicemail',
      called_back_by_name: 'Sam Okafor',
      followed_by: { at: 2, was: 'shortCall', outbound: true, seconds: 40 },
    },
    'Voicemail · Desk · 0:42 · Sam called, 0:40',
    'play',
    1,
  ],
  [
    {
      id: 'left',
      ended_by: 'done',
      called_back_by_name: 'Sam Okafor',
      followed_by: { at: 2, was: 'unanswered', outbound: true, seconds: null },
    },
    'Voicemail · Desk · 0:42 · Sam called, no answer',
    'play',
    0,
  ],
  [
    {
      id: 'left',
      waits: 'voicemail',
      called_back_at: 1,
      called_back_by_name: 'Sam Okafor',
      followed_by: { at: 600_000, was: 'shortCall', outbound: true, seconds: 40 },
    },
    'Voicemail · Desk · 0:42 · called back, 0:40',
    'play',
    1,
  ],
  [{ id: 'left', recording_deleted: true, waits: 'missed' }, 'Missed · Desk · no voicemail', 'call', 1],
  [{ id: 'left', outcome: 'answered', duration_s: 125 }, 'Incoming · Desk · 2:05', null, 0],
  [{ direction: 'outbound', outcome: 'no_answer', duration_s: 30 }, 'Outgoing · Desk · no answer', null, 0],
  [
    { outcome: 'crisis_988', waits: 'crisis', ...screened({ action: 'end' }) },
    'Screened · flagged as a possible crisis',
    'call',
    1,
  ],
  [
    { outcome: 'crisis_escalated', crisis_handled_at: 1 },
    'Kivo answered · flagged as a possible crisis · handled',
    null,
    0,
  ],
  [
    {
      outcome: 'ai_handled',
      waits: 'missed',
      ai_transfer: { status: 'missed', to_name: 'Dana', answered_by_name: null },
    },
    'Missed · Transfer to Dana not answered · Desk · no voicemail',
    'call',
    1,
  ],
  [
    { callback: { id: 'c', phone: null, best_time: 'at noon', waits: true } },
    'Wants a call back · at noon · Desk',
    'call',
    0,
  ],
  [{ outcome: 'voicemail', ...screened({ action: 'end', label: 'Robocall' }) }, 'Screened · Robocall → Ended', null, 0],
  [screened({ mode: 'basic', action: 'voicemail' }), 'Screened (basic) → Voicemail (no response)', 'call', 0],
  [screened({ mode: 'basic', method: 'press_1' }), 'Screened (basic) · Pressed 1 · Missed · no voicemail', 'call', 0],
])('%j reads "%s"', (fields, subtitle, action, waiting) => {
  const item = itemOf(fields)
  // The count is taken over a single item, so it is 1 when the item waits and 0 when it doesn't.
  expect([callSubtitle(item, 'Desk'), callRowAction(item), tabCounts([item]).missed]).toEqual([
    subtitle,
    action,
    waiting,
  ])
})

test('a call that screening ended leaves the All tab, but not one whose caller hung up', () => {
  const ended = itemOf({ outcome: 'screened_out' })
  // The outcome is the same as above. It is caller_left that makes inTab keep this call under All.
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
  // Just the last step is compared, so the steps before it can change without failing these cases.
  expect(crisisSteps(testCall(fields), '').at(-1)?.text).toBe(text)
})

// With an empty subtitle, the searched text is the name and the word "missed". The spaces around
// the third query split into empty words that match anyway. The last query fails because its
// second word occurs nowhere, though the name does. The first can only match through the phone
// number, as the text has no digits.
test.each([
  ['555-01', true],
  ['55', false],
  [' MISSED maya ', true],
  ['maya voicemail', false],
])('searching for "%s" finds Maya’s missed call: %s', (query, found) => {
  expect(matchesCallSearch(itemOf({}), query, { name: 'Maya Chen', subtitle: '' })).toBe(found)
})
