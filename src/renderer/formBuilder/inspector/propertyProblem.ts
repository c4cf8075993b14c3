import { richToPlain } from '#renderer/formspec/edit/richToPlain.ts'
import type { FormElement } from '#shared/formspec/formSpec.ts'

import { hasTextRules, lengthProblem, maskProblem, patternProblem, rangeProblem } from './answerRules.ts'
import { videoLinkProblem } from './booking/bookingProperties.ts'

export const EMPTY_TEXT = 'Add some text, or delete this block.'

/** What keeps the element's properties from being published. */
export function propertyProblem(element: FormElement): string | null {
  if (hasTextRules(element)) return lengthProblem(element.validation) ?? patternProblem(element.validation?.pattern)
  if (element.type === 'number') return rangeProblem(element.validation, element.step)
  if (element.type === 'phone') return maskProblem(element.format?.mask)
  if (element.type === 'scheduling') return videoLinkProblem(element.scheduling_config)
  return element.type === 'paragraph' && !richToPlain(element.text) ? EMPTY_TEXT : null
}
