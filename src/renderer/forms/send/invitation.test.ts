import { expect, test } from 'vitest'

import { defaultDueDate, dueHint } from './invitation.ts'

const at = (day: number, hour: number) => new Date(2026, 2, day, hour).getTime()

test.each([
  { visit: undefined, due: '2026-03-09', hint: 'Due by 5 pm on Monday, March 9.' },
  { visit: at(20, 10), due: '2026-03-09', hint: 'Due by 5 pm on Monday, March 9.' },
  { visit: at(5, 10), due: '2026-03-05', hint: 'Due by 10 am on Thursday, March 5, when the visit starts.' },
  { visit: at(2, 10), due: '2026-03-03', hint: '5 pm on Tuesday, March 3. The visit is before that' },
])('forms for a visit at $visit are due on $due', ({ visit, due, hint }) => {
  expect(defaultDueDate(at(2, 8), null, visit)).toBe(due)
  expect(dueHint(due, null, visit)).toContain(hint)
})
