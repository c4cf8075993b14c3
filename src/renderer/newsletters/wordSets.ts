import type { WordSet } from '#shared/newsletters/newsletters.ts'

/** The words that a practice reads with the home care words off. */
export const otherWordsOff = (own: WordSet | undefined): WordSet => (!own || own === 'home_care' ? 'general' : own)
