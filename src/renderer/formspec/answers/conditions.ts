/*
 * Decides which questions are shown, given their visibility rules and the answers so far. A
 * visibility holds one condition or a list of them, and `conditionsOf` turns both into a list for
 * the other functions. `hiddenElements` settles an element's parent and the questions its rules
 * name before it judges those rules with `evalCondition`. The set it returns can be handed to
 * `withoutHiddenValues` to drop the answers of hidden questions.
 */
import type { Condition, FormSpec, Visibility } from '#shared/formspec/formSpec.ts'
import { textOrNull } from '#shared/values/read.ts'

import { coerceNumber, containsText, equalsByType, inByType, isEmptyByType } from './comparisons.ts'
import { answerOf, filledParts, type FormValues } from './formValues.ts'

type Elements = Pick<FormSpec, 'elements'>

/** From an element's id to its type. */
export type FieldMeta = ReadonlyMap<string, string>

export const buildFieldMetaMap = ({ elements }: Elements): FieldMeta =>
  new Map(elements.map(({ id, type }) => [id, type]))

export function conditionsOf(visibility: Visibility | undefined): Condition[] {
  if (!visibility) return []
  // An empty `when` gives no conditions, which leaves the element shown.
  if ('when' in visibility) return visibility.when ? [visibility.when] : []
  return Array.isArray(visibility.rules) ? visibility.rules : []
}

/**
 * Any other logic, or none, means that all the rules must hold.
 */
export const needsAnyRule = (visibility: Visibility | undefined): boolean =>
  !!visibility && 'logic' in visibility && visibility.logic === 'OR'

/**
 * A rule without a usable field adds nothing, as `flatMap` flattens the empty list away.
 */
export const ruleFields = (visibility: Visibility | undefined): string[] =>
  conditionsOf(visibility).flatMap(({ field }) => textOrNull(field) ?? [])

export function evalCondition({ field, op, value }: Condition, values: FormValues, meta: FieldMeta): boolean {
  // A field that isn't in the form is judged as text.
  const type = meta.get(field) ?? 'text'
  // Names and addresses are stored under part keys, so their answer has to be gathered first.
  const answer = type === 'name' || type === 'address' ? filledParts(values, field, type) : answerOf(values, field)
  // Every ordering is false for NaN.
  const difference = (coerceNumber(answer) ?? NaN) - (coerceNumber(value) ?? NaN)
  switch (op) {
    case 'exists':
      return !isEmptyByType(answer, type)
    case 'empty':
      return isEmptyByType(answer, type)
    case 'contains':
      return typeof value === 'string' && containsText(answer, value)
    case 'equals':
      return equalsByType(answer, value, type)
    case 'not_equals':
      return !equalsByType(answer, value, type)
    case 'in':
      return Array.isArray(value) && inByType(answer, value, type)
    case 'not_in':
      // Not the plain opposite of `in`: when the value is no list, both are false.
      return Array.isArray(value) && !inByType(answer, value, type)
    // Only numbers can be ordered. A date such as “2026-03-04” reads as null, so all four
    // orderings fail.
    case 'gt':
      return difference > 0
    case 'gte':
      return difference >= 0
    case 'lt':
      return difference < 0
    case 'lte':
      return difference <= 0
    default:
      return false
  }
}

/** A question in `unanswered` counts as such whatever its answer. */
function isVisible(
  visibility: Visibility | undefined,
  values: FormValues,
  meta: FieldMeta,
  unanswered: readonly string[] = [],
): boolean {
  const conditions = conditionsOf(visibility)
  // Judged against no values at all, a hidden question fails `exists` and passes `empty`, even if
  // something was typed into it.
  const holds = (condition: Condition) =>
    evalCondition(condition, unanswered.includes(condition.field) ? {} : values, meta)
  // `some` is false for an empty list and would hide the element, so OR without conditions falls
  // through to `every`, which is true.
  return needsAnyRule(visibility) && conditions.length > 0 ? conditions.some(holds) : conditions.every(holds)
}

/** Hidden by its own rule or with its section. What was typed into a hidden question controls nothing. */
export function hiddenElements(
  spec: Elements,
  values: FormValues,
  parentOf: (id: string) => string | undefined,
  meta = buildFieldMetaMap(spec),
): Set<string> {
  // An element leaves this map when its turn begins, so in a loop it counts as shown.
  const undecided = new Map(spec.elements.map((element) => [element.id, element]))
  const hidden = new Set<string>()

  function isHidden(id: string | undefined): boolean {
    if (id === undefined) return false
    const element = undecided.get(id)
    if (element) {
      // Must come before the recursion below, or two questions that name each other would recurse
      // without end.
      undecided.delete(id)
      const { visibility } = element
      // The filter decides every question the rules name first, so the result doesn't depend on
      // their being earlier in the form. Under a hidden parent the element's own rules aren't
      // looked at.
      if (isHidden(parentOf(id)) || !isVisible(visibility, values, meta, ruleFields(visibility).filter(isHidden)))
        hidden.add(id)
    }
    return hidden.has(id)
  }

  for (const { id } of spec.elements) isHidden(id)
  return hidden
}

/** `elementIds` keeps an element whose own id looks like a part key. */
export function withoutHiddenValues(
  values: FormValues,
  hidden: ReadonlySet<string>,
  elementIds?: Pick<ReadonlySet<string>, 'has'>,
): FormValues {
  function isHiddenPart(key: string) {
    // The last “__” separates the part, so `intro__other` belongs to `intro`. A key that starts
    // with its only “__” has no owner.
    const split = key.lastIndexOf('__')
    return split > 0 && !elementIds?.has(key) && hidden.has(key.slice(0, split))
  }
  return Object.fromEntries(Object.entries(values).filter(([key]) => !hidden.has(key) && !isHiddenPart(key)))
}
