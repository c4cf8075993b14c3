/*
 * Pins down the rules of group texts: the audience that a prefill leads to, the placeholders a
 * body may hold, the title, quiet hours, and how long a stopped text can be resumed. The cases
 * call plain functions and hand them their days, instants and zones.
 */
import { expect, test } from 'vitest'

import { inQuietHours, type BulkText, type BulkTextAudience } from '#shared/messages/bulkTexts.ts'

import { appointmentDays, audienceOf, initialChoice } from './composer/audienceChoice.ts'
import { bodyProblems, insertAt, placeholdersFor, renderSample } from './composer/groupBody.ts'
import { groupTitle, pausedText } from './groupTextWords.ts'
import type { GroupTextPrefill } from './openGroupText.ts'

/**
 * Also the day on which clocks in the US go forward, which the last test relies on.
 */
const SUNDAY = '2026-03-08'
const days = { from: '2026-03-10', to: '2026-03-11' }

// Two cases name a row that differs from the audience's kind, and the audience still has to come
// through unchanged.
test.each<GroupTextPrefill & { audience: BulkTextAudience }>([
  { audience: { kind: 'appointments', ...days, line_id: 'l1' } },
  { audience: { kind: 'appointments', from: '2026-03-09', to: '2026-03-15' } },
  { audience: { kind: 'clinician_day', clinician_sub: 'kivo:dana', ...days } },
  { audience: { kind: 'clinician_day', clinician_sub: 'kivo:dana', ...days }, row: 'appointments' },
  { audience: { kind: 'appointment_ids', ids: ['a'] }, row: 'group_visit' },
  { audience: { kind: 'waitlist', form_id: 'f1' } },
  { audience: { kind: 'list', list_id: 'a' } },
])('the composer opens on exactly the audience that it was handed: $audience', (prefill) => {
  expect(audienceOf(initialChoice(prefill, SUNDAY), prefill)).toEqual(prefill.audience)
})

test('picked people count once, and a number abroad never becomes one in the US', () => {
  // The first two are one number in two notations, the third keeps its +47, and 911 is dropped.
  const people = ['(503) 555-0142', '+15035550142', '+4712345678', '911'].map((phone) => ({ phone }))
  const audience = audienceOf({ ...initialChoice(null, SUNDAY), row: 'numbers', people }, null)
  expect(audience).toEqual({ kind: 'numbers', numbers: ['+15035550142', '+4712345678'] })
})

test('on a Sunday this week is that day alone', () => {
  expect(appointmentDays('week', SUNDAY)).toEqual({ from: '2026-03-08', to: '2026-03-08' })
})

// A placeholder used twice is reported once. Braces with blanks inside, or brackets around 61
// characters, pass as ordinary text.
test.each([
  [
    'Hi {first_name}, {date} {date}',
    ['{date} only works for appointments. Remove it, or pick an appointment audience.'],
  ],
  ['{} {frist_name} [what changed]', ['Kivo can’t fill in {}, {frist_name}.', 'Fill in [what changed].']],
  [`{ a smile } [${'x'.repeat(61)}]`, []],
])('to a list, "%s" has these problems: %j', (body, problems) => {
  expect(bodyProblems(body, 'list', placeholdersFor('list'))).toEqual(problems)
})

test('nobody picked from Contacts is greeted as "there"', () => {
  const offered = placeholdersFor('numbers', ['{first_name}', '{practice}'])
  expect(offered).toEqual(['{practice}'])
  expect(bodyProblems('Hi {first_name}', 'numbers', offered)).toEqual([
    'Kivo can’t fill in {first_name} for people picked from Contacts.',
  ])
})

test('a placeholder is inserted with a blank before it, and filled in literally', () => {
  // The cursor lands behind the insertion: 3, plus the blank, plus the 6 characters of {time}, is
  // 10.
  expect(insertAt('See you', 3, '{time}')).toEqual({ body: 'See {time} you', cursor: 10 })
  // In a replacement string "$&" would mean the matched text, and "constructor" is a key that
  // plain objects inherit. Neither may be expanded, nor a placeholder inside the practice's name.
  expect(renderSample('{practice} {constructor}', '$& {time}', SUNDAY)).toBe('$& {time} {constructor}')
})

test.each([
  ['Hi {first_name}, ', 'Group text'],
  ['Hiring: one two three four five, six', 'Hiring: one two three four five…'],
])('"%s" is titled "%s"', (body, title) => expect(groupTitle('other', body)).toBe(title))

// The start belongs to the sending hours and the end doesn't. Hours may run past midnight, and an
// equal start and end leave no quiet time.
test.each([
  ['08:00', '20:00', '20:00', true],
  ['08:00', '20:00', '08:00', false],
  ['22:00', '06:00', '12:00', true],
  ['22:00', '06:00', '00:10', false],
  ['09:00', '09:00', '03:00', false],
])('with texts going out from %s to %s, %s in the practice’s zone is quiet: %s', (start, end, time, quiet) => {
  expect(inQuietHours({ start, end, enabled: true }, 'Asia/Tokyo', Date.parse(`2026-03-04T${time}+09:00`))).toBe(quiet)
})

// Both values mean 8 March in Los Angeles, seven hours behind UTC by that evening. So 06:59Z is
// still 23:59 on the last day, and 07:00Z is midnight.
test.each([SUNDAY, '2026-03-09T06:59:59.999Z'])(
  'a stopped group text can be resumed until its last day, %s, is over at the practice',
  (to) => {
    const item = { moment: 'running_late', audience: { to }, paused_reason: 'queue_unavailable' } as BulkText
    const told = ['2026-03-09T06:59:00Z', '2026-03-09T07:00:00Z'].map((at) =>
      pausedText(item, Date.parse(at), 'America/Los_Angeles'),
    )
    expect(told).toEqual([expect.stringMatching(/Resume/), expect.stringMatching(/over/)])
  },
)
