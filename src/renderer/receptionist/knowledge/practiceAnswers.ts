import type { PracticeAnswer } from '#shared/practice/receptionist.ts'
import { listOf, recordOf, textOf, textsIn } from '#shared/values/read.ts'

import { withAnswerAt } from './listEdits.ts'

/** How many answers the website chat offers as questions to tap. */
export const MAX_SUGGESTED = 3

export const practiceAnswers = (faqs: unknown): PracticeAnswer[] =>
  listOf(faqs).flatMap((entry) => {
    const { question, answer, suggest } = recordOf(entry)
    const texts = { question: textOf(question).trim(), answer: textOf(answer).trim() }
    return texts.question && texts.answer ? [{ ...texts, ...(suggest === true && { suggest }) }] : []
  })

/** The marked answers, or all of them while none is marked. */
function suggestedQuestions(answers: readonly PracticeAnswer[]): PracticeAnswer[] {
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

export const MAX_PRACTICE_ANSWERS = 20
export const SUGGEST_LIMIT = 'You can suggest up to 3. Turn one off first.'

const isFull = (answers: readonly PracticeAnswer[]) => answers.filter(({ suggest }) => suggest).length >= MAX_SUGGESTED

const withoutMark = ({ question, answer }: PracticeAnswer): PracticeAnswer => ({ question, answer })

/** Marks or unmarks an answer as a question that the website chat offers. */
export function toggleSuggest(
  answers: readonly PracticeAnswer[],
  index: number,
): { list: PracticeAnswer[] } | { error: string } {
  const chosen = answers[index]
  if (chosen && !chosen.suggest && isFull(answers)) return { error: SUGGEST_LIMIT }
  return {
    list: answers.map((answer) => {
      if (answer !== chosen) return answer
      return answer.suggest ? withoutMark(answer) : { ...answer, suggest: true }
    }),
  }
}

/** Puts a removed answer back. It keeps its mark only while there is room for it. */
export const restoreAnswer = (answers: readonly PracticeAnswer[], position: number, answer: PracticeAnswer) =>
  withAnswerAt(answers, position, isFull(answers) ? withoutMark(answer) : answer)

const SUGGEST_HELP = 'Up to 3 can show as suggestions when someone opens your website chat.'

export function suggestHelp(answers: readonly PracticeAnswer[]): string {
  if (answers.length === 0 || answers.some(({ suggest }) => suggest)) return SUGGEST_HELP
  const shown = Math.min(answers.length, MAX_SUGGESTED)
  return `${SUGGEST_HELP} None picked, so your first ${shown === 1 ? 'one shows' : `${shown} show`}.`
}

/** Some services save the answers but not which of them are suggested. */
export const suggestDropped = (sent: unknown, saved: unknown): boolean =>
  practiceAnswers(sent).some(({ suggest }) => suggest) &&
  listOf(saved).length > 0 &&
  !practiceAnswers(saved).some(({ suggest }) => suggest)
