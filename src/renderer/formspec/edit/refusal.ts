/*
 * Decides whether an element, or a group of new ones, may go into a slot, and answers with the
 * message to show or null. Nesting is checked first, on the tree as it would be without a moved
 * element; a move must then also keep follow-ups below their questions. The checks only read the
 * form, so callers can try many slots in turn.
 */
import { ruleFields } from '#renderer/formspec/answers/conditions.ts'
import { isPlainSection, isRow, isSection } from '#shared/formspec/elementTypes.ts'
import type { FormElement, FormSpec } from '#shared/formspec/formSpec.ts'
import { documentOrder, treeOf, type LayoutNode } from '#shared/formspec/layoutTree.ts'

import { elementOf } from './elements.ts'
import { childrenAt, findNode, height, insertAt, locate, without, type LayoutSlot } from './tree.ts'

/**
 * Tied to `rowWidth`, which gives a third to any count from three up: four fields would claim 16
 * of 12 units.
 */
export const ROW_MAX = 3
/**
 * Counted in levels, so a section, a row and a field use it up.
 */
const MAX_DEPTH = 3

/**
 * The text of `tooDeep` spells out the levels in words and does not follow MAX_DEPTH by itself.
 */
export const MSG = {
  sectionInSection: 'A section can’t go inside another section. Put it before or after.',
  intoItself: 'A section can’t go inside itself.',
  rowContainers: 'A row holds fields only, not sections or rows.',
  rowFull: `A row holds up to ${ROW_MAX} fields.`,
  rowBooking: 'The booking calendar needs the full width, so it can’t go in a row.',
  tooDeep: 'That nests too deep. The most is Section, then Row, then field.',
  followUp: 'A question shown only after an answer stays below the question it follows.',
  notAContainer: 'That isn’t a section or a row.',
}

export interface NewElements {
  /** The roots and everything inside them. */
  add: FormElement[]
  /** The ids of the elements to place. */
  roots: string[]
}

/**
 * The two kinds are told apart by the presence of `add`.
 */
export type DragSubject = { move: string } | NewElements

/**
 * The tree is built from the new elements alone, so they need not be in the form yet. The order is
 * that of `add`, not of `roots`.
 */
export const rootNodes = ({ add, roots }: NewElements): LayoutNode[] =>
  treeOf({ elements: add }).filter(({ id }) => roots.includes(id))

function nestingRefusal(
  spec: FormSpec,
  tree: LayoutNode[],
  roots: FormElement[],
  nodes: LayoutNode[],
  { parent }: LayoutSlot,
) {
  // Nothing is refused for nesting at the top level.
  if (parent === null) return null
  const siblings = childrenAt(tree, parent)
  const place = locate(tree, parent)
  if (!siblings || !place) return MSG.notAContainer
  // Rows count as sections too, so this branch must come before the one for plain sections, which
  // may hold rows.
  if (isRow(elementOf(spec, parent))) {
    if (roots.some(isSection)) return MSG.rowContainers
    if (roots.some(({ type }) => type === 'scheduling')) return MSG.rowBooking
    // For a move, the siblings exclude the moved field, so reordering a full row gives 2 + 1 = 3
    // and passes.
    if (siblings.length + roots.length > ROW_MAX) return MSG.rowFull
  } else if (roots.some(isPlainSection)) return MSG.sectionInSection
  // A row with fields has height 2: in a top-level section that makes 0 + 1 + 2 = 3, which is
  // allowed, but one level deeper makes 4.
  return nodes.some((node) => place.depth + 1 + height(node) > MAX_DEPTH) ? MSG.tooDeep : null
}

/** An order that is already wrong doesn't block other moves. */
function followUpRefusal(spec: FormSpec, id: string, slot: LayoutSlot): string | null {
  const tree = treeOf(spec)
  const node = findNode(tree, id)
  if (!node) return null
  const standsBelow = (nodes: LayoutNode[]) => {
    const places = new Map(documentOrder(nodes).map((one, place) => [one, place]))
    // An id the tree lacks ranks as -1, so a condition on a missing question never blocks a move.
    return (one: string, other: string) => (places.get(one) ?? -1) > (places.get(other) ?? -1)
  }
  const before = standsBelow(tree)
  const after = standsBelow(insertAt(without(tree, id), slot, [node]))
  // The whole form is examined, because moving a question or a container can also break the order
  // for elements that stay put.
  const breaks = spec.elements.some((element) =>
    ruleFields(element.visibility).some((question) => after(question, element.id) && !before(question, element.id)),
  )
  return breaks ? MSG.followUp : null
}

/** Why the subject may not go there, or null if it may. */
export function refusal(spec: FormSpec, subject: DragSubject, slot: LayoutSlot): string | null {
  const tree = treeOf(spec)
  if ('add' in subject) {
    const roots = subject.add.filter(({ id }) => subject.roots.includes(id))
    return nestingRefusal(spec, tree, roots, rootNodes(subject), slot)
  }
  const element = elementOf(spec, subject.move)
  const node = findNode(tree, subject.move)
  if (!element || !node) return MSG.notAContainer
  // The search includes the node itself as well as everything inside it.
  if (slot.parent !== null && findNode([node], slot.parent)) return MSG.intoItself
  return nestingRefusal(spec, without(tree, node.id), [element], [node], slot) ?? followUpRefusal(spec, node.id, slot)
}
