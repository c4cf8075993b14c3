/*
 * Carries out the builder's edits on elements and their choices: duplicating, removing, changing
 * options and making one element the follow-up of a question. Removals go in two steps, first the
 * element or choice and then the conditions that name it, and report how many elements those
 * conditions were on. Where an element may go is left to the placement functions, and a result
 * without a spec means that they refused.
 */
import { isChoice } from '#shared/formspec/elementTypes.ts'
import type { ChoiceOption, Condition, FormElement, FormSpec } from '#shared/formspec/formSpec.ts'
import { treeOf } from '#shared/formspec/layoutTree.ts'

import { changeElement, elementOf, mapElements, patched, updateElement } from './elements.ts'
import { newId } from './newElements.ts'
import { copySubtree, insertNodes, moveNode, removeNode, slotForAdd } from './placement.ts'
import { childrenAt, positionsUpward } from './tree.ts'
import { prerequisitesOf, pruneChoice, pruneField } from './visibilityRules.ts'

interface Removed {
  spec: FormSpec
  /** The number of elements that lost a condition. */
  pruned: number
}

export function duplicateElement(spec: FormSpec, id: string): { spec: FormSpec; newId: string | null } {
  const copy = copySubtree(spec, id, () => newId())
  if (!copy) return { spec, newId: null }
  const slot = slotForAdd(spec, copy.add, [copy.root], id, 'after')
  const placed = insertNodes(spec, copy.add, [copy.root], slot).spec
  // A null id tells the caller that nothing was added, whether there was nothing to copy or no
  // place for the copy.
  return placed ? { spec: placed, newId: copy.root } : { spec, newId: null }
}

/** A sign-up that took its address from the removed question takes the next email question's, if there is one. */
function repointSignUps(spec: FormSpec, removedId: string): FormSpec {
  // Runs on the spec after the removal, so the removed question can't be found again. With no
  // email question left the id is undefined, and `patched` drops the member.
  const email_field_id = spec.elements.find(({ type }) => type === 'email')?.id
  return mapElements(spec, (element) =>
    element.type === 'subscribe' && element.email_field_id === removedId
      ? patched(element, { email_field_id })
      : element,
  )
}

export function removeElementWithRules(spec: FormSpec, id: string): Removed {
  const removed = removeNode(spec, id)
  // The same object back means that nothing was removed, so the rules must stay as well.
  if (removed === spec) return { spec, pruned: 0 }
  const { spec: pruned, changed } = pruneField(removed, id)
  return { spec: repointSignUps(pruned, id), pruned: changed }
}

/**
 * A `change` that gives back equal options leaves the spec itself the same, since `patched`
 * compares by value and `mapElements` by identity.
 */
const changeOptions = (spec: FormSpec, id: string, change: (options: ChoiceOption[]) => ChoiceOption[]) =>
  changeElement(spec, id, (element) =>
    isChoice(element) ? patched(element, { options: change(element.options) }) : element,
  )

/** A value that was never used before: clients may still be sending the choice that had it. */
export const addOption = (spec: FormSpec, id: string): FormSpec =>
  changeOptions(spec, id, (options) => {
    // Starts after the count and skips labels in use: with Choice 1 and Choice 3 left, 3 is taken,
    // so the new one is Choice 4.
    let number = options.length + 1
    while (options.some(({ label }) => label === `Choice ${number}`)) number += 1
    return [...options, { value: newId('choice'), label: `Choice ${number}` }]
  })

/** The value stays, so that conditions on it keep working. */
export const renameOption = (spec: FormSpec, id: string, index: number, label: string): FormSpec =>
  changeOptions(spec, id, (options) =>
    options.map((option, place) => (place === index ? { ...option, label } : option)),
  )

export const moveOption = (spec: FormSpec, id: string, from: number, to: number): FormSpec =>
  changeOptions(spec, id, (options) => {
    const moved = options[from]
    // `to` is the place in the finished list: moving 0 to 2 in [a, b, c] gives [b, c, a]. An index
    // outside the list changes nothing.
    return moved && options[to] ? options.toSpliced(from, 1).toSpliced(to, 0, moved) : options
  })

/** The last option can't be removed. */
export function removeOptionWithRules(spec: FormSpec, id: string, index: number): Removed {
  const element = elementOf(spec, id)
  const removed = isChoice(element) && element.options.length > 1 && element.options[index]
  if (!removed) return { spec, pruned: 0 }
  const shorter = changeOptions(spec, id, (options) => options.toSpliced(index, 1))
  // Conditions name a choice by its value, not its index, so the value is taken from the option
  // read before the removal.
  const { spec: pruned, changed } = pruneChoice(shorter, id, removed.value)
  return { spec: pruned, pruned: changed }
}

/** The question and answer that show the element, when it has exactly one condition. */
export function followUpParent(element: FormElement | undefined): Pick<Condition, 'field' | 'value'> | null {
  const when = element?.visibility && 'when' in element.visibility && element.visibility.when
  return when ? { field: when.field, value: when.value } : null
}

const clearFollowUp = (spec: FormSpec, childId: string): FormSpec =>
  updateElement(spec, childId, { visibility: undefined })

/** Shows the child only after that answer, and moves it below the question's other follow-ups. */
export function setFollowUp(
  spec: FormSpec,
  childId: string,
  questionId: string,
  value: string | number | boolean,
): FormSpec {
  // If the question itself depends on the child, each would wait for the other, so the link is
  // refused.
  if (prerequisitesOf(spec, questionId).has(childId)) return spec
  const several = elementOf(spec, questionId)?.type === 'checkbox_group'
  const when: Condition = several
    ? { field: questionId, op: 'in', value: [value] }
    : { field: questionId, op: 'equals', value }
  const withCondition = (form: FormSpec) => updateElement(form, childId, { visibility: { when } })
  // The child is left out, so that the search for a place can stop at it. A missing id gives false
  // and ends the search at the end of the siblings.
  const followsQuestion = (id: string | undefined) =>
    id !== childId && followUpParent(elementOf(spec, id))?.field === questionId
  const tree = treeOf(spec)

  // Tries the positions from the question upward and takes the first one where the move is
  // accepted.
  for (const { parent, index } of positionsUpward(tree, questionId)) {
    const siblings = (childrenAt(tree, parent) ?? []).map(({ id }) => id)
    let target = index + 1
    while (followsQuestion(siblings[target])) target++
    // The child already stands where it should go, so just its condition changes.
    if (siblings[target] === childId) break
    // The index must not count the child itself: in [child, question, other follow-up] the target
    // is 3, but 2 once the child is taken out.
    if (siblings.slice(0, target).includes(childId)) target--
    // The old condition is cleared first, so that the move is judged without it. The new one is
    // set on the moved result.
    const moved = moveNode(clearFollowUp(spec, childId), childId, { parent, index: target }).spec
    if (moved) return withCondition(moved)
  }
  return withCondition(spec)
}
