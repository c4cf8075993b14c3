/*
 * Checks the one-line texts that sum up a line's AI settings, and the reading of a forwarding rule
 * as the times when the AI answers. The functions are called directly with small configs, without
 * a panel or a bridge.
 */
import { expect, test } from 'vitest'

import { aiWhenOf, type CallFlowMode, type ForwardingRule } from '#shared/lines/lineRouting.ts'
import type { LinkAction } from '#shared/practice/receptionist.ts'

import { advancedSummary, answersWhen, canDoSummary, linksSummary, soundsSummary } from './summaries.ts'

const link = (name: string, enabled = true): LinkAction => ({
  id: name,
  type: 'custom',
  name,
  url: 'https://a.example',
  description: '',
  enabled,
})
const slot = (mode: CallFlowMode) => ({ days: ['mon'], start_time: '09:00', end_time: '17:00', mode })

// A missing `closed_mode` falls back to `default_mode`, so ringing while open with `ai` as the
// default comes to `closed`. An `ai` slot over an `ai` default changes nothing and stays `always`.
test.each<[ForwardingRule | null, enabled: boolean, when: string]>([
  [null, true, 'off'],
  [{ default_mode: 'ai' }, true, 'always'],
  [{ default_mode: 'ai' }, false, 'off'],
  [{ hours: 'practice', open_mode: 'ring', closed_mode: 'ai' }, true, 'closed'],
  [{ hours: 'practice', open_mode: 'ring', default_mode: 'ai' }, true, 'closed'],
  [{ hours: 'practice', open_mode: 'ai', closed_mode: 'voicemail' }, true, 'open_only'],
  [{ schedule: [slot('ring'), slot('ai')], default_mode: 'ring' }, true, 'scheduled'],
  [{ schedule: [slot('ai')], default_mode: 'ai' }, true, 'always'],
])('with the rule %j and the AI on: %s, it answers: %s', (rule, enabled, when) =>
  expect(aiWhenOf(rule, enabled)).toBe(when),
)

test('the settings in one line each', () => {
  const calendar = { enabled: true }
  expect([
    soundsSummary({ voice: 'male', greeting: ' Hi. ' }),
    soundsSummary({ voice: 'female', greeting: '' }),
  ]).toEqual(['Adam voice · “Hi.”', 'Eve voice · “Hello, thank you for calling. How can I help you today?”'])
  const all = {
    actions: [link('Directions')],
    team_contacts: [{ department: '', description: '', emails: [] }],
    transfer: { enabled: true, targets: [{ id: 'a', kind: 'person' as const, user_id: 'sam', when: '' }] },
  }
  const sam = { user_id: 'sam', name: 'Sam', role: 'member', has_mobile: true }
  const summary = 'Books appointments, texts links, takes callbacks, transfers'
  // Options that aren't known yet must not read as "nobody", so `undefined` gives the same text as
  // a list with Sam in it.
  expect(canDoSummary(all, calendar, undefined)).toBe(summary)
  expect(canDoSummary(all, calendar, { people: [sam], lines: [] })).toBe(summary)
  // Sam is the only target and is missing from the options, as after leaving the practice.
  expect(canDoSummary(all, calendar, { people: [], lines: [] })).toBe(`${summary} reach nobody`)
  expect(canDoSummary({ actions: [link('A', false)] }, null, null)).toBe('Answers questions only')
  // Without a known calendar nothing can be said about booking, so the whole line is a dash.
  expect(canDoSummary({}, undefined, null)).toBe('—')
  expect(canDoSummary(all, calendar, undefined, false)).not.toContain('links')
  // Names are lowercased and only the start of the line is capitalized. The fourth link is counted
  // but not named.
  expect(linksSummary({ actions: ['A', 'B', 'C', 'D'].map((name) => link(name)) })).toBe('A, b, c… · 4 links')
  expect(advancedSummary({ system_prompt: ' ' })).toBe('30-minute call limit · voicemail if it fails')
  // The closure's mode wins over `off`, which comes from the rule alone.
  expect(answersWhen('Desk', 'off', 'ai')).toBe('Answers Desk while it’s closed.')
})
