/*
 * Checks how rule patches change a stored validation and how the result reads in one line. The
 * cases build a one-question form, run it through the setters and read the question back by its
 * id.
 */
import { expect, test } from 'vitest'

import { elementOf } from '#renderer/formspec/edit/elements.ts'
import { field, formOf } from '#renderer/formspec/edit/testForms.ts'
import { recordOf } from '#shared/values/read.ts'

import { hasRules, rulesSummary, setPhoneFormat, setRules } from './answerRules.ts'

const email = { kind: 'email', messages: { invalid: 'No' } }
const zip = { kind: 'regex', pattern: '\\d{5}', min_len: 5, messages: { pattern: 'Five digits' } }

// The expected kind is worked out again from what remains. With zip, an empty pattern removes the
// pattern and its message, min_len 5 is left, and the kind falls from regex to len. Email keeps
// its kind though no rule remains.
test.each([
  { why: 'a first rule', type: 'text', had: undefined, patch: { max_len: 20 }, gives: { kind: 'len', max_len: 20 } },
  {
    why: 'the last rule goes',
    type: 'text',
    had: { kind: 'len', min_len: 2 },
    patch: { min_len: undefined },
    gives: undefined,
  },
  {
    why: 'a pattern takes its message along',
    type: 'text',
    had: zip,
    patch: { pattern: '' },
    gives: { kind: 'len', min_len: 5 },
  },
  {
    why: 'another rule keeps the message',
    type: 'text',
    had: zip,
    patch: { min_len: undefined },
    gives: { kind: 'regex', pattern: '\\d{5}', messages: { pattern: 'Five digits' } },
  },
  { why: 'an email question stays one', type: 'email', had: email, patch: { max_len: undefined }, gives: email },
  { why: 'a number has a range', type: 'number', had: undefined, patch: { min: 0 }, gives: { kind: 'range', min: 0 } },
] as const)('setRules: $why', ({ type, had, patch, gives }) => {
  const spec = setRules(formOf(field('q', type, { validation: had })), 'q', patch)
  expect(recordOf(elementOf(spec, 'q')).validation).toEqual(gives)
})

// A step of 2 is not among the named steps, so it reads "steps of 2", and a lowest number of 0
// still counts as a rule.
test.each([
  { type: 'text', rules: { validation: { kind: 'len', min_len: 2, max_len: 9 } }, says: '2–9 characters' },
  { type: 'number', rules: { step: 2, validation: { kind: 'range', min: 0 } }, says: 'from 0 · steps of 2' },
  { type: 'number', rules: {}, says: 'None' },
  { type: 'phone', rules: { format: { kind: 'phone' } }, says: 'Any country · no mask' },
] as const)('the answer rules of a $type question in one line: $says', ({ type, rules, says }) => {
  const element = field('q', type, rules)
  // hasRules narrows the type for rulesSummary; if it returned false, the comparison with the text
  // would fail.
  expect(hasRules(element) && rulesSummary(element)).toBe(says)
})

test('any country and no mask leave nothing but the kind of the format', () => {
  // The select values "any" and "none" stand for the absence of a country and a mask.
  const masked = formOf(field('q', 'phone', { format: { kind: 'phone', country: 'US', mask: '###' } }))
  expect(elementOf(setPhoneFormat(masked, 'q', { country: 'any', mask: 'none' }), 'q')).toMatchObject({
    format: { kind: 'phone' },
  })
})
