import { conditionsOf, needsAnyRule, ruleFields } from '#renderer/formspec/answers/conditions.ts'
import { isControl } from '#shared/formspec/elementTypes.ts'
import type { Condition, FormElement, FormSpec, Visibility } from '#shared/formspec/formSpec.ts'
import { buildLayoutTree, parentMap, treeOf } from '#shared/formspec/layoutTree.ts'

import { changeElement, elementOf, mapElements, patched, sameValue } from './elements.ts'
import { fromTree } from './tree.ts'

/** The editing view of a visibility. */
export interface RuleSet {
  logic: 'AND' | 'OR'
  rules: Condition[]
}

export interface Pruned {
  spec: FormSpec
  /** The number of elements whose conditions changed. */
  changed: number
}

export const readRules = (visibility: Visibility | undefined): RuleSet => ({
  logic: needsAnyRule(visibility) ? 'OR' : 'AND',
  rules: conditionsOf(visibility),
})

function writeRules({ logic, rules }: RuleSet): Visibility | undefined {
  return rules.length > 1 ? { logic, rules } : rules[0] && { when: rules[0] }
}

const withVisibility = (element: FormElement, visibility: Visibility | undefined): FormElement =>
  patched(element, { visibility })

export const setRules = (spec: FormSpec, id: string, ruleSet: RuleSet): FormSpec =>
  changeElement(spec, id, (element) => withVisibility(element, writeRules(ruleSet)))

/** A condition for which `change` gives null is dropped. */
export function mapConditions(element: FormElement, change: (condition: Condition) => Condition | null): FormElement {
  const { logic, rules } = readRules(element.visibility)
  const changed = rules.flatMap((condition) => change(condition) ?? [])
  return sameValue(changed, rules) ? element : withVisibility(element, writeRules({ logic, rules: changed }))
}

function prune(spec: FormSpec, change: (condition: Condition) => Condition | null): Pruned {
  const pruned = mapElements(spec, (element) => mapConditions(element, change))
  return { spec: pruned, changed: pruned.elements.filter((element, index) => element !== spec.elements[index]).length }
}

const unlessOn = (fieldId: string) => (condition: Condition) => (condition.field === fieldId ? null : condition)

export const pruneField = (spec: FormSpec, fieldId: string): Pruned => prune(spec, unlessOn(fieldId))

export const dropFieldFrom = (spec: FormSpec, id: string, fieldId: string): FormSpec =>
  changeElement(spec, id, (element) => mapConditions(element, unlessOn(fieldId)))

export const pruneChoice = (spec: FormSpec, fieldId: string, removed: string | number | boolean): Pruned =>
  prune(spec, (condition) => {
    if (condition.field !== fieldId || condition.value === undefined) return condition
    const values = [condition.value].flat()
    const kept = values.filter((value) => String(value) !== String(removed))
    if (kept.length === values.length) return condition
    return kept.length > 0 ? { ...condition, value: kept } : null
  })

/** The questions above the element, which may control it, and the number of those below it. */
export function controllersFor(spec: FormSpec, id: string): { before: FormElement[]; later: number } {
  const { elements } = fromTree(spec, treeOf(spec))
  const place = elements.findIndex((element) => element.id === id)
  if (place < 0) return { before: elements.filter(isControl), later: 0 }
  return {
    before: elements.slice(0, place).filter(isControl),
    later: elements.slice(place + 1).filter(isControl).length,
  }
}

export const dependentsOf = (spec: FormSpec, fieldId: string): FormElement[] =>
  spec.elements.filter(({ id, visibility }) => id !== fieldId && ruleFields(visibility).includes(fieldId))

/**
 * The element and everything that decides whether it shows: its containers, the questions of its conditions, and theirs.
 * Making any of these its follow-up would hide both for good.
 */
export function prerequisitesOf(spec: FormSpec, id: string): Set<string> {
  const parents = parentMap(buildLayoutTree(spec))
  const found = new Set([id])
  // A set's iterator also visits what is added on the way.
  for (const one of found) {
    for (const next of [parents.get(one), ...ruleFields(elementOf(spec, one)?.visibility)]) if (next) found.add(next)
  }
  return found
}
