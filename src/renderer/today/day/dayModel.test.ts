/*
 * Pins the rules of the Today model against a fixed clock, Tuesday, March 10, 2026, 9:30 in the
 * computer's own zone. Times are built from local date parts, so the expectations hold in whatever
 * zone the tests run, and each function gets its `now` as an argument instead of reading the
 * clock.
 */
import { expect, test } from 'vitest'

import { testCall } from '#renderer/calls/model/testCalls.ts'
import { testVisits } from '#renderer/schedule/testSchedule.ts'
import type { CallHistoryRow } from '#shared/calls/callHistory.ts'

import { aiRowsToday, spineWhen, todayState, visitsLeftToday, weekStats } from './dayModel.ts'

/** March 2026: the 8th is a Sunday. */
const at = (day: number, hour: number, minute = 0) => new Date(2026, 2, day, hour, minute).getTime()
const NOW = at(10, 9, 30)

// The 11th is tomorrow and the 4th is six days ago, so both read "Wed". The 3rd is seven days ago
// and would share today's weekday, which is why it gets a date.
test.each([
  [at(10, 12, 5), '12:05 pm'],
  [at(9, 0, 30), '12:30 am Yest.'],
  [at(11, 0, 5), '12:05 am Wed'],
  [at(4, 8), '8:00 am Wed'],
  [at(3, 23, 59), '11:59 pm Mar 3'],
])('a row’s time at %d reads %s', (time, words) => {
  // Joining the two fields checks the words and their order, but not which field holds "am" or
  // "pm".
  expect(Object.values(spineWhen(time, NOW)).join(' ')).toBe(words)
})

test('a visit stays until it ends, and a Cancel reply outranks a failed reminder', () => {
  const items = testVisits(['now', at(10, 9), at(10, 9, 50)], ['tomorrow', at(11, 9), at(11, 10)])
  const details = (now: number, cancelled: string[] = [], reminderFailed = false) =>
    visitsLeftToday(
      items.map((item) => ({ ...item, ...(reminderFailed && { reminderFailed }) })),
      now,
      null,
      new Set(cancelled),
    ).map(({ detail }) => detail)
  expect(details(NOW)).toEqual(['Visit · 50 min'])
  expect(details(NOW, [], true)).toEqual(['Reminder didn’t send · check with the client'])
  expect(details(NOW, ['now'], true)).toEqual(['Replied Cancel · check this visit'])
  // The end itself is already too late: at 9:50 a visit that ends at 9:50 is gone.
  expect(details(at(10, 9, 50))).toEqual([])
})

test('a video visit reads as one although its link is missing', () => {
  const items = testVisits(['video', at(10, 9), at(10, 10), { modality: 'virtual' }])
  expect(visitsLeftToday(items, NOW)).toMatchObject([{ detail: 'Video visit · 60 min', video: true }])
})

// With a computer on UTC, 0:30 on the 11th is 13:30 on the 10th in Pago Pago, so "night" still
// belongs to the practice's today. In the computer's own zone it is tomorrow's.
test('far from the practice, the visits of its day stay on Today past midnight', () => {
  const items = testVisits(['late', at(10, 23, 30), at(11, 0)], ['night', at(11, 0, 30), at(11, 1)])
  const idsIn = (zone: string) => visitsLeftToday(items, NOW, zone).map(({ item }) => item.id)
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
  expect([idsIn(timeZone), idsIn('Pacific/Pago_Pago')]).toEqual([['late'], ['late', 'night']])
})

test('an AI call is listed once its callback is done, and a crisis never', () => {
  const call = (id: string, fields: object) =>
    testCall({ id, outcome: 'ai_handled', created_at: at(10, 8), ...(fields as Partial<CallHistoryRow>) })
  const calls = [
    call('open', { callback: { waits: true } }),
    call('done', { callback: { waits: false } }),
    call('crisis', { outcome: 'crisis_988' }),
    call('put through in vain', { ai_transfer: { status: 'missed' } }),
    call('yesterday', { created_at: at(9, 8) }),
  ]
  // For arrays, `toMatchObject` also compares the length, so this proves that the other four calls
  // are left out.
  expect(aiRowsToday(calls, NOW)).toMatchObject([{ callId: 'done', detail: 'Took a callback request' }])
})

// The four calls fall on the first moment of Sunday, which still counts. Without the screened one,
// 2 of 3 are answered, which rounds to 67. The call from Saturday at 23:00 belongs to the week
// before.
test('the week counts from Sunday, without screened calls and spam', () => {
  const calls = ['answered', 'ai_handled', 'missed', 'screened_out'].map((outcome) =>
    testCall({ outcome, created_at: at(8, 0) } as Partial<CallHistoryRow>),
  )
  const forms = ['new', 'spam'].map((status) => ({ status, received_at: at(9, 1) }))
  const lastWeek = testCall({ created_at: at(7, 23) })
  expect(weekStats([...calls, lastWeek], forms, NOW)).toEqual({ calls: 3, answeredPct: 67, forms: 1 })
})

test.each([
  [{}, 'caught-up'],
  [{ loading: true, todos: 1 }, 'loading'],
  [{ failed: true }, 'error'],
  [{ failed: true, urgent: 1 }, 'day'],
  [{ othersUnknown: true }, 'day'],
  [{ firstRun: true }, 'day'],
])('with %o the screen is in the state %s', (facts, state) => {
  // These facts alone give "caught-up", so each case shows what its own facts change.
  const calm = { loading: false, failed: false, urgent: 0, needYou: 0, todos: 0, othersUnknown: false, firstRun: false }
  expect(todayState({ ...calm, ...facts })).toBe(state)
})
