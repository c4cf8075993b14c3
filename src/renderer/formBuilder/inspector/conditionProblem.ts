import { isComplete, valueKind } from '#renderer/formspec/edit/conditionEdits.ts'
import { elementOf } from '#renderer/formspec/edit/elements.ts'
import { elementTitle } from '#renderer/formspec/edit/elementTitle.ts'
import type { Condition, FormSpec } from '#shared/formspec/formSpec.ts'

interface ConditionProblem {
  text: string
  /** It can never hold; otherwise it is only unfinished. */
  broken: boolean
}

/** `word` is what the panel calls the element that the condition shows. */
export function conditionProblem(
  spec: FormSpec,
  condition: Condition,
  { isAbove, word }: { isAbove: boolean; word: string },
): ConditionProblem | null {
  const question = elementOf(spec, condition.field)
  if (!question)
    return { text: 'That question was removed. Choose another one or remove this condition.', broken: true }
  if (!isAbove) {
    const text = `“${elementTitle(question)}” comes after this ${word}, so its answer isn’t known yet. Choose a question above, or move this below it.`
    return { text, broken: true }
  }
  if (isComplete(spec, condition)) return null
  const kind = valueKind(question.type, condition.op)
  const ask =
    kind === 'number'
      ? 'Enter a number to compare with.'
      : kind === 'text'
        ? 'Enter the answer to look for.'
        : 'Choose an answer.'
  return { text: `${ask} Needed before publishing.`, broken: false }
}
