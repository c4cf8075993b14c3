import { expect, test } from 'vitest'

import { defaultDueDate, dueHint } from './invitation.ts'

const at = (day: number, hour: number) => new Date(2026, 2, day, hour).getTime()

test.each([
  { visit: undefined, due: '2026-03-09', warns: false },
  { visit: at(20, 10), due: '2026-03-09', warns: false },
  { visit: at(5, 10), due: '2026-03-04', warns: false },
  { visit: at(3, 10), due: '2026-03-03', warns: true },
])('forms for a visit at $visit are due on $due', ({ visit, due, warns }) => {
  expect(defaultDueDate(at(2, 8), null, visit)).toBe(due)
  expect(dueHint(due, null, visit).includes('The visit may be before that')).toBe(warns)
})
