/*
 * Builds small forms from nested calls and prints them back as one line, so that tests can state
 * layouts briefly. Containers return a flat list with themselves first, followed by their
 * contents, which `formOf` joins into the form's element list.
 */
import { buildElement } from '#shared/formspec/elementTypes.ts'
import { buildEmptyForm } from '#shared/formspec/formDefaults.ts'
import type { Condition, ElementType, FormElement, FormSpec } from '#shared/formspec/formSpec.ts'
import { buildLayoutTree, type RenderTreeNode } from '#shared/formspec/layoutTree.ts'

import { widthOf, withSpan, rowWidth } from './widths.ts'

export const field = (id: string, type: ElementType = 'text', rest: object = {}): FormElement =>
  buildElement(type, { id, layout: {}, ...rest })

/**
 * The `value` key is left out when there is none, so exact comparisons don't meet an undefined
 * one.
 */
export const shownIf = (question: string, op: Condition['op'] = 'exists', value?: Condition['value']) => ({
  visibility: { when: { field: question, op, ...(value !== undefined && { value }) } },
})

type Content = FormElement | FormElement[]

/**
 * A nested section or row arrives as a list, and its first entry is the container, so only that id
 * becomes a child.
 */
export const section = (id: string, ...content: Content[]): FormElement[] => [
  field(id, 'section', { title: '', layout_mode: 'section', children: content.map((part) => [part].flat()[0]?.id) }),
  ...content.flat(),
]

/**
 * Fields get the width their number calls for, so a built row starts out already fitted.
 */
export const row = (id: string, ...fields: FormElement[]): FormElement[] => [
  field(id, 'section', { title: '', layout_mode: 'row', children: fields.map((one) => one.id) }),
  ...fields.map((one) => withSpan(one, rowWidth(fields.length))),
]

export const formOf = (...content: Content[]): FormSpec => ({ ...buildEmptyForm().spec, elements: content.flat() })

/**
 * A custom width prints like a full one, without a mark.
 */
const SHARE = { full: '', half: '½', third: '⅓' }

const outlineOf = (nodes: RenderTreeNode[]): string =>
  nodes
    .map(
      ({ element, children }) =>
        element.id + (children ? `[${outlineOf(children)}]` : SHARE[widthOf(element) ?? 'full']),
    )
    .join(' ')

/** "a S[R[b½ c½]]" */
export const outline = (spec: FormSpec | null) => spec && outlineOf(buildLayoutTree(spec))
