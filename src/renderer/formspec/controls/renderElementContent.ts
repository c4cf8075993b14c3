/*
 * Picks the function that draws a form element's control and calls it. The table DRAWERS maps
 * element types to functions from the neighbouring modules, and the simplest blocks are drawn
 * right here. renderElementContent is the way in: it first checks that the type is a known one,
 * then looks it up and passes on the element and the context.
 */
import { renderScheduling } from '#renderer/formspec/booking/renderScheduling.ts'
import { FORM_COPY } from '#renderer/formspec/formCopy.ts'
import { px, setProperties } from '#renderer/formspec/look/cssValues.ts'
import { h } from '#renderer/formspec/page/dom.ts'
import type { RenderContext } from '#renderer/formspec/page/renderContext.ts'
import { isElementType } from '#shared/formspec/elementTypes.ts'
import type { ElementOf, ElementType, FormElement } from '#shared/formspec/formSpec.ts'
import { isSubscribeTextInput } from '#shared/formspec/subscribe.ts'

import { renderCheckbox, renderChoices, renderSelect, renderToggle } from './choiceControls.ts'
import { cleanMarkup } from './cleanMarkup.ts'
import { renderCallout, renderHeading, renderParagraph } from './contentBlocks.ts'
import { renderAddress, renderName } from './nameAndAddress.ts'
import { renderFile } from './renderFile.ts'
import { renderPdfDocument } from './renderPdfDocument.ts'
import { renderSignature } from './renderSignature.ts'
import { renderSubscribeCheckbox, renderSubscribeInput } from './subscribeControls.ts'
import { renderDateOrTime, renderEmail, renderNumber, renderPhone, renderText, renderTextarea } from './textControls.ts'

type Drawer<Element> = (element: Element, context: RenderContext) => HTMLElement

/**
 * The mapped type demands an entry for each element type, with a function that takes that type's
 * own shape. A type added to ElementType won't compile until it has a drawer here.
 */
const DRAWERS: { [Type in ElementType]: Drawer<ElementOf<Type>> } = {
  text: renderText,
  textarea: renderTextarea,
  email: renderEmail,
  phone: renderPhone,
  number: renderNumber,
  date: renderDateOrTime,
  time: renderDateOrTime,
  select: renderSelect,
  radio: renderChoices,
  segmented: renderChoices,
  checkbox_group: renderChoices,
  checkbox: renderCheckbox,
  consent: renderCheckbox,
  toggle: renderToggle,
  name: renderName,
  address: renderAddress,
  signature: renderSignature,
  file: renderFile,
  pdf_document: renderPdfDocument,
  // This type has two looks, so the element's settings choose between a text box and a check box
  // at each drawing.
  subscribe: (element, context) =>
    (isSubscribeTextInput(element) ? renderSubscribeInput : renderSubscribeCheckbox)(element, context),
  scheduling: renderScheduling,
  heading: renderHeading,
  paragraph: renderParagraph,
  callout: renderCallout,
  // The markup comes from the form's spec, so it goes through cleanMarkup before it reaches the
  // page.
  html_sanitized: ({ html }) => h('div', 'kivo-html', cleanMarkup(html)),
  // The 12 stands in only for a missing size. A size of 0 stays 0.
  spacer: ({ size = 12 }) => setProperties(h('div', 'kivo-spacer'), { height: px(size) }),
  divider: () => h('hr', 'kivo-divider'),
  captcha: () => h('div', 'kivo-captcha', FORM_COPY.captcha),
  // What a section holds is drawn by the form's layout.
  section: () => h('div'),
}

/** The part of a field between its label and its error line. */
export function renderElementContent(element: FormElement, context: RenderContext): HTMLElement {
  // A type the table doesn't know gets a short notice in place of its control, so the lookup below
  // can't come up empty and throw.
  if (!isElementType(element.type)) return h('div', {}, FORM_COPY.unsupported)
  // The compiler can't see that the function found under `element.type` belongs to this very
  // element, hence the cast. It holds because both come from the same object.
  return (DRAWERS[element.type] as Drawer<FormElement>)(element, context)
}
