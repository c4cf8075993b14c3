/*
 * Provides the tree operations behind the layout edits: finding nodes, listing slots, taking nodes
 * out and putting them in. The operations return new trees and leave their input as it was.
 * `fromTree` then turns a changed tree back into a form, and from that point the tree decides
 * order, membership and each container's children.
 */
import { isRow, isSection } from '#shared/formspec/elementTypes.ts'
import type { FormSpec } from '#shared/formspec/formSpec.ts'
import { treeOf, type LayoutNode } from '#shared/formspec/layoutTree.ts'

import { elementOf, patched } from './elements.ts'

/** A place between nodes. For a move, `index` counts the siblings without the moved element. */
export interface LayoutSlot {
  /** Null is the form's top level. */
  parent: string | null
  /**
   * Zero is before the first sibling, and the number of siblings is after the last.
   */
  index: number
}

/**
 * Depth-first, so the first match in document order wins. Depth is 0 at the top level and grows by
 * one per container.
 */
export function locate(
  tree: LayoutNode[],
  id: string,
  parent: string | null = null,
  depth = 0,
): (LayoutSlot & { depth: number }) | null {
  for (const [index, node] of tree.entries()) {
    const found = node.id === id ? { parent, index, depth } : locate(node.children ?? [], id, node.id, depth + 1)
    if (found) return found
  }
  return null
}

const allNodes = (tree: LayoutNode[]): LayoutNode[] => tree.flatMap((node) => [node, ...allNodes(node.children ?? [])])

export const findNode = (tree: LayoutNode[], id: string) => allNodes(tree).find((node) => node.id === id)

/**
 * Undefined means that the id is a field or is not in the tree, while an empty container gives an
 * empty list.
 */
export const childrenAt = (tree: LayoutNode[], parent: string | null): LayoutNode[] | undefined =>
  parent === null ? tree : findNode(tree, parent)?.children

/** An empty container counts as 2, since it will hold fields. */
export const height = ({ children }: LayoutNode): number => (children ? 1 + Math.max(1, ...children.map(height)) : 1)

const mapChildren = (tree: LayoutNode[], change: (children: LayoutNode[], parent: string) => LayoutNode[]) =>
  tree.map((node) => (node.children ? { ...node, children: change(node.children, node.id) } : node))

/**
 * Removes the node with everything inside it, at whatever level it stands.
 */
export const without = (tree: LayoutNode[], id: string): LayoutNode[] =>
  mapChildren(
    tree.filter((node) => node.id !== id),
    (children) => without(children, id),
  )

export function insertAt(tree: LayoutNode[], { parent, index }: LayoutSlot, nodes: LayoutNode[]): LayoutNode[] {
  // `toSpliced` counts a negative index from the end, hence the lower bound; an index past the end
  // is cut to the length by itself.
  if (parent === null) return tree.toSpliced(Math.max(index, 0), 0, ...nodes)
  // The target's children are handled as a top level of their own, which ends the descent there.
  // If no container has the parent's id, nothing is inserted, so a slot has to be checked
  // beforehand.
  return mapChildren(tree, (children, id) =>
    insertAt(children, { parent: id === parent ? null : parent, index }, nodes),
  )
}

/** Puts the elements into the tree's order, and drops those that it doesn't hold. */
export function fromTree(spec: FormSpec, tree: LayoutNode[]): FormSpec {
  // Reversed, because a Map keeps the last entry for a key: the first of two elements with the
  // same id is the one used.
  const byId = new Map(spec.elements.toReversed().map((element) => [element.id, element]))
  const elements = allNodes(tree).flatMap(({ id, children }) => {
    const element = byId.get(id)
    if (!element) return []
    return children ? patched(element, { children: children.map((child) => child.id) }) : element
  })
  return { ...spec, elements }
}

/** Every slot, in document order. */
export const slotsOf = (tree: LayoutNode[], parent: string | null = null): LayoutSlot[] => [
  ...tree.flatMap(({ id, children }, index) => [{ parent, index }, ...(children ? slotsOf(children, id) : [])]),
  { parent, index: tree.length },
]

/** The element's position, followed by that of each container around it. */
export function positionsUpward(tree: LayoutNode[], id: string | null): LayoutSlot[] {
  // In q S[R[a]], a gives index 0 in R, then 0 in S, then 1 at the top level.
  const place = id === null ? null : locate(tree, id)
  return place ? [{ parent: place.parent, index: place.index }, ...positionsUpward(tree, place.parent)] : []
}

/** For screen readers, after a move. */
export function describePlace(spec: FormSpec, id: string): string {
  const tree = treeOf(spec)
  const place = locate(tree, id)
  if (!place) return ''
  // Indexes start at 0, but people count from 1.
  const position = `${place.index + 1} of ${childrenAt(tree, place.parent)?.length}`
  const parent = elementOf(spec, place.parent)
  if (!isSection(parent)) return `place ${position} in the form`
  // Rows pass the section test above as well, so they are singled out before the title is read.
  if (isRow(parent)) return `in a row, ${position}`
  const title = parent.title?.trim()
  return title ? `in section “${title}”, ${position}` : `in a section, ${position}`
}
