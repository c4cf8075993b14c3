/*
 * Checks how visibility conditions are created, converted and judged complete, and how they are
 * pruned when a choice or a question goes. The cases share one form, which works because the
 * operations return new specs instead of changing it. `withRules` puts conditions on `target`, and
 * the pruning tests read back what is left there.
 */
import { expect, test } from 'vitest'

import type { Condition } from '#shared/formspec/formSpec.ts'

import { changeOp, isComplete, newCondition, optionValues, unfinishedRule } from './conditionEdits.ts'
import { addOption, moveOption, removeOptionWithRules, renameOption } from './elementEdits.ts'
import { elementOf } from './elements.ts'
import { field, formOf, section, shownIf } from './testForms.ts'
import { controllersFor, pruneField, readRules, setRules } from './visibilityRules.ts'

const options = ['choice_1', 'choice_2', 'choice_3'].map((value) => ({ value, label: value }))
/**
 * The order matters: text, number and radio stand above `target`, group and toggle below it, and
 * the test of controlling questions expects just that.
 */
const form = formOf(
  section('S', field('text'), field('number', 'number')),
  field('radio', 'radio', { options }),
  field('target'),
  field('group', 'checkbox_group', { options }),
  field('toggle', 'toggle'),
)
const on = (...given: Parameters<typeof shownIf>) => shownIf(...given).visibility.when
const withRules = (...rules: Condition[]) => setRules(form, 'target', { logic: 'OR', rules })

// Completeness follows from the starting value: text and number start without one, radio and group
// with their first choice, and toggle with true.
test.each([
  [on('text', 'equals'), false],
  [on('number', 'equals'), false],
  [on('radio', 'equals', 'choice_1'), true],
  [on('group', 'in', ['choice_1']), true],
  [on('toggle', 'equals', true), true],
])('a new condition is %j, complete: %s', (condition, complete) => {
  expect(newCondition(form, condition.field)).toStrictEqual(condition)
  expect(unfinishedRule(withRules(condition))).toBe(complete ? undefined : 'target')
})

// The ways to fail: NaN isn't finite, blanks trim to nothing, the question `gone` doesn't exist, a
// list is empty, or a list operator holds a plain string.
test.each([
  on('number', 'gt', Number.NaN),
  on('text', 'equals', '  '),
  on('gone'),
  on('radio', 'in', []),
  on('radio', 'in', 'choice_1'),
  on('text', 'in', 'one'),
])('%j is incomplete', (condition) => expect(isComplete(form, condition)).toBe(false))

// A list shrinks to its first entry for a single value, `exists` drops the value, and leaving
// `exists` takes the default. The string `12` isn't carried over to a number operator.
test.each([
  [on('radio', 'equals', 'choice_2'), on('radio', 'in', ['choice_2'])],
  [on('radio', 'in', ['choice_2', 'choice_3']), on('radio', 'equals', 'choice_2')],
  [on('radio', 'equals', 'choice_2'), on('radio', 'exists')],
  [on('radio', 'exists'), on('radio', 'equals', 'choice_1')],
  [on('number', 'equals', '12'), on('number', 'gt')],
  [on('toggle', 'equals', false), on('toggle', 'not_equals', false)],
  [on('text', 'equals', 'one, two'), on('text', 'in', ['one', 'two'])],
  [on('text', 'in', ['one', 'two']), on('text', 'not_in', ['one', 'two'])],
  [on('text', 'in', ['one', 'two']), on('text', 'contains', 'one')],
])('changeOp turns %j into %j', (from, to) => expect(changeOp(form, from, to.op)).toStrictEqual(to))

// The count is of elements, so it is 1 even where a rule loses just one of its two values. The
// last case names the same value on another question and must stay untouched.
test.each([
  [on('radio', 'in', ['choice_1', 'choice_2']), [on('radio', 'in', ['choice_2'])], 1],
  [on('radio', 'in', ['choice_1']), [], 1],
  [on('radio', 'not_equals', 'choice_1'), [], 1],
  [on('group', 'in', ['choice_1']), [on('group', 'in', ['choice_1'])], 0],
])('removing the radio’s first choice turns %j into %j', (condition, rules, count) => {
  const { spec, pruned } = removeOptionWithRules(withRules(condition), 'radio', 0)
  expect([readRules(elementOf(spec, 'target')?.visibility).rules, pruned]).toEqual([rules, count])
})

test('pruning a question counts elements, and stores a single remaining rule without its logic', () => {
  // Two of the three rules go, yet `changed` is 1, since both were on `target`.
  const { spec, changed } = pruneField(withRules(on('text'), on('radio'), on('text', 'empty')), 'text')
  expect([elementOf(spec, 'target')?.visibility, changed]).toEqual([{ when: on('radio') }, 1])
  expect(pruneField(spec, 'text').spec).toBe(spec)
})

test('only questions above an element may control it', () => {
  expect(controllersFor(form, 'target')).toMatchObject({
    before: [{ id: 'text' }, { id: 'number' }, { id: 'radio' }],
    later: 2,
  })
})

test('choices keep their values, a new one never gets a removed one’s, and the last one stays', () => {
  const remove = (spec = form) => removeOptionWithRules(spec, 'radio', 1).spec
  // After the removal, choice_1 and choice_3 are left and the new choice comes third. Moving index
  // 0 to 2 then puts choice_1 last, with its value intact despite the new label.
  const edited = moveOption(renameOption(addOption(remove(), 'radio'), 'radio', 0, 'Mornings'), 'radio', 0, 2)
  expect(optionValues(elementOf(edited, 'radio'))).toEqual([
    'choice_3',
    expect.stringMatching(/^choice_\w{8}$/),
    'choice_1',
  ])
  // Index 3 is past the last choice, so the very same form comes back.
  expect(moveOption(form, 'radio', 0, 3)).toBe(form)
  const single = remove(remove())
  expect(removeOptionWithRules(single, 'radio', 0).spec).toBe(single)
})
