/*
 * Sums up in one sentence how much a practice has entered. Counts of zero are left out, and an
 * answer counts only if both its texts are filled; with no count left, the brackets say that
 * nothing is added yet.
 */
import type { PracticeKnowledge } from '#shared/practice/receptionist.ts'
import { textsIn } from '#shared/values/read.ts'
import { plural } from '#shared/values/words.ts'

import { practiceAnswers } from './practiceAnswers.ts'

export const KNOWS_TITLE = 'What Kivo knows'

export function practiceKnowledgeSummary({ services, insurance_accepted, faqs }: PracticeKnowledge): string {
  const counted: [number, string][] = [
    [textsIn(services).length, 'service'],
    [textsIn(insurance_accepted).length, 'insurer'],
    [practiceAnswers(faqs).length, 'answer'],
  ]
  const parts = counted.filter(([count]) => count > 0).map(([count, word]) => plural(count, word))
  return `Uses your practice’s knowledge (${parts.join(', ') || 'nothing added yet'})`
}
