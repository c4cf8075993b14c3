/*
 * Builds the display-only blocks of a form: headings, paragraphs and callouts. Each function makes
 * one node from the element's own settings and passes it through setProperties for its styles, so
 * no answers are read and no events are bound.
 */
import { px, setProperties } from '#renderer/formspec/look/cssValues.ts'
import { SIDES } from '#renderer/formspec/look/themeVars.ts'
import { classes, h } from '#renderer/formspec/page/dom.ts'
import type { ElementOf } from '#shared/formspec/formSpec.ts'
import { isRichText } from '#shared/formspec/richText.ts'

import { cleanMarkup } from './cleanMarkup.ts'

const CALLOUT_VARIANTS = {
  info: 'kivo-callout--info',
  warning: 'kivo-callout--warning',
  success: 'kivo-callout--success',
}

export function renderHeading({ text, level = 2, align }: ElementOf<'heading'>) {
  // Levels 1 to 3 pick from the list by index, so 2 gives "h2". Anything outside it, such as 4,
  // finds nothing and becomes "h4".
  const tag = (['h1', 'h2', 'h3'] as const)[level - 1] ?? 'h4'
  return setProperties(h(tag, 'kivo-heading', text), { 'text-align': align })
}

export function renderParagraph({ text, align }: ElementOf<'paragraph'>) {
  const node = isRichText(text)
    ? h('div', 'kivo-paragraph kivo-html', cleanMarkup(text))
    : h('p', 'kivo-paragraph', text)
  return setProperties(node, { 'text-align': align })
}

export function renderCallout(callout: ElementOf<'callout'>) {
  const { border_color, border_width, border_sides } = callout
  // With sides listed, each entry of SIDES gets the border width (1 if none is set) and the others
  // get 0. CSS reads the four widths as top, right, bottom, left, so SIDES must keep that order.
  // An empty list counts as no list.
  const widths = border_sides?.length
    ? SIDES.map((side) => px(border_sides.includes(side) ? (border_width ?? 1) : 0)).join(' ')
    : px(border_width)
  return setProperties(h('div', classes('kivo-callout', CALLOUT_VARIANTS[callout.variant]), callout.text), {
    'background-color': callout.background_color,
    'border-color': border_color,
    'border-width': widths,
    'border-radius': px(callout.radius),
    'font-size': px(callout.font_size),
    'font-weight': callout.font_weight,
    'font-style': callout.italic && 'italic',
    'text-decoration': callout.underline && 'underline',
  })
}
