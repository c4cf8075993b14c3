/*
 * Puts visibility rules into a sentence such as “Shown when Smoker is No”. Each condition is
 * worded from the question's label and options, then joined by “or” or “and” according to
 * `needsAnyRule`, which evaluation uses too. Removed questions and unfilled values get fallback
 * words.
 */
import { isChoice } from '#shared/formspec/elementTypes.ts'
import type { Condition, FormElement, FormSpec, Visibility } from '#shared/formspec/formSpec.ts'
import { recordOf, textOrNull } from '#shared/values/read.ts'

import { BOOLEAN_TYPES, isYes } from './comparisons.ts'
import { conditionsOf, needsAnyRule } from './conditions.ts'

export const OP_WORDS: Record<Condition['op'], string> = {
  equals: 'is',
  not_equals: 'is not',
  contains: 'contains',
  in: 'is one of',
  not_in: 'is not one of',
  gt: 'is more than',
  gte: 'is at least',
  lt: 'is less than',
  lte: 'is at most',
  exists: 'has any answer',
  empty: 'is empty',
}

function nameOf(question: FormElement | undefined): string {
  const { label, title, text } = recordOf(question)
  return (textOrNull(label) ?? textOrNull(title) ?? textOrNull(text))?.trim() ?? 'a question that was removed'
}

function valueWords(question: FormElement | undefined, value: Condition['value']): string {
  // `flat` lets a single value and a list take the same path.
  const items = value === undefined || value === '' ? [] : [value].flat()
  const words = items.map((item) => {
    if (typeof item === 'boolean') return item ? 'checked' : 'not checked'
    // The item is compared as text, so the number 7 finds an option whose value is “7”.
    const option = isChoice(question) ? question.options.find((one) => one.value === String(item)) : undefined
    // An option with a blank label is shown by its value.
    return typeof item === 'number' && !option ? String(item) : `“${option?.label || item}”`
  })
  return words.join(', ') || '…'
}

/** "Age is at least 18" */
export function describeCondition({ elements }: Pick<FormSpec, 'elements'>, { field, op, value }: Condition): string {
  const question = elements.find(({ id }) => id === field)
  const name = nameOf(question)
  if (op === 'exists' || op === 'empty') return `${name} ${OP_WORDS[op]}`
  // A list of values can't be put as yes or no, so it takes the general wording below.
  if ((op === 'equals' || op === 'not_equals') && BOOLEAN_TYPES.has(question?.type ?? '') && !Array.isArray(value)) {
    const [yes, no] = question?.type === 'toggle' ? ['is Yes', 'is No'] : ['is checked', 'is not checked']
    // For `not_equals` with `true`, the two sides differ, which gives “is No” or “is not checked”.
    return `${name} ${isYes(value) === (op === 'equals') ? yes : no}`
  }
  // An operator outside the table still reads as a sentence, with “matches”.
  return [name, OP_WORDS[op] ?? 'matches', valueWords(question, value)].filter(Boolean).join(' ')
}

export function describeVisibility(
  spec: Pick<FormSpec, 'elements'>,
  visibility: Visibility | undefined,
): string | null {
  const words = conditionsOf(visibility).map((condition) => describeCondition(spec, condition))
  // Null means that no rule limits the element.
  return words.length > 0 ? `Shown when ${words.join(needsAnyRule(visibility) ? ' or ' : ' and ')}` : null
}
