/*
 * Tests when an update installs, how that time is worded, how versions compare, what release notes
 * shrink to and which channels hold back a restart. The times are fixed days in the computer's own
 * time zone, given as arguments, so the real clock plays no part.
 */
import { expect, test } from 'vitest'

import { describeInstallTime, nextMorning, nextQuietTime } from '#shared/account/updateTimes.ts'

import { decideInstall, isNewerVersion, planForChoice, releaseNotesLine } from './installPlan.ts'
import { blockerForChannel } from './updateGuard.ts'

/**
 * Months count from 0, so 2 is March.
 */
const at = (day: number, hour: number, minute = 0) => new Date(2026, 2, day, hour, minute).getTime()
/**
 * The 2nd of that month is a Monday, which makes MONDAY + 3 a Thursday.
 */
const MONDAY = 2

// A night is named after the day on which it begins, so 2:00 on Thursday reads "Wed night". At
// 1:00 the coming 2:00 is still tonight, while at 3:00 the next one is tomorrow night. A time that
// isn't ahead any more is worded as waiting for an idle computer.
test.each([
  { now: at(MONDAY, 15), when: at(MONDAY + 1, 2), words: 'tonight at 2:00 am' },
  { now: at(MONDAY, 15), when: at(MONDAY + 2, 2), words: 'tomorrow night at 2:00 am' },
  { now: at(MONDAY, 15), when: at(MONDAY + 3, 2), words: 'Wed night at 2:00 am' },
  { now: at(MONDAY, 15), when: at(MONDAY + 1, 9), words: 'tomorrow at 9:00 am' },
  { now: at(MONDAY, 15), when: at(MONDAY, 18), words: 'today at 6:00 pm' },
  { now: at(MONDAY + 1, 1), when: at(MONDAY + 1, 2), words: 'tonight at 2:00 am' },
  { now: at(MONDAY + 1, 3), when: at(MONDAY + 2, 2), words: 'tomorrow night at 2:00 am' },
  { now: at(MONDAY, 15), when: at(MONDAY, 15), words: 'as soon as no one is using the computer' },
])('an install reads "$words"', ({ now, when, words }) => expect(describeInstallTime(when, now)).toBe(words))

test('"later" reminds in the morning and installs a night after the next, if nights are allowed', () => {
  const now = at(MONDAY, 15)
  // From Monday 15:00 the next quiet time is Tuesday 2:00 and the one after it Wednesday 2:00, so
  // the reminder on Tuesday at 9:00 comes before the install.
  expect(planForChoice('2', 'later', true, now)).toMatchObject({
    remindAt: at(MONDAY + 1, 9),
    installAt: at(MONDAY + 2, 2),
  })
  expect(planForChoice('2', 'later', false, now).installAt).toBeNull()
  // At 1:00 the quiet time is only an hour away, but the morning is that of the next day, not the
  // one eight hours later.
  expect([nextQuietTime(at(MONDAY, 1)), nextMorning(at(MONDAY, 1))]).toEqual([at(MONDAY, 2), at(MONDAY + 1, 9)])
})

// The clock is at 1, so a plan for 1 is just due. 599 and 600 seconds lie on either side of the
// idle limit, and of two blockers the first is reported.
test.each([
  { why: 'nothing is due', given: {}, gives: 'nothing' },
  {
    why: 'a requested restart meets a call',
    given: { restartRequested: true, blockers: ['call', 'sending'] },
    gives: 'call',
  },
  { why: 'a requested restart meets nothing', given: { restartRequested: true, needsAdmin: true }, gives: 'user' },
  { why: 'the night comes while someone works', given: { plan: { installAt: 1 }, idleSeconds: 599 }, gives: 'in_use' },
  {
    why: 'nobody could answer the administrator',
    given: { plan: { installAt: 1 }, needsAdmin: true, idleSeconds: 600 },
    gives: 'needs_admin',
  },
  { why: 'the night is quiet', given: { plan: { installAt: 1 }, idleSeconds: 600 }, gives: 'scheduled' },
] as const)('$gives, when $why', ({ given, gives }) => {
  const usual = { now: 1, plan: null, restartRequested: false, blockers: [], idleSeconds: 0, needsAdmin: false }
  const decision = decideInstall({ ...usual, ...given })
  // The decision to do nothing carries no reason, so its kind is compared instead.
  expect('reason' in decision ? decision.reason : decision.kind).toBe(gives)
})

test('versions compare by number, and a beta is no newer than its release', () => {
  // Compared as text, 10 would come before 9.
  expect(isNewerVersion('1.2.10', '1.2.9')).toBe(true)
  // The first three pairs are equal once the beta suffix, the leading v and missing zeros are
  // disregarded, and a missing version is never newer.
  for (const [one, other] of [
    ['1.3.0-beta.2', '1.3.0'],
    ['v1.2', '1.2.0'],
    ['1.2.0', '1.2'],
    [null, '1'],
  ] as const)
    expect(isNewerVersion(one, other)).toBe(false)
})

// Sixty words are cut to 139 characters, which hold 28 of them. The last is dropped because it
// might be cut in two, which leaves 27 and the ellipsis.
test.each([
  {
    notes: '<h2>Release notes</h2><ul><li>New fax inbox</li><li>Quieter ringing!</li></ul>',
    line: 'New fax inbox. Quieter ringing!',
  },
  { notes: '## What’s new\n- Faster sync\n- Fixed a crash\n- Other', line: 'Faster sync. Fixed a crash.' },
  { notes: [{ version: '2' }], line: 'Fixes and improvements.' },
  { notes: 'word '.repeat(60), line: /^(?:word ){26}word…$/ },
])('release notes become "$line"', ({ notes, line }) =>
  expect(releaseNotesLine(notes)).toEqual(expect.stringMatching(line)),
)

test('sends and uploads hold back a restart, whatever else is named like them doesn’t', () => {
  // Both a send right after the colon and one inside a longer name count. listSendable contains
  // the word too, but must not hold back a restart.
  const names = ['messages:send', 'secureChat:sendMessage', 'practice:uploadLogo', 'forms:listSendable', 'fax:list']
  expect(names.map(blockerForChannel)).toEqual(['sending', 'sending', 'uploading', null, null])
})
