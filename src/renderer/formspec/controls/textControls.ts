import { formatUsZip, isZipPattern, US_ZIP_MAX_LENGTH } from '#renderer/formspec/answers/addressRules.ts'
import { applyPhoneMask } from '#renderer/formspec/answers/phoneRules.ts'
import { h, type Attributes } from '#renderer/formspec/page/dom.ts'
import type { RenderContext } from '#renderer/formspec/page/renderContext.ts'
import type { ElementOf } from '#shared/formspec/formSpec.ts'
import { numberOrNull, textOf } from '#shared/values/read.ts'

type Reshape = (text: string, inputType: string) => string

const countSigns = (text: string) => text.replace(/[^a-z\d]/gi, '').length

/** Setting a value sends the caret to the end. This puts it back behind the letter or digit that it followed. */
function replaceTyped(box: HTMLInputElement | HTMLTextAreaElement, text: string) {
  const signsAfterCaret = countSigns(box.value.slice(box.selectionStart ?? box.value.length))
  let caret = text.length
  while (caret > 0 && countSigns(text.slice(caret)) < signsAfterCaret) caret -= 1
  box.value = text
  box.setSelectionRange(caret, caret)
}

function bindText<Box extends HTMLInputElement | HTMLTextAreaElement>(
  box: Box,
  key: string,
  context: RenderContext,
  reshape?: Reshape,
): Box {
  box.value = textOf(context.values[key])
  box.addEventListener('input', (event) => {
    const text = reshape?.(box.value, 'inputType' in event ? textOf(event.inputType) : '') ?? box.value
    if (text !== box.value) replaceTyped(box, text)
    context.updateValue(key, box.value)
  })
  return box
}

/** A one-line box that shows and writes the answer under `key`. */
export const textBox = (key: string, context: RenderContext, attributes: Attributes, reshape?: Reshape) =>
  bindText(h('input', { type: 'text', class: 'kivo-input', ...attributes }), key, context, reshape)

/** A box's "maxlength" would cut off the end of a pasted answer without a word. The answer's rules name the limit instead. */
export function renderText({ id, placeholder, validation }: ElementOf<'text'>, context: RenderContext) {
  if (!isZipPattern(validation?.pattern)) return textBox(id, context, { placeholder })
  const attributes = {
    placeholder,
    inputmode: 'numeric',
    autocomplete: 'postal-code',
    maxlength: US_ZIP_MAX_LENGTH,
  }
  return textBox(id, context, attributes, formatUsZip)
}

export const renderTextarea = ({ id, rows = 4, placeholder }: ElementOf<'textarea'>, context: RenderContext) =>
  bindText(h('textarea', { class: 'kivo-textarea', rows, placeholder }), id, context)

export const renderEmail = ({ id, placeholder }: ElementOf<'email'>, context: RenderContext) =>
  textBox(id, context, { type: 'email', placeholder })

/** Deleting never reshapes, or the mask's brackets could not be erased. */
export const renderPhone = ({ id, placeholder, format }: ElementOf<'phone'>, context: RenderContext) =>
  textBox(id, context, { type: 'tel', inputmode: 'tel', autocomplete: 'tel', placeholder }, (text, inputType) =>
    inputType.startsWith('delete') ? text : applyPhoneMask(text, format?.mask, format?.country),
  )

function numberIn({ value, valueAsNumber, validity }: HTMLInputElement): number | string {
  // The browser gives no value for "1-2". Taking that for an empty box would drop what the client typed.
  if (value === '') return validity.badInput ? NaN : ''
  // As a number, a member's id would lose its leading zeros or its last digits.
  return String(valueAsNumber) === value ? valueAsNumber : value
}

export function renderNumber({ id, placeholder, step = 0, validation }: ElementOf<'number'>, context: RenderContext) {
  const box = h('input', {
    type: 'number',
    class: 'kivo-input',
    placeholder,
    step: step > 0 ? step : 'any',
    inputmode: step > 0 && Number.isInteger(step) ? 'numeric' : 'decimal',
    min: validation?.min,
    max: validation?.max,
    value: numberOrNull(context.values[id]) ?? textOf(context.values[id]),
  })
  box.addEventListener('input', () => context.updateValue(id, numberIn(box)))
  // Over a focused box the wheel would change the number instead of scrolling the page. One that is read-only stays.
  box.addEventListener(
    'wheel',
    () => {
      box.readOnly = true
      setTimeout(() => (box.readOnly = false))
    },
    { passive: true },
  )
  return box
}

/** Date and time boxes can't show a placeholder, so an empty one poses as a text box until it has the focus. */
export function renderDateOrTime({ id, type, placeholder }: ElementOf<'date' | 'time'>, context: RenderContext) {
  const box = textBox(id, context, { type, placeholder })
  if (!placeholder?.trim()) return box

  function showPlaceholder() {
    if (!box.value) box.type = 'text'
  }
  showPlaceholder()
  box.addEventListener('blur', showPlaceholder)
  box.addEventListener('focus', () => {
    if (box.type === type) return
    box.type = type
    try {
      box.showPicker()
    } catch {
      // Not every browser has a picker, or opens it from here. The box can be typed into all the same.
    }
  })
  return box
}
