/*
 * Translates between named widths and the column spans stored in an element's layout, and shares
 * out the width of rows. The number of fields in a row picks the name, and the name picks the
 * span.
 */
import type { FormElement, FormSpec } from '#shared/formspec/formSpec.ts'
import type { LayoutNode } from '#shared/formspec/layoutTree.ts'
import { FULL_SPAN } from '#shared/formspec/spans.ts'

import { changeElement, mapElements, patched } from './elements.ts'
import { childrenAt } from './tree.ts'

const WIDTHS = ['full', 'half', 'third'] as const
export type Width = (typeof WIDTHS)[number]

/**
 * Units of a 12-part width, so a row of two halves or three thirds adds up to 12.
 */
const WIDTH_SPAN: Record<Width, number> = { full: 12, half: 6, third: 4 }
export const WIDTH_LABEL: Record<Width, string> = { full: 'Full', half: 'Half', third: 'Third' }

/**
 * On `sm` a field takes the full span whatever its width; the name matters from `md` up.
 */
export const spanFor = (width: Width) => ({ sm: FULL_SPAN, md: WIDTH_SPAN[width], lg: WIDTH_SPAN[width] })

/** Undefined for a custom width. */
export const widthOf = (element: FormElement): Width | undefined =>
  WIDTHS.find((width) => WIDTH_SPAN[width] === (element.layout?.span?.lg ?? FULL_SPAN))

/**
 * Zero or one field gives full, and more than three still gives a third.
 */
export const rowWidth = (count: number): Width => (count >= 3 ? 'third' : count === 2 ? 'half' : 'full')

/**
 * Replaces the whole span but keeps the other layout settings.
 */
export const withSpan = (element: FormElement, width: Width): FormElement =>
  patched(element, { layout: { ...element.layout, span: spanFor(width) } })

export const setWidth = (spec: FormSpec, id: string, width: Width): FormSpec =>
  changeElement(spec, id, (element) => withSpan(element, width))

/** Shares each row's width equally among its fields. */
export function fitRows(spec: FormSpec, tree: LayoutNode[], rowIds: string[]): FormSpec {
  // The counts come from the tree, so it must already hold the result of the edit: a row of three
  // that lost one gives halves, span 6.
  const rows = rowIds.map((id) => childrenAt(tree, id) ?? [])
  const widths = new Map(rows.flatMap((fields) => fields.map(({ id }) => [id, rowWidth(fields.length)] as const)))
  return mapElements(spec, (element) => {
    const width = widths.get(element.id)
    // Fields that already fit are passed through untouched. A custom width matches no name and is
    // replaced.
    return width && width !== widthOf(element) ? withSpan(element, width) : element
  })
}
