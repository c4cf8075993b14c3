/*
 * Computes where elements may go and produces the edited form. An edit turns the flat element list
 * into a tree, changes the tree, and writes it back through `arranged`, which also re-fits the
 * affected rows. Moves and insertions ask `refusal` first and report its message instead of a
 * form, while the two slot finders use the same check to skip places that would be refused. Inputs
 * are not modified; each result is a new form, or the input itself when nothing changes.
 */
import { isRow, isSection } from '#shared/formspec/elementTypes.ts'
import type { FormElement, FormSpec } from '#shared/formspec/formSpec.ts'
import { documentOrder, treeOf, type LayoutNode } from '#shared/formspec/layoutTree.ts'

import { elementOf, patched } from './elements.ts'
import { MSG, refusal, rootNodes } from './refusal.ts'
import {
  childrenAt,
  findNode,
  fromTree,
  insertAt,
  locate,
  positionsUpward,
  slotsOf,
  without,
  type LayoutSlot,
} from './tree.ts'
import { mapConditions } from './visibilityRules.ts'
import { fitRows, setWidth } from './widths.ts'

export type Placed = { spec: FormSpec; error: null } | { spec: null; error: string }

/** Writes the tree back, and re-fits those of the changed containers that are rows. */
function arranged(spec: FormSpec, tree: LayoutNode[], changed: (string | null)[]): FormSpec {
  // A null parent is the top level, which has no widths to share out.
  const rows = changed.filter((id): id is string => isRow(elementOf(spec, id)))
  return fitRows(fromTree(spec, tree), tree, rows)
}

export function moveNode(spec: FormSpec, id: string, slot: LayoutSlot): Placed {
  const tree = treeOf(spec)
  const node = findNode(tree, id)
  const from = locate(tree, id)
  // The check comes before the test for an unchanged position, so an unknown id gives an error and
  // not a silent success.
  const error = refusal(spec, { move: id }, slot)
  if (error || !node || !from) return { spec: null, error: error ?? MSG.notAContainer }
  if (from.parent === slot.parent && from.index === slot.index) return { spec, error: null }
  // A field leaving a row would otherwise keep its half or third width. If it enters another row,
  // `arranged` gives it that row's share afterwards.
  const leavesRow = isRow(elementOf(spec, from.parent)) && from.parent !== slot.parent && !node.children
  // Taking the node out first is what makes the slot's index count only the other siblings.
  const moved = insertAt(without(tree, id), slot, [node])
  return {
    spec: arranged(leavesRow ? setWidth(spec, id, 'full') : spec, moved, [from.parent, slot.parent]),
    error: null,
  }
}

export function insertNodes(spec: FormSpec, add: FormElement[], roots: string[], slot: LayoutSlot): Placed {
  const error = refusal(spec, { add, roots }, slot)
  if (error) return { spec: null, error }
  const tree = insertAt(treeOf(spec), slot, rootNodes({ add, roots }))
  // The new elements can be appended in any order, since `fromTree` sorts them by the tree. They
  // must be in the list before that, or it would skip their nodes.
  return { spec: arranged({ ...spec, elements: [...spec.elements, ...add] }, tree, [slot.parent]), error: null }
}

/** A container's children stay in its place. */
export function removeNode(spec: FormSpec, id: string): FormSpec {
  const tree = treeOf(spec)
  const place = locate(tree, id)
  if (!place) return spec
  // A field has no children, so nothing takes its place.
  const children = childrenAt(tree, id) ?? []
  const widened = isRow(elementOf(spec, id))
    ? children.reduce((form, child) => setWidth(form, child.id, 'full'), spec)
    : spec
  // The removed node's old index is now the gap it left. Removing the second of four nodes with
  // two children puts those at indexes 1 and 2.
  return arranged(widened, insertAt(without(tree, id), place, children), [place.parent])
}

/** The nearest slot above (-1) or below (1) where the element may go. */
export function stepSlot(spec: FormSpec, id: string, direction: -1 | 1): LayoutSlot | null {
  const tree = treeOf(spec)
  const place = locate(tree, id)
  if (!place) return null
  const slots = slotsOf(without(tree, id))
  // Reversed, the slots above come after the present one, so the same forward search serves both
  // directions.
  if (direction < 0) slots.reverse()
  // The old index equals the number of siblings before the element, so it also names its present
  // slot in the tree without it.
  const present = slots.findIndex(({ parent, index }) => parent === place.parent && index === place.index)
  return slots.slice(present + 1).find((slot) => !refusal(spec, { move: id }, slot)) ?? null
}

/** Right after the selected element, or after the nearest container that allows it. "smart" first tries inside it. */
export function slotForAdd(
  spec: FormSpec,
  add: FormElement[],
  roots: string[],
  selectedId: string | null,
  mode: 'smart' | 'after',
): LayoutSlot {
  const tree = treeOf(spec)
  const inside = mode === 'smart' && selectedId !== null ? childrenAt(tree, selectedId) : undefined
  const candidates = [
    ...(inside ? [{ parent: selectedId, index: inside.length }] : []),
    ...positionsUpward(tree, selectedId).map(({ parent, index }) => ({ parent, index: index + 1 })),
  ]
  // The fallback applies when nothing is selected or the id is not in the tree. The top level
  // refuses no added element.
  return candidates.find((slot) => !refusal(spec, { add, roots }, slot)) ?? { parent: null, index: tree.length }
}

/** A deep copy with new ids. Whatever points into the copied subtree points to the copy. */
export function copySubtree(
  spec: FormSpec,
  id: string,
  makeId: () => string,
): { add: FormElement[]; root: string } | null {
  const node = findNode(treeOf(spec), id)
  if (!node) return null
  // All ids are made before any element is copied, so a reference to a later element in the
  // subtree resolves too.
  const newIds = new Map(documentOrder([node]).map((old) => [old, makeId()]))
  // Ids outside the subtree are kept, so a copied question still depends on the same outside
  // question.
  const copyOf = (old: string) => newIds.get(old) ?? old

  const add = fromTree(spec, [node]).elements.map((original) => {
    const copy = { ...structuredClone(original), id: copyOf(original.id) }
    const element = mapConditions(copy, (condition) => ({ ...condition, field: copyOf(condition.field) }))
    if (isSection(element)) return patched(element, { children: element.children.map(copyOf) })
    if (element.type !== 'subscribe' || !element.email_field_id) return element
    return patched(element, { email_field_id: copyOf(element.email_field_id) })
  })
  return { add, root: copyOf(id) }
}
