/*
 * Decides how an element's answer is drawn on the paper, and whether the element is required or
 * can be made so. Looks come from a table by type, except for types whose look depends on more
 * than that.
 */
import { isQuestion } from '#shared/formspec/elementTypes.ts'
import type { ElementType, FormElement } from '#shared/formspec/formSpec.ts'

type FieldLook =
  | 'box'
  | 'tall'
  | 'choices'
  | 'checks'
  | 'dropdown'
  | 'tick'
  | 'signature'
  | 'file'
  | 'pdf'
  | 'booking'
  | 'none'

/**
 * A type left out of this table is drawn as 'none'.
 */
const LOOKS: { [Type in ElementType]?: FieldLook } = {
  text: 'box',
  email: 'box',
  phone: 'box',
  name: 'box',
  number: 'box',
  date: 'box',
  time: 'box',
  textarea: 'tall',
  address: 'tall',
  radio: 'choices',
  segmented: 'choices',
  checkbox_group: 'checks',
  select: 'dropdown',
  toggle: 'tick',
  checkbox: 'tick',
  consent: 'tick',
  signature: 'signature',
  file: 'file',
  pdf_document: 'pdf',
  scheduling: 'booking',
}

/** How the paper draws an element's answer. */
export function fieldLook(element: FormElement): FieldLook {
  // A subscribe element looks like what it asks for: an input of 'email' or 'phone' gives a box,
  // anything else a tick.
  if (element.type !== 'subscribe') return LOOKS[element.type] ?? 'none'
  return element.input === 'email' || element.input === 'phone' ? 'box' : 'tick'
}

/**
 * A signature without a required flag counts as required; other elements need an explicit true.
 */
export const isRequired = (element: FormElement): boolean =>
  element.type === 'signature' ? element.required !== false : 'required' in element && element.required === true

export const canRequire = (element: FormElement): boolean =>
  isQuestion(element) && element.type !== 'pdf_document' && element.type !== 'subscribe'
