/*
 * Pins how a single condition is judged, how hiding spreads from question to question, which
 * stored values go with a hidden question, and how rules read in words. The table calls
 * `evalCondition` with one question, `q`; the later tests build small forms, and those for
 * `hiddenElements` pass their own parent lookup.
 */
import { expect, test } from 'vitest'

import { buildElement } from '#shared/formspec/elementTypes.ts'
import type { Condition, ElementType } from '#shared/formspec/formSpec.ts'

import { evalCondition, hiddenElements, withoutHiddenValues } from './conditions.ts'
import { describeVisibility } from './describeConditions.ts'

/**
 * The order of a row is also the order in which the test's title prints it.
 */
type Case = [type: ElementType, answer: unknown, op: Condition['op'], value: Condition['value'], holds: boolean]

test.each<Case>([
  ['checkbox', undefined, 'equals', false, true],
  ['checkbox', false, 'exists', undefined, false],
  ['number', 0, 'exists', undefined, true],
  ['number', '', 'lt', 1, false],
  ['number', '12', 'gt', '9', true],
  ['number', undefined, 'in', [0], false],
  ['date', '2026-03-04', 'gt', '2025-01-01', false],
  ['text', 'Anxiety and sleep', 'contains', ' ANX', true],
  ['text', 'a', 'not_in', 'b', false],
  ['text', undefined, 'not_equals', 'x', true],
  ['checkbox_group', ['anxiety'], 'contains', 'anx', false],
  ['checkbox_group', ['a', 'b'], 'equals', 'B', true],
  ['checkbox_group', 'b', 'in', ['a', 'b'], true],
  ['subscribe', 'a@b.co', 'exists', undefined, true],
  ['signature', { signed_date: '2026-03-04' }, 'exists', undefined, false],
])('%s answered %j, %s %j: %s', (type, answer, op, value, holds) => {
  expect(evalCondition({ field: 'q', op, value }, { q: answer }, new Map([['q', type]]))).toBe(holds)
})

/**
 * Shows an element only once `field` has an answer.
 */
const after = (field: string) => ({ visibility: { when: { field, op: 'exists' as const } } })
const text = (id: string, more = {}) => buildElement('text', { id, ...more })

// In the first row nothing is stored under “constructor”, so a plain property lookup would find
// the one every object inherits and wrongly show `b`. With `b` hidden, its filled first name must
// not show `c`, and `inside` goes with its parent `c`.
test.each<{ why: string; values: Record<string, unknown>; hidden: string[] }>([
  { why: 'a hidden answer controls nothing', values: { b__first: 'Maya' }, hidden: ['b', 'c', 'inside'] },
  { why: 'a name is answered by its parts', values: { constructor: 'x', b__first: 'Maya' }, hidden: [] },
])('in a chain of conditions, $why', ({ values, hidden }) => {
  const elements = [
    text('constructor'),
    buildElement('name', { id: 'b', ...after('constructor') }),
    text('c', after('b')),
    text('inside'),
  ]
  // The set keeps the order in which elements were found hidden, which the expected lists follow.
  expect([...hiddenElements({ elements }, values, (id) => (id === 'inside' ? 'c' : undefined))]).toEqual(hidden)
})

test('conditions that name each other are decided', () => {
  const elements = [text('a', after('b')), text('b', after('a'))]
  // Deciding `a` first asks about `b`. At that point `a` counts as shown but has no answer, so `b`
  // is hidden, and then `a` as well. `b` enters the set first, hence the sorting.
  expect([...hiddenElements({ elements }, { b: 'x' }, () => undefined)].toSorted()).toEqual(['a', 'b'])
})

test('a hidden element takes its parts along, but not an element whose id looks like one', () => {
  const values = { intro: 1, intro__other: 2, intro__2: 3, stray: 4 }
  // `intro__2` looks like a part of `intro` but is in the set of element ids, so it stays.
  expect(withoutHiddenValues(values, new Set(['intro']), new Set(['intro', 'intro__2']))).toEqual({
    intro__2: 3,
    stray: 4,
  })
})

test('rules are described in the words that the client sees', () => {
  const elements = [
    buildElement('toggle', { id: 't', label: 'Smoker' }),
    buildElement('radio', { id: 'r', label: 'Reason' }),
  ]
  // The 7 matches no option and is printed without quotes. The last rule has neither a known
  // question nor a value, so both fallbacks appear.
  const rules: Condition[] = [
    { field: 't', op: 'not_equals', value: true },
    { field: 'r', op: 'in', value: ['option_1', 7] },
    { field: 'gone', op: 'gte' },
  ]
  expect(describeVisibility({ elements }, { logic: 'OR', rules })).toBe(
    'Shown when Smoker is No or Reason is one of “Option 1”, 7 or a question that was removed is at least …',
  )
})
