import { listOf } from '#shared/values/read.ts'

import { isSection } from './elementTypes.ts'
import type { FormElement, FormSpec } from './formSpec.ts'

/** Sections and rows have `children`, even when empty; no other element does. */
export interface RenderTreeNode {
  element: FormElement
  children?: RenderTreeNode[]
}

export interface LayoutNode {
  id: string
  children?: LayoutNode[]
}

/** The builder makes rows in sections. Only a damaged spec goes deeper than this. */
const MAX_DEPTH = 20

/** An edit makes a new list of elements and never changes one, so each has its tree for good. */
const trees = new WeakMap<readonly FormElement[], RenderTreeNode[]>()

export function buildLayoutTree({ elements }: Pick<FormSpec, 'elements'>): RenderTreeNode[] {
  const tree = trees.get(elements) ?? treeFrom(elements)
  trees.set(elements, tree)
  return tree
}

/**
 * Who owns whom, for the page and the builder alike. A damaged spec still gives every id once: an element listed twice
 * stays with the section reached first, sections that list each other are cut where the walk enters them, and what lies
 * too deep moves to the top.
 */
function treeFrom(elements: readonly FormElement[]): RenderTreeNode[] {
  const unplaced = new Map<unknown, FormElement>(elements.toReversed().map((element) => [element.id, element]))
  const owned = new Set(
    elements.filter(isSection).flatMap(({ id, children }) => listOf(children).filter((child) => child !== id)),
  )

  function place(id: unknown, depth = 0): RenderTreeNode[] {
    const element = unplaced.get(id)
    if (!element || depth > MAX_DEPTH) return []
    unplaced.delete(id)
    if (!isSection(element)) return [{ element }]
    return [{ element, children: listOf(element.children).flatMap((child) => place(child, depth + 1)) }]
  }

  const ids = elements.map(({ id }) => id)
  return [...ids.filter((id) => !owned.has(id)), ...ids].flatMap((id) => place(id))
}

const idsOnly = ({ element: { id }, children }: RenderTreeNode): LayoutNode =>
  children ? { id, children: children.map(idsOnly) } : { id }

export const treeOf = (spec: Pick<FormSpec, 'elements'>): LayoutNode[] => buildLayoutTree(spec).map(idsOnly)

export const documentOrder = (tree: readonly LayoutNode[]): string[] =>
  tree.flatMap(({ id, children = [] }) => [id, ...documentOrder(children)])

/** From an element's id to the id of the section or row that holds it. */
export function parentMap(tree: readonly RenderTreeNode[]): Map<string, string> {
  const parents = new Map<string, string>()
  function visit({ element, children = [] }: RenderTreeNode) {
    for (const child of children) {
      parents.set(child.element.id, element.id)
      visit(child)
    }
  }
  tree.forEach(visit)
  return parents
}

export interface SectionGroup {
  id: string
  section?: RenderTreeNode
  nodes: RenderTreeNode[]
}

/** The top level in groups that each get a grid: a section or row, or a run of other elements. */
export function buildSections(spec: Pick<FormSpec, 'elements'>): SectionGroup[] {
  const groups: SectionGroup[] = []
  let runs = 0
  for (const node of buildLayoutTree(spec)) {
    const last = groups.at(-1)
    if (node.children) groups.push({ id: node.element.id, section: node, nodes: node.children })
    else if (last && !last.section) last.nodes.push(node)
    else groups.push({ id: runs++ === 0 ? 'remaining' : `remaining-${runs - 1}`, nodes: [node] })
  }
  return groups
}
