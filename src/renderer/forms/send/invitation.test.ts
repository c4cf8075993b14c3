/*
 * Pins down when forms for a visit are due and which reminders the texts promise. Each row passes
 * one visit through the default day, the hint, the due time and the notice, so that these can't
 * disagree. The clock stands at 8 am on March 2, 2026, unless a row sets its own.
 */
import { expect, test } from 'vitest'

import { dueAt } from '#shared/forms/formsSending.ts'

import { defaultDueDate, dueTimeHint, remindersAhead, sentNotice } from './invitation.ts'

/**
 * Months count from 0, so 2 is March. Days roll over: day 62 is May 1, the last within 60 days of
 * March 2, and day 63 falls back to a week from now.
 */
const at = (day: number, hour: number, minute = 0) => new Date(2026, 2, day, hour, minute).getTime()
const [twice, once, never] = ['3 days and 1 day before', 'reminder goes out 1 day before', 'too soon']

// Due at 5 pm on March 3 is 33 hours after 8 am on March 2, so one reminder is left; from 6 pm it
// is 23 hours, so none is.
test.each([
  { visit: undefined, due: '2026-03-09', time: '5 pm', reminders: twice },
  { visit: at(2, 18, 30), due: '2026-03-03', time: '5 pm', reminders: once },
  { now: at(2, 18), visit: at(2, 18, 30), due: '2026-03-03', time: '5 pm', reminders: never },
  { visit: at(3, 7), due: '2026-03-03', time: '5 pm', reminders: once },
  { visit: at(16, 18, 30), due: '2026-03-16', time: '7:30 pm', reminders: twice },
  { visit: at(16, 23, 30), due: '2026-03-17', time: '12:30 am', reminders: twice },
  { visit: at(2 + 60, 10), due: '2026-05-01', time: '5 pm', reminders: twice },
  { visit: at(2 + 61, 10), due: '2026-03-09', time: '5 pm', reminders: twice },
  // It starts on another day there.
  { zone: 'Pacific/Kiritimati', visit: Date.UTC(2026, 2, 16, 12), due: '2026-03-17', time: '5 pm', reminders: twice },
  { zone: 'Pacific/Pago_Pago', visit: Date.UTC(2026, 2, 16, 7), due: '2026-03-15', time: '9 pm', reminders: twice },
])('forms for a visit at $visit are due on $due at $time', ({ now = at(2, 8), zone = null, visit, ...expected }) => {
  const { due, time, reminders } = expected
  expect(defaultDueDate(now, zone, visit)).toBe(due)
  expect(dueTimeHint(due, zone, visit)).toContain(`Due by ${time}`)
  const dueTime = dueAt(due, zone, visit)
  expect(remindersAhead(dueTime, now)).toContain(reminders)
  expect(sentNotice('Maya Chen', dueTime, now, false).includes('Reminders')).toBe(reminders !== never)
})

test('on another day than that of the visit, forms are due at 5 pm', () =>
  expect(dueAt('2026-03-13', null, at(16, 18, 30))).toBe(at(13, 17)))
