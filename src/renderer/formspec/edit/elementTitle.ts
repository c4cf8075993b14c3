/*
 * Names an element for the builder and finds its place among the questions. The name is the first
 * of label, text and title that isn't empty, or else the name of its kind.
 */
import { isQuestion, isRow, KIND_LABEL } from '#shared/formspec/elementTypes.ts'
import type { FormElement, FormSpec } from '#shared/formspec/formSpec.ts'
import { recordOf, textOf } from '#shared/values/read.ts'

import { richToPlain } from './richToPlain.ts'

/** What the builder calls an element. */
export function elementTitle(element: FormElement): string {
  const { label, text, title } = recordOf(element)
  // A paragraph holds rich text, so it is reduced to plain words with single spaces between them.
  const words = element.type === 'paragraph' ? richToPlain(textOf(text)).replace(/\s+/g, ' ') : textOf(text)
  const candidate = (textOf(label) || words || textOf(title)).trim()
  if (element.type === 'subscribe') {
    if (element.input === 'email') return 'Subscribe by email'
    if (element.input === 'phone') return 'Subscribe by text'
    // A label with a placeholder, such as `{practice}` in the starting text, gives way to a fixed
    // name.
    if (candidate.includes('{')) return 'Subscribe'
  }
  return candidate || (isRow(element) ? 'Row' : (KIND_LABEL[element.type] ?? 'Untitled'))
}

/** `index` counts from 1, and is 0 for an element that is no question. */
export function questionPosition(spec: FormSpec, id: string): { index: number; total: number } {
  const questions = spec.elements.filter(isQuestion)
  return { index: questions.findIndex((question) => question.id === id) + 1, total: questions.length }
}
