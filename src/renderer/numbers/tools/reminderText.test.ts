/*
 * Runs the first two templates through templateFor and fillReminder with March 4, 2026, a
 * Wednesday, as today.
 */
import { expect, test } from 'vitest'

import { fillReminder, NO_VALUES, reminderDate, templateFor, TEMPLATES } from './reminderText.ts'

/**
 * Taken by position, so these two templates must stay first in TEMPLATES.
 */
const [TOMORROW = '', SAME_DAY = ''] = TEMPLATES.map(({ text }) => text)

test.each([
  { text: TOMORROW, day: '2026-03-05', says: 'appointment tomorrow, Thursday, March 5, at' },
  { text: TOMORROW, day: '2026-03-04', says: 'appointment today, Wednesday, March 4, at' },
  { text: TOMORROW, day: '2026-03-09', says: 'appointment on Monday, March 9 at' },
  { text: SAME_DAY, day: '2026-03-05', says: 'appointment tomorrow at' },
  { text: SAME_DAY, day: '2026-03-09', says: 'appointment on Monday, March 9 at' },
  { text: SAME_DAY, day: '', says: 'appointment today at' },
])('on March 4, a reminder of "$day" says "$says"', ({ text, day, says }) => {
  // The other fields stay empty, so their placeholders remain in the text.
  const values = { ...NO_VALUES, date: reminderDate(day) }
  expect(fillReminder(templateFor(text, day, '2026-03-04'), values)).toContain(says)
})
