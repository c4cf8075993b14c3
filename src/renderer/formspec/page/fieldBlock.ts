/*
 * Wraps one element's control in a block with its label, help and error line, and links them
 * through ids and ARIA attributes. A single input carries these links itself; for several controls
 * the block carries them as a group. The caller gets the block to place, the control to work on,
 * and a function that changes the error later.
 */
import { isRequired } from '#renderer/formspec/answers/validateElement.ts'
import { renderElementContent } from '#renderer/formspec/controls/renderElementContent.ts'
import { BOOLEAN, isQuestion } from '#shared/formspec/elementTypes.ts'
import type { FormElement } from '#shared/formspec/formSpec.ts'

import { addDescription, classes, h, nodeId } from './dom.ts'
import type { RenderContext } from './renderContext.ts'

export interface FieldBlock {
  block: HTMLElement
  control: HTMLElement
  /** The empty string takes the message away. */
  showError: (message: string) => void
}

export const isBareControl = (control: HTMLElement): boolean => control.matches('input, select, textarea')

/** One element with its label, its help and its error line, tied together for assistive technology. */
export function renderField(element: FormElement, context: RenderContext): FieldBlock {
  const control = renderElementContent(element, context)
  // These types get no label from here, since their control brings its own words.
  const carriesOwnWords = BOOLEAN.has(element.type) || element.type === 'subscribe'
  const words = carriesOwnWords ? '' : (element.label?.trim() ?? '')
  const helpText = element.helper_text?.trim()
  const id = (role: string) => nodeId(role, element.id)

  // A question with several controls is named as a group.
  const single = isBareControl(control) ? control : carriesOwnWords ? control.querySelector('input') : null
  const labelAttributes = { class: classes('kivo-field__label', isRequired(element) && 'is-required'), id: id('label') }
  const label =
    words &&
    !element.hide_label &&
    (single ? h('label', { ...labelAttributes, for: id('control') }, words) : h('div', labelAttributes, words))
  const help = helpText && h('p', { class: 'kivo-field__help', id: id('help') }, helpText)
  const error = h('p', { class: 'kivo-error', id: id('error'), hidden: true })
  const block = h('div', { class: 'kivo-field', 'data-element-id': element.id }, label, help, control, error)

  // The label, help and error references all go to this one node.
  const named = single ?? block
  if (single) single.id = id('control')
  else if (isQuestion(element) || words) block.setAttribute('role', 'group')
  // A hidden label still names the control for a screen reader.
  if (words && element.hide_label) named.setAttribute('aria-label', words)
  else if (label && !single) block.setAttribute('aria-labelledby', label.id)
  if (single && isRequired(element)) single.setAttribute('aria-required', 'true')
  if (help) addDescription(named, help.id)
  // Added after the help, so that the help is read first and the error second.
  if (isQuestion(element)) addDescription(named, error.id)

  function showError(message: string) {
    // An unchanged message returns early. The line starts out empty, so clearing a field that had
    // no error leaves `aria-invalid` unset.
    if (error.textContent === message) return
    error.textContent = message
    error.hidden = !message
    single?.setAttribute('aria-invalid', String(message !== ''))
  }

  return { block, control, showError }
}
