import { listOf, recordOf, textOf, textsIn } from '#shared/read.ts'
import type { PracticeAnswer } from '#shared/receptionist.ts'

/** How many answers the website chat offers as questions to tap. */
export const MAX_SUGGESTED = 3

export const practiceAnswers = (faqs: unknown): PracticeAnswer[] =>
  listOf(faqs).flatMap((entry) => {
    const { question, answer, suggest } = recordOf(entry)
    const texts = { question: textOf(question).trim(), answer: textOf(answer).trim() }
    return texts.question && texts.answer ? [{ ...texts, ...(suggest === true && { suggest }) }] : []
  })

/** The marked answers, or all of them while none is marked. */
export function suggestedQuestions(answers: readonly PracticeAnswer[]): PracticeAnswer[] {
  const marked = answers.filter(({ suggest }) => suggest)
  return (marked.length > 0 ? marked : answers).slice(0, MAX_SUGGESTED)
}

/** The questions offered in the website chat: its own list, or else those of the practice's answers. */
export function chatSuggestions(own: unknown, answers: readonly PracticeAnswer[]): string[] {
  const questions = textsIn(listOf(own).map((chip) => recordOf(chip).question))
    .map((question) => question.trim())
    .filter(Boolean)
  return questions.length > 0
    ? questions.slice(0, MAX_SUGGESTED)
    : suggestedQuestions(answers).map(({ question }) => question)
}
