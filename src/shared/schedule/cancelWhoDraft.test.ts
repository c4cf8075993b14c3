/*
 * Checks how the cancel dialog's draft is prefilled and turned into a payload or an error message.
 * Times are built on this computer's clock, which a draft without a zone also uses, so the cases
 * hold wherever they run.
 */
import { expect, test } from 'vitest'

import { formatDate } from '#shared/time/day.ts'

import { CANCEL_WHO_COPY, cancelWhoPayload, initialCancelWho } from './cancelWhoDraft.ts'

/**
 * Month 2 is March, as Date counts months from 0.
 */
const at = (minute: number, second = 0) => new Date(2026, 2, 4, 10, minute, second)
const now = at(30, 1).getTime()
const askedAt = (time: Date) => ({ value: { cancel_source: 'client', client_asked_at: time.toISOString() } })

// `now` is 10:30:01, so 10:31 is 59 seconds ahead and gets recorded as now, while 10:32 is 119
// seconds ahead and fails.
test.each([
  { why: 'nobody chosen', draft: { who: null }, gives: { error: CANCEL_WHO_COPY.needWho } },
  { why: 'the 30th of February', draft: { date: '2026-02-30' }, gives: { error: CANCEL_WHO_COPY.needTime } },
  { why: 'the time 24:00', draft: { time: '24:00' }, gives: { error: CANCEL_WHO_COPY.needTime } },
  { why: '59 seconds ahead counts as now', draft: { time: '10:31' }, gives: askedAt(at(30, 1)) },
  { why: 'further ahead', draft: { time: '10:32' }, gives: { error: CANCEL_WHO_COPY.future } },
  { why: 'the minute of the booking', draft: { time: '10:15' }, gives: askedAt(at(15)) },
  { why: 'before the booking', draft: { time: '10:14' }, gives: { error: CANCEL_WHO_COPY.beforeBooked } },
  { why: 'the practice needs no time', draft: { who: 'practice', time: '' }, gives: { ok: true } },
] as const)('cancelWhoPayload: $why', ({ draft, gives }) => {
  const whole = { ...initialCancelWho(now), who: 'client' as const, ...draft }
  // The booking at 10:15:40 is rounded down to its minute, as the draft has no seconds; otherwise
  // 10:15 would be refused.
  expect(cancelWhoPayload(whole, now, at(15, 40).toISOString())).toMatchObject(gives)
})

test('only a past suggestion prefills the draft', () => {
  // Three suggestions fall back to now: one nearly three minutes ahead, one that doesn't parse,
  // and 0.
  const drafts = [at(5).toISOString(), at(33).getTime(), 'soon', 0].map((suggested) => initialCancelWho(now, suggested))
  expect(drafts.map(({ time, prefilled }) => `${time} ${prefilled}`)).toEqual([
    '10:05 true',
    ...Array<string>(3).fill('10:30 false'),
  ])
})

test('the time is read on the clock that it was written on', () => {
  const draft = { ...initialCancelWho(now, null, 'Asia/Tokyo'), who: 'client' as const }
  const typed = { ...draft, time: formatDate(at(15).getTime(), 'clock24', 'Asia/Tokyo') }
  expect(cancelWhoPayload(typed, now)).toMatchObject(askedAt(at(15)))
})
