import { expect, test } from 'vitest'

import { dueAt } from '#shared/forms/formsSending.ts'

import { defaultDueDate, dueTimeHint, remindersAhead, sentNotice } from './invitation.ts'

const at = (day: number, hour: number) => new Date(2026, 2, day, hour).getTime()

test.each([
  {
    visit: undefined,
    due: '2026-03-09',
    hint: 'Due by 5 pm.',
    reminders: '3 days and 1 day before',
  },
  {
    visit: at(20, 10),
    due: '2026-03-09',
    hint: 'Due by 5 pm.',
    reminders: '3 days and 1 day before',
  },
  {
    visit: at(5, 10),
    due: '2026-03-05',
    hint: 'Due by 10 am, when the visit starts.',
    reminders: '3 days and 1 day before',
  },
  {
    visit: at(3, 7),
    due: '2026-03-03',
    hint: 'Due by 7 am, when the visit starts.',
    reminders: 'too soon',
  },
  {
    visit: at(2, 10),
    due: '2026-03-03',
    hint: 'Due by 5 pm.',
    reminders: 'reminder goes out 1 day before',
  },
])('forms for a visit at $visit are due on $due', ({ visit, due, hint, reminders }) => {
  expect(defaultDueDate(at(2, 8), null, visit)).toBe(due)
  expect(dueTimeHint(due, null, visit)).toContain(hint)
  expect(remindersAhead(dueAt(due, null, visit), at(2, 8))).toContain(reminders)
  const isPromised = sentNotice('Maya Chen', dueAt(due, null, visit), at(2, 8), false).includes('Reminders')
  expect(isPromised).toBe(reminders !== 'too soon')
})
