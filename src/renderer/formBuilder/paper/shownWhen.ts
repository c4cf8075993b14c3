/*
 * Puts an element's visibility rule into words and sets the names of the elements it refers to in
 * curly quotes.
 */
import { ruleFields } from '#renderer/formspec/answers/conditions.ts'
import { describeVisibility } from '#renderer/formspec/answers/describeConditions.ts'
import { elementOf } from '#renderer/formspec/edit/elements.ts'
import type { FormElement, FormSpec } from '#shared/formspec/formSpec.ts'
import { recordOf, textOrNull } from '#shared/values/read.ts'

/** "Shown when “Do you smoke?” is Yes", or null for an element that always shows. */
export function shownWhen(spec: FormSpec, { visibility }: FormElement): string | null {
  let words = visibility ? describeVisibility(spec, visibility) : null
  // An element that is gone or has no name is skipped, and its words stay as described.
  for (const id of new Set(ruleFields(visibility))) {
    const { label, title, text } = recordOf(elementOf(spec, id))
    const name = (textOrNull(label) ?? textOrNull(title) ?? textOrNull(text))?.trim()
    // The spaces on both sides keep a name from matching inside a longer word: "Age" is left alone
    // in "Agenda".
    if (name) words = words?.split(` ${name} `).join(` “${name}” `) ?? null
  }
  return words
}
