import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { LineFaq } from '#shared/practice/receptionist.ts'
import { plural } from '#shared/values/words.ts'

/** The answers that only callers to this line hear. Null for someone who may not see them. */
export const useLineAnswers = (lineId: string) =>
  useLoad({ key: ['receptionist', 'answers', lineId], load: () => window.kivo.aiPanel.faqs(lineId) })

/** Null while there is no list. */
export function lineAnswersSummary(answers: readonly LineFaq[] | null | undefined): string | null {
  if (!answers) return null
  const [first, ...others] = answers
  if (!first) return 'None yet'
  return `${plural(answers.length, 'answer')} · ${first.question}${others.length > 0 ? '…' : ''}`
}
