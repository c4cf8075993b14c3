/*
 * Checks the texting helpers at fixed times that are passed in, so no result hangs on the day the
 * tests run. Times are either local or carry their own offset, depending on whether the computer's
 * clock or another zone is being tested. The pause test works through stored state, so its steps
 * must stay in order.
 */
import { expect, test } from 'vitest'

import { resetPage } from '#renderer/data/kept/resets.ts'
import { MINUTE_MS } from '#shared/time/day.ts'

import { insertQuickReply } from './insertQuickReply.ts'
import { segmentInfo } from './segments.ts'
import { defaultSendLater, sendLaterAt, sendLaterDays, sendLaterNote, sendLaterTimes } from './sendLaterTimes.ts'
import { textingGate } from './textingBlocks.ts'
import { currentTextingPause, noteSendRefusal } from './textingPause.ts'

// Most cases lie one unit past an edge: 159 letters and a bracket make 161 of 160, 307 is 2 × 153
// + 1, 69 letters and an emoji make 71 of 70, and 135 is 2 × 67 + 1.
test.each([
  { why: 'nothing', text: '', segments: 0 },
  { why: '160 plain letters', text: 'a'.repeat(160), segments: 1 },
  { why: 'a bracket counts twice', text: `${'a'.repeat(159)}[`, segments: 2 },
  { why: 'joined segments hold 153', text: 'a'.repeat(307), segments: 3 },
  { why: 'an emoji is two Unicode units', text: `${'a'.repeat(69)}🌿`, segments: 2 },
  { why: 'joined Unicode segments hold 67', text: '’'.repeat(135), segments: 3 },
])('segments: $why', ({ text, segments }) => expect(segmentInfo(text).segments).toBe(segments))

// In the last case the text on both sides of the selection already has its space, so none is
// added.
test('a quick reply replaces the selection and gets spaces only where they are missing', () => {
  expect([
    insertQuickReply('Hi', 'Thanks.'),
    insertQuickReply('there', 'Thanks.', 0),
    insertQuickReply('Hi xx there', 'Thanks.', 3, 5),
  ]).toEqual([
    { text: 'Hi Thanks.', caret: 10 },
    { text: 'Thanks. there', caret: 7 },
    { text: 'Hi Thanks. there', caret: 10 },
  ])
})

test('send later offers only times from 5 minutes to 7 days ahead', () => {
  // Month 2 is March. Five minutes from now is 23:46, past the day's last step at 23:45, so today
  // drops out.
  const now = new Date(2026, 2, 4, 23, 41).getTime()
  const days = sendLaterDays(now)
  expect(days.map(({ label }) => label).join('; ')).toMatch(/^Tomorrow; Fri, Mar 6;.* Wed, Mar 11$/)
  // A minute earlier, 23:45 is exactly five minutes away, which is enough. Its value is 23 × 60 +
  // 45 = 1425.
  expect(sendLaterTimes('2026-03-04', now - MINUTE_MS)).toEqual([{ value: 1425, label: '11:45 pm' }])
  const { day, minutes } = defaultSendLater(now, null)
  expect(sendLaterAt(day, minutes)).toBe(new Date(2026, 2, 5, 9).getTime())
})

test('send later proposes the practice’s morning, and says when a time is in its night', () => {
  const zone = 'Asia/Tokyo'
  const window = { start: '08:00', end: '20:00', enabled: true }
  // The day and minutes are in this computer's time, so the test compares instants, which hold in
  // any zone.
  const { day, minutes } = defaultSendLater(Date.parse('2026-03-04T23:30+09:00'), zone)
  expect(sendLaterAt(day, minutes)).toBe(Date.parse('2026-03-05T09:00+09:00'))
  expect(
    ['2026-03-05T06:00+09:00', '2026-03-05T09:00+09:00'].map((at) => sendLaterNote(Date.parse(at), zone, window)),
  ).toEqual([expect.stringContaining('quiet hours'), expect.not.stringContaining('quiet hours')])
})

test('the daily pause lasts until midnight UTC, and not into another practice', () => {
  // The pause ends one minute from here. The code in capitals doesn't match, so it stores nothing.
  const now = Date.parse('2026-03-04T23:59Z')
  expect([noteSendRefusal('TEXTING_PAUSED', now), currentTextingPause(now)]).toEqual([false, null])
  noteSendRefusal('texting_paused', now)
  expect([currentTextingPause(now), currentTextingPause(now + MINUTE_MS)]).toEqual([now + MINUTE_MS, null])
  // Runs the removal that textingPause.ts registered with onReset.
  resetPage()
  expect(currentTextingPause(now)).toBeNull()
})

test.each([
  { line: { telnyx_number: '+18885550100', campaign_status: 'PENDING' }, says: /^Toll-free numbers.*reach Ana/ },
  { line: { campaign_status: 'mno_review' }, says: /^The phone carriers are reviewing/ },
  { line: {}, says: /^Texting starts once/ },
])('a line that can’t text says why: $says', ({ line, says }) => {
  // The case's own fields come last and replace the defaults. The toll-free case also has a
  // campaign status, but textingGate asks about the number first.
  const whole = { sms_enabled: 0 as const, telnyx_number: '+15035550110', campaign_status: null, ...line }
  expect(textingGate(whole, 'Ana')?.text).toMatch(says)
  expect(textingGate({ ...whole, sms_enabled: 1 }, 'Ana')).toBeNull()
})
