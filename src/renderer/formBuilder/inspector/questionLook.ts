import { elementOf, updateElement } from '#renderer/formspec/edit/elements.ts'
import { BOOLEAN, isQuestion } from '#shared/formspec/elementTypes.ts'
import type { ElementOf, FormElement, FormSpec } from '#shared/formspec/formSpec.ts'
import { recordOf } from '#shared/values/read.ts'
import { dots } from '#shared/values/words.ts'

const LOOK_TYPES = new Set(['heading', 'paragraph', 'radio', 'checkbox_group', 'textarea', 'callout'])

/** Yes-or-no questions and sign-ups carry their words beside the box. */
export const canHideLabel = (element: FormElement): boolean =>
  isQuestion(element) && !BOOLEAN.has(element.type) && element.type !== 'subscribe'

export const hasLook = (element: FormElement): boolean => canHideLabel(element) || LOOK_TYPES.has(element.type)

export const HEADING_SIZES = [
  { value: 1, label: 'Large' },
  { value: 2, label: 'Medium' },
  { value: 3, label: 'Small' },
  { value: 4, label: 'Tiny' },
]
export const DEFAULT_LEVEL = 2
export const DEFAULT_ROWS = 4

const CALLOUT_STYLE_KEYS = [
  'background_color',
  'border_color',
  'border_width',
  'border_sides',
  'radius',
  'font_size',
  'font_weight',
  'underline',
  'italic',
] as const satisfies (keyof ElementOf<'callout'>)[]

export const hasCustomCalloutStyle = (element: FormElement): boolean =>
  CALLOUT_STYLE_KEYS.some((key) => recordOf(element)[key] !== undefined)

export const clearCalloutStyle = (spec: FormSpec, id: string): FormSpec =>
  elementOf(spec, id)?.type === 'callout'
    ? updateElement(spec, id, Object.fromEntries(CALLOUT_STYLE_KEYS.map((key) => [key, undefined])))
    : spec

export function lookSummary(element: FormElement): string {
  const parts = [canHideLabel(element) && element.hide_label && 'label hidden']
  if (element.type === 'heading') {
    const size = HEADING_SIZES.find(({ value }) => value === (element.level ?? DEFAULT_LEVEL))
    parts.push(size?.label ?? 'Medium')
  }
  if ((element.type === 'heading' || element.type === 'paragraph') && element.align && element.align !== 'left')
    parts.push(element.align === 'center' ? 'centred' : 'right')
  if ((element.type === 'radio' || element.type === 'checkbox_group') && element.options_layout === 'horizontal')
    parts.push('side by side')
  if (element.type === 'textarea') parts.push(`${element.rows ?? DEFAULT_ROWS} lines`)
  if (element.type === 'callout')
    parts.push(hasCustomCalloutStyle(element) ? 'own colours and text' : 'standard colours')
  return dots(...parts) || 'As standard'
}
