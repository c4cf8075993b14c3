/*
 * Draws a sign-up for messages either as a check box with its consent words beside it, or as a box
 * for an email address or phone number. In the second case the consent words come from
 * renderSubscribeNote as a separate paragraph.
 */
import { h, nodeId } from '#renderer/formspec/page/dom.ts'
import type { RenderContext } from '#renderer/formspec/page/renderContext.ts'
import {
  isSubscribeTextInput,
  subscribeIsEmail,
  subscribeLabelText,
  subscribePlaceholder,
  type SubscribeElement,
} from '#shared/formspec/subscribe.ts'

import { tickBox } from './choiceControls.ts'
import { textBox } from './textControls.ts'

export function renderSubscribeCheckbox(element: SubscribeElement, context: RenderContext) {
  // Only a stored `true` ticks the box. Any other value, such as text, leaves it clear, so consent
  // is never shown by accident.
  const box = tickBox(element.id, context, { checked: context.values[element.id] === true })
  return h('label', 'kivo-checkbox kivo-subscribe', box, h('span', {}, subscribeLabelText(element, context)))
}

export function renderSubscribeInput(element: SubscribeElement, context: RenderContext) {
  // One word, "email" or "tel", serves as type, name, autocomplete and input mode below, so it has
  // to be valid for all four.
  const [type, maxlength] = subscribeIsEmail(element) ? ['email', 254] : ['tel', 32]
  const placeholder = subscribePlaceholder(element)
  return textBox(element.id, context, {
    class: 'kivo-input kivo-subscribe-input',
    type,
    name: type,
    autocomplete: type,
    inputmode: type,
    maxlength,
    placeholder,
    'aria-label': placeholder,
  })
}

/** The consent words of a sign-up that has no check box to carry them. */
export const renderSubscribeNote = (element: SubscribeElement, practiceName: string | undefined) =>
  h(
    'p',
    {
      class: 'kivo-subscribe-note',
      id: nodeId('note', element.id),
      'data-subscribe-note-for': isSubscribeTextInput(element) && element.id,
    },
    subscribeLabelText(element, { practiceName }),
  )
