/*
 * Turns refused domain requests into codes, with one function for domains and one for sending the
 * steps. Both prefer the service's code, then go by the HTTP status and end at failed, and both
 * add a capped waiting time if the answer has one.
 */
import {
  DOMAINS_CODES,
  STEPS_SERVER_CODES,
  type DomainsCode,
  type DomainsFailure,
  type Failed,
  type NoteCode,
  type StepsCode,
} from '#shared/email/emailDomains.ts'
import { errorIn, numberOrNull, oneOf, recordOf, textOf } from '#shared/values/read.ts'

const CODE_OF_STATUS = {
  401: 'signed_out',
  403: 'forbidden',
  404: 'not_found',
  429: 'RATE_LIMITED',
} as const

const codeOfStatus = (status: number) => Object.entries(CODE_OF_STATUS).find(([key]) => Number(key) === status)?.[1]

const SERVER_NOTE_SENTENCE: Partial<Record<string, NoteCode>> = {
  'Keep the note to 280 characters.': 'note_too_long',
  'Leave links and email addresses out of the note.': 'note_link',
  'The note can only be plain text.': 'note_html',
}

function retryAfter(body: unknown, most: number): { retry_after?: number } {
  const seconds = numberOrNull(recordOf(errorIn(body).details).retry_after)
  // Rounding up keeps a retry from coming too early: 12.2 becomes 13. With a cap of 3600, 9000
  // becomes 3600, and zero or less is left out.
  return seconds !== null && seconds > 0 ? { retry_after: Math.min(Math.ceil(seconds), most) } : {}
}

export function domainsFailureOf(status: number, body: unknown): DomainsFailure {
  const own = oneOf(DOMAINS_CODES, errorIn(body).code)
  const code: DomainsCode = own === 'EMAIL_FORBIDDEN' ? 'forbidden' : (own ?? codeOfStatus(status) ?? 'failed')
  return { ok: false, code, ...retryAfter(body, 3600) }
}

export function stepsFailureOf(status: number, body: unknown): Failed<StepsCode> {
  const { code, message } = errorIn(body)
  const ofStatus = status === 422 ? 'INVALID_ADDRESS' : (codeOfStatus(status) ?? 'failed')
  // INVALID_NOTE covers several mistakes, so its sentence tells them apart; an unfamiliar sentence
  // becomes note_link.
  const known =
    code === 'INVALID_NOTE'
      ? (SERVER_NOTE_SENTENCE[textOf(message)] ?? 'note_link')
      : code === 'EMAIL_FORBIDDEN'
        ? 'forbidden'
        : oneOf(STEPS_SERVER_CODES, code)
  return { ok: false, code: known ?? ofStatus, ...retryAfter(body, 86_400) }
}
