import { SAMPLE_CLIENT } from '#shared/email/email.ts'
import { fillPlaceholders } from '#shared/practice/placeholders.ts'

/** As a client sees it. Names never go in a subject. */
export const previewSubject = (subject: string, practice: string): string =>
  fillPlaceholders(subject, { first_name: '', practice })
    .replace(/\s{2,}/g, ' ')
    .trim()

export const previewMessage = (message: string, practice: string): string =>
  fillPlaceholders(message, { first_name: SAMPLE_CLIENT.firstName, practice })
