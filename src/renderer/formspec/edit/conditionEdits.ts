/*
 * Builds and converts the visibility conditions that the builder edits, and tells whether they can
 * be published. The question's type decides the operators, and type and operator together decide
 * the kind of value through `valueKind`, on which the defaults, the conversion and the
 * completeness check rest. A condition may be incomplete while it is edited, and `unfinishedRule`
 * finds the first element that still has such a one.
 */
import { conditionsOf } from '#renderer/formspec/answers/conditions.ts'
import { BOOLEAN, CHOICE, isChoice } from '#shared/formspec/elementTypes.ts'
import type { Condition, FormElement, FormSpec } from '#shared/formspec/formSpec.ts'

import { elementOf } from './elements.ts'

export { OP_WORDS as OP_LABEL } from '#renderer/formspec/answers/describeConditions.ts'

type Op = Condition['op']
type Value = Condition['value']
export type ValueKind = 'none' | 'choice' | 'choices' | 'bool' | 'number' | 'text'

/** A new condition starts with the first. The type is undefined when the question is missing. */
export function operatorsFor(type: string | undefined): [Op, ...Op[]] {
  if (type === 'number') return ['equals', 'not_equals', 'gt', 'gte', 'lt', 'lte', 'exists', 'empty']
  // Equality isn't offered for a group, so a new condition on one starts as `in` with a list.
  if (type === 'checkbox_group') return ['in', 'not_in', 'exists', 'empty']
  if (type === undefined || BOOLEAN.has(type)) return ['equals', 'not_equals', 'exists', 'empty']
  return ['equals', 'not_equals', 'contains', 'in', 'not_in', 'exists', 'empty']
}

const takesList = (op: Op) => op === 'in' || op === 'not_in'

export function valueKind(type: string | undefined, op: Op): ValueKind {
  // Comes before the checks of the type, since these two operators take no value whatever the
  // question is.
  if (op === 'exists' || op === 'empty') return 'none'
  if (CHOICE.has(type ?? '')) return takesList(op) ? 'choices' : 'choice'
  if (BOOLEAN.has(type ?? '')) return 'bool'
  return type === 'number' ? 'number' : 'text'
}

/** The words for true and for false. */
export const boolLabels = (type: string | undefined) => (type === 'toggle' ? ['Yes', 'No'] : ['Checked', 'Not checked'])

export const optionValues = (element: FormElement | undefined) =>
  isChoice(element) ? element.options.map(({ value }) => value) : []

function defaultValue(question: FormElement | undefined, op: Op): Value {
  const kind = valueKind(question?.type, op)
  const [first] = optionValues(question)
  if (kind === 'bool') return true
  if (kind === 'choice') return first
  // A choice question without options gets no value rather than `[undefined]`, so its condition
  // counts as incomplete.
  return kind === 'choices' && first !== undefined ? [first] : undefined
}

/**
 * The test is against undefined, so `false` and 0 are stored. Without a value the key itself is
 * left out.
 */
const conditionOf = (field: string, op: Op, value: Value): Condition => ({
  field,
  op,
  ...(value !== undefined && { value }),
})

export function newCondition(spec: FormSpec, fieldId: string): Condition {
  const question = elementOf(spec, fieldId)
  const [op] = operatorsFor(question?.type)
  return conditionOf(fieldId, op, defaultValue(question, op))
}

export const changeField = (spec: FormSpec, condition: Condition, fieldId: string): Condition =>
  condition.field === fieldId ? condition : newCondition(spec, fieldId)

function convert(value: Value, to: ValueKind, op: Op): Value {
  if (to === 'none') return undefined
  // Joining and splitting again covers both shapes: 'one, two' becomes ['one', 'two'], a list
  // stays a list, and no value gives [].
  if (to === 'text' && takesList(op)) return typedValue('text', op, [value ?? []].flat().join(','))
  if (to === 'choices') return value === undefined || value === '' ? [] : [value].flat()
  const single = Array.isArray(value) ? value[0] : value
  if (to === 'number') return typeof single === 'number' ? single : undefined
  return to === 'bool' && typeof single !== 'boolean' ? true : single
}

export function changeOp(spec: FormSpec, condition: Condition, op: Op): Condition {
  const question = elementOf(spec, condition.field)
  const hadValue = valueKind(question?.type, condition.op) !== 'none'
  // A value is carried over only if the old operator used one. Coming from `exists` or `empty`,
  // the condition takes the default.
  const value = hadValue ? convert(condition.value, valueKind(question?.type, op), op) : defaultValue(question, op)
  return conditionOf(condition.field, op, value)
}

/** What is stored for what someone typed into a string or number condition. */
export function typedValue(kind: 'text' | 'number', op: Op, typed: string): Value {
  // `Number('')` is 0, so blank input has to be caught first, or it would be stored as zero.
  if (kind === 'number') return typed.trim() && Number.isFinite(Number(typed)) ? Number(typed) : undefined
  // An empty part becomes an empty array, which `flatMap` drops: 'a, ,b' gives ['a', 'b'].
  return takesList(op) ? typed.split(',').flatMap((part) => part.trim() || []) : typed
}

/** Whether the condition can be published. */
export function isComplete(spec: FormSpec, { field, op, value }: Condition): boolean {
  const question = elementOf(spec, field)
  if (!question) return false
  const kind = valueKind(question.type, op)
  if (kind === 'none') return true
  if (kind === 'bool') return typeof value === 'boolean'
  // `Number.isFinite` doesn't convert, so the string '12' is as incomplete as NaN.
  if (kind === 'number') return Number.isFinite(value)
  if (Array.isArray(value)) return value.length > 0
  return !takesList(op) && String(value ?? '').trim() !== ''
}

/** The id of the first element that has an incomplete condition. */
export const unfinishedRule = (spec: FormSpec): string | undefined =>
  spec.elements.find(({ visibility }) => conditionsOf(visibility).some((condition) => !isComplete(spec, condition)))?.id
