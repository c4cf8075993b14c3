/*
 * Turns the stored lists into comma-separated text for editing and back again. Edits are found by
 * comparing the typed text with that of `textsOf`, so an untouched field adds no key to the
 * changes.
 */
import type { PracticeKnowledge } from '#shared/practice/receptionist.ts'
import { textOf, textsIn } from '#shared/values/read.ts'

/** The services card as typed. */
export interface ServiceTexts {
  services: string
  insurance: string
  other: string
}

const MAX_LIST = 50

/**
 * Empty pieces are dropped before the cut, so they take up none of the 50 places.
 */
export const parseList = (text: string): string[] =>
  text
    .split(',')
    .map((item) => item.trim())
    .filter(Boolean)
    .slice(0, MAX_LIST)

export const textsOf = ({ services, insurance_accepted, custom_info }: PracticeKnowledge): ServiceTexts => ({
  services: textsIn(services).join(', '),
  insurance: textsIn(insurance_accepted).join(', '),
  other: textOf(custom_info),
})

/** Only the fields that were edited. */
export const changesIn = (typed: ServiceTexts, stored: ServiceTexts): PracticeKnowledge => ({
  ...(typed.services !== stored.services && { services: parseList(typed.services) }),
  ...(typed.insurance !== stored.insurance && { insurance_accepted: parseList(typed.insurance) }),
  ...(typed.other !== stored.other && { custom_info: typed.other }),
})
