/*
 * Turns service answers about the email terms and the mailbox setup into small results: ok with
 * data, or a code. Both terms calls share one reader of status and body. Setup also weighs the
 * request's outcome, since a lost answer may hide a setup that went through. Failures other than
 * 'offline' are logged before they are returned.
 */
import type { LogEvent } from '#main/core/logEvent.ts'
import type { ApiRequest, ServiceAnswer } from '#main/core/signedInRequest.ts'
import { oneLine } from '#shared/email/email.ts'
import {
  SETUP_CODES,
  type EmailSetupAnswer,
  type EmailSetupCode,
  type EmailSetupInput,
  type EmailTermsAnswer,
  type EmailTermsVersions,
} from '#shared/email/emailSettings.ts'
import { errorIn, oneOf } from '#shared/values/read.ts'

import { setupDoneFrom, termsFrom } from './emailSettingsRecords.ts'

export interface EmailSetupDeps {
  request: ApiRequest
  info: LogEvent
}

const CODE_OF_STATUS: Partial<Record<number, EmailSetupCode>> = {
  401: 'signed_out',
  403: 'forbidden',
  404: 'off',
  429: 'RATE_LIMITED',
}

/**
 * A code from the service wins if it is in SETUP_CODES; otherwise the status decides. A 404 with
 * an unlisted code gives 'off', and a 500 gives 'failed'.
 */
const setupCodeOf = ({ status, data }: ServiceAnswer): EmailSetupCode =>
  oneOf(SETUP_CODES, errorIn(data).code) ?? CODE_OF_STATUS[status] ?? 'failed'

export function createEmailSetup({ request, info }: EmailSetupDeps) {
  function termsAnswer(answer: ServiceAnswer, event: string): EmailTermsAnswer {
    const { status, data } = answer
    if (status === 0) return { ok: false, code: 'offline' }
    // A status below 400 isn't enough: a body that termsFrom can't read is reported as
    // 'malformed'.
    const terms = status < 400 ? termsFrom(data) : null
    if (terms) return { ok: true, terms }
    const code = status < 400 ? 'malformed' : setupCodeOf(answer)
    info(event, { status, code })
    return { ok: false, code }
  }

  return {
    terms: async (): Promise<EmailTermsAnswer> => termsAnswer(await request('/email/terms'), 'email_terms_read_failed'),

    acceptTerms: async ({ terms_version, aup_version }: EmailTermsVersions): Promise<EmailTermsAnswer> => {
      const body = { terms_version, aup_version }
      return termsAnswer(await request('/email/terms/accept', { method: 'POST', body }), 'email_terms_accept_failed')
    },

    // A local_part of " Dana " is sent as "dana", while the display name keeps its capitals. A
    // retry must reuse its request_key, or the service can't match it to the first attempt.
    setup: async ({ local_part, display_name, request_key }: EmailSetupInput): Promise<EmailSetupAnswer> => {
      const answer = await request('/email/setup', {
        method: 'POST',
        body: { local_part: oneLine(local_part).trim().toLowerCase(), display_name: oneLine(display_name).trim() },
        headers: { 'X-Idempotency-Key': request_key },
        refusals: SETUP_CODES,
      })
      const { status, data, outcome } = answer
      // The service already answered this request key, and that answer was lost.
      const alreadyDone = errorIn(data).code === 'ALREADY_DONE'
      if (outcome === 'done' || alreadyDone) {
        const done = setupDoneFrom(data)
        info('email_setup_done', { status, created: done.created, name_held: done.name_held })
        return { ok: true, ...done }
      }
      // Status 0 alone doesn't prove that nothing happened, so only 'notSent' becomes 'offline'.
      // An unknown outcome keeps its own code.
      if (status === 0 && outcome === 'notSent') return { ok: false, code: 'offline' }
      const code = outcome === 'unknown' ? 'unknown' : setupCodeOf(answer)
      info('email_setup_failed', { status, code })
      return { ok: false, code }
    },
  }
}
