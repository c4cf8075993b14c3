/*
 * Checks the wording rules, the filling of templates, the reminder times and the sentences about
 * built-in messages. The functions are called directly on small values, with no rendering or
 * service. Many of the inputs sit at the edge of a rule, such as a full list, a missing name or an
 * unknown event.
 */
import { expect, test } from 'vitest'

import type { BuiltinAutomation } from '#shared/email/emailAutomations.ts'
import { clockLabel } from '#shared/schedule/booking.ts'

import { builtinLine, recentWords, toggleInput, whenWords } from './builtinWords.ts'
import { addTiming, fillReminder, fillSubject, timingLabel, wordingProblem } from './reminderWording.ts'

// Each row breaks a rule or just keeps it. The first breaks two at once: 6 characters of “{nope}”
// and 480 more make 486, and the length is what gets reported.
test.each([
  {
    why: 'length before placeholders',
    text: `{nope}${'x'.repeat(480)}`,
    field: 'sms_text',
    says: 'Keep it to 480 characters.',
  },
  {
    why: 'no names in a subject',
    text: 'Hi {first_name}',
    field: 'email_subject',
    says: 'The subject can only use {practice}. Names never go in a subject line.',
  },
  {
    why: 'keys are case-sensitive',
    text: 'At {Time}',
    field: 'sms_text',
    says: '{Time} isn’t a placeholder. Use the buttons below.',
  },
  {
    why: 'spaces name no placeholder',
    text: '{first name}',
    field: 'email_body',
    says: '{first name} isn’t a placeholder. Use the buttons below.',
  },
  { why: 'a lone brace is a character', text: 'a { b', field: 'email_body', says: null },
] as const)('wordingProblem: $why', ({ text, field, says }) => expect(wordingProblem(text, field)).toBe(says))

test('a wording is filled in one pass, and closes up around a missing name', () => {
  // The practice's name holds a placeholder and a replacement pattern. Both must come out
  // unchanged, which would fail if filled values were scanned again.
  const values = { practice: 'Oak {date} $& Co', date: 'Mar 4', time: '9:00 am' }
  // Without a first name, the space before it goes too. The unknown {later} stays as written.
  expect(fillReminder('Hi {first_name}, {practice}: see {clinician} {later}', values)).toBe(
    'Hi, Oak {date} $& Co: see your provider {later}',
  )
  // Dropping the name leaves three spaces in a row, which must shrink to one.
  expect(fillSubject('{practice} — {first_name}  reminder', 'Oak Street')).toBe('Oak Street — reminder')
})

test('times of reminders and clocks', () => {
  // The three cases are a new time put in order, a fourth time refused and a duplicate refused.
  expect([addTiming([24, 1], 2), addTiming([24, 2, 1], 48), addTiming([24], 24)]).toEqual([
    [24, 2, 1],
    [24, 2, 1],
    [24],
  ])
  expect([336, 168, 48, 36, 24, 1].map(timingLabel).join()).toBe(
    '14 days before,1 week before,2 days before,36 hours before,24 hours before,1 hour before',
  )
  // The end of the day, 24:00, reads as midnight, and text that isn't a clock time comes back
  // unchanged.
  expect(['00:00', '08:30', '20:00', '24:00', 'noon'].map(clockLabel)).toEqual([
    '12:00 am',
    '8:30 am',
    '8:00 pm',
    '12:00 am',
    'noon',
  ])
})

test('a built-in message in words', () => {
  // The cast hides that only the key, timing and channels are there, so this helper suits
  // functions that read nothing else.
  const builtin = (key: BuiltinAutomation['key'], timing: Partial<BuiltinAutomation['timing']>) =>
    ({ key, timing: { kind: 'fixed', ...timing }, channels: { email: true, sms: true } }) as BuiltinAutomation
  expect(builtinLine(builtin('appointment_emails', { hours_before: [168, 24, 2] }))).toBe(
    'Confirm when a visit is booked, moved or canceled. Remind 1 week, 24 hours and 2 hours before.',
  )
  const reminds = 'Remind 24 hours before.'
  expect(builtinLine(builtin('appointment_emails', { confirmations: false }))).toBe(reminds)
  // Confirmations aren't switched off here, but without email neither text may mention them.
  const byText = { ...builtin('appointment_emails', {}), channels: { email: false, sms: true } }
  expect([builtinLine(byText), ...whenWords(byText)].join()).not.toMatch(/confirm/i)
  expect(whenWords(builtin('forms_reminder', { first_after_hours: 72, then_daily_at: '18:30' }))).toEqual([
    'Forms aren’t done 3 days after they were sent, then once a day at 6:30 pm.',
  ])
  // This event is also the name of a property that plain objects inherit, and it must still count
  // as unknown.
  expect(recentWords({ event: 'constructor', channel: 'email', status: 'emails_off_spam' })).toEqual({
    what: 'Email',
    status: 'Emails off · marked as spam',
    tone: 'warn',
  })
  // Switching the forms reminder on must bring its email channel along.
  expect(toggleInput({ key: 'forms_reminder' }, true)).toHaveProperty('channels', { email: true })
})
