/*
 * Checks the rules and sentences that `aiTimes.ts` makes for a line. One table feeds stored rules
 * and a choice to `ruleForAiWhen`; another varies a single base situation and compares the whole
 * sentence from `rightNow`. All times are fixed and in the computer's own zone, so the results
 * don't depend on when or where the tests run.
 */
import { expect, test } from 'vitest'

import type { ForwardingRule } from '#shared/lines/lineRouting.ts'
import type { PracticeHours } from '#shared/lines/practiceHours.ts'

import { closedNote, rightNow, ruleForAiWhen, type AiChoice, type AiTimes } from './aiTimes.ts'

const day = [{ start: '08:00', end: '17:00' }]
// In this computer's own zone, since times of another one carry its name.
const timezone = new Intl.DateTimeFormat().resolvedOptions().timeZone
/**
 * Friday is open too, so that closing on Thursday at 17:00 is followed by an opening "tomorrow".
 */
const HOURS: PracticeHours = { timezone, weekly: { thu: day, fri: day }, closed_days: [] }
/**
 * Months count from 0, so this is Thursday 5 March 2026 at 16:00, one hour before closing.
 */
const THURSDAY_FOUR = new Date(2026, 2, 5, 16).getTime()
/**
 * One hour after closing on the same day, when the closed side of the rule applies.
 */
const THURSDAY_SIX = new Date(2026, 2, 5, 18).getTime()
const NUMBER = '+15035550100'

// Each row is the choice, the stored rule and the expected rule. `ring_targets: 'both'` is added
// to every expectation below. In the last row "always" replaces a forwarding open side, and its
// number has to go as well.
test.each<[AiChoice, ForwardingRule | null, ForwardingRule]>([
  ['closed', null, { hours: 'practice', default_mode: 'ring', open_mode: 'ring', closed_mode: 'ai' }],
  [
    'off',
    { default_mode: 'ai' },
    { hours: 'practice', default_mode: 'ring', open_mode: 'ring', closed_mode: 'voicemail' },
  ],
  [
    'closed',
    { hours: 'practice', default_mode: 'ring', open_mode: 'ai', closed_mode: 'voicemail' },
    { hours: 'practice', default_mode: 'ring', open_mode: 'ring', closed_mode: 'ai' },
  ],
  [
    'off',
    { hours: 'practice', default_mode: 'ring', open_mode: 'forward', open_forward_to: NUMBER, closed_mode: 'ai' },
    {
      hours: 'practice',
      default_mode: 'ring',
      open_mode: 'forward',
      open_forward_to: NUMBER,
      closed_mode: 'voicemail',
    },
  ],
  [
    'always',
    { hours: 'practice', default_mode: 'ring', open_mode: 'forward', open_forward_to: NUMBER, ring_targets: 'both' },
    { hours: 'practice', default_mode: 'ring', open_mode: 'ai', closed_mode: 'ai', ring_targets: 'both' },
  ],
])('choosing "%s" on %j', (choice, stored, rule) =>
  expect(ruleForAiWhen(stored, choice)).toEqual({ ring_targets: 'both', ...rule }),
)

/**
 * The rows below replace whole properties of this: a row that gives `line` loses the forwarding
 * rule set here.
 */
const CLOSED_BY_AI: AiTimes = {
  line: { forwarding_rule: { hours: 'practice', open_mode: 'ring', closed_mode: 'ai' } },
  hours: HOURS,
  hoursNotSet: false,
  enabled: true,
  now: THURSDAY_FOUR,
}
/**
 * `rightNow` looks at a closure before the rule, so the rows that use it need no forwarding rule.
 */
const closure = { until: null, mode: 'ai', forward_to: null }

test.each<[string, Partial<AiTimes>]>([
  ['Your team answers. The AI takes over at 5:00 pm.', {}],
  ['The AI is answering. Your team takes over tomorrow 8:00 am.', { now: THURSDAY_SIX }],
  ['Calls go to voicemail.', { now: THURSDAY_SIX, enabled: false }],
  [
    'Nobody answers: voicemail is off.',
    { line: { forwarding_rule: { default_mode: 'voicemail' }, voicemail_enabled: false } },
  ],
  ['Your team answers. Practice hours aren’t set, so every hour counts as open.', { hours: null, hoursNotSet: true }],
  ['The line is closed for a while. The AI answers until it’s opened.', { line: { closure } }],
  ['The line is closed for a while. The AI isn’t answering.', { line: { closure }, enabled: false }],
  [
    'Calls forward to (503) 555-0100.',
    { line: { forwarding_rule: { default_mode: 'forward', default_forward_to: NUMBER } } },
  ],
])('"%s"', (sentence, times) => expect(rightNow({ ...CLOSED_BY_AI, ...times })).toBe(sentence))

test('the choice for closed hours says when they begin or end', () => {
  // Only the end of the note is compared. "today" stays here, while `rightNow` drops it: "takes
  // over at 5:00 pm".
  expect(closedNote(CLOSED_BY_AI)).toMatch(/Next: today at 5:00 pm\.$/)
  expect(closedNote({ ...CLOSED_BY_AI, now: THURSDAY_SIX })).toMatch(/Now, until tomorrow 8:00 am\.$/)
})
