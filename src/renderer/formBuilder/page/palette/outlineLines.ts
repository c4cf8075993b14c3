import { followUpParent } from '#renderer/formspec/edit/elementEdits.ts'
import { elementTitle } from '#renderer/formspec/edit/elementTitle.ts'
import { ROW_MAX } from '#renderer/formspec/edit/refusal.ts'
import type { LayoutSlot } from '#renderer/formspec/edit/tree.ts'
import { isRow, isSection } from '#shared/formspec/elementTypes.ts'
import type { FormElement, FormSpec } from '#shared/formspec/formSpec.ts'
import { buildLayoutTree, type RenderTreeNode } from '#shared/formspec/layoutTree.ts'

export interface OutlineLine extends LayoutSlot {
  el: FormElement
  depth: number
  container: boolean
  /** Of a row or section. */
  size: number
}

/** Every element in document order. */
export function linesOf(spec: FormSpec): OutlineLine[] {
  const under = (nodes: RenderTreeNode[], parent: string | null, depth: number): OutlineLine[] =>
    nodes.flatMap(({ element: el, children = [] }, index) => [
      { el, depth, parent, index, container: isSection(el), size: children.length },
      ...under(children, el.id, depth + 1),
    ])
  return under(buildLayoutTree(spec), null, 0)
}

const WITHIN = ['', ', inside a section or row', ', inside a row in a section']

export function lineWords({ el, depth, size }: OutlineLine, number: number) {
  const title = elementTitle(el)
  const kind = isRow(el) ? 'Row' : isSection(el) ? 'Section' : null
  return {
    text: kind ? `${kind} · ${isRow(el) ? `${size} of ${ROW_MAX} fields` : title}` : title,
    label: `${number}. ${kind ? `${kind}: ` : ''}${title}${WITHIN[depth] ?? ''}. Alt and arrow keys move it.`,
  }
}

/** The number of the question whose answer shows the element, "?" if it is gone; null for any other element. */
export function followedNumber(lines: readonly OutlineLine[], element: FormElement): string | null {
  const parent = followUpParent(element)
  if (!parent) return null
  const place = lines.findIndex(({ el }) => el.id === parent.field)
  return place < 0 ? '?' : String(place + 1)
}

/** Where a drop on the line puts the dragged element: before it, after it, or into a section or row as the first. */
export function slotFor(
  line: OutlineLine,
  dragged: OutlineLine,
  upperHalf: boolean,
): { where: 'before' | 'after' | 'into'; slot: LayoutSlot } {
  if (!upperHalf && line.container) return { where: 'into', slot: { parent: line.el.id, index: 0 } }
  const isAbove = dragged.parent === line.parent && dragged.index < line.index
  const index = line.index + (upperHalf ? 0 : 1) - (isAbove ? 1 : 0)
  return { where: upperHalf ? 'before' : 'after', slot: { parent: line.parent, index } }
}
