/*
 * Wraps the service's texting registration endpoints for one line and turns loosely shaped answers
 * into typed records. Most calls go through ask with a path, an error tag and an error builder,
 * and some add a usable check that says what the answer must contain. The opt-in preview calls the
 * request directly, because one of its failures is a normal result. No registration state is kept
 * here, so each call stands alone.
 */
import { asApiError, inWords } from '#main/core/api/bodyOrThrow.ts'
import { createAsk, type AskDeps } from '#main/core/api/createAsk.ts'
import { linePath } from '#main/core/api/paths.ts'
import type {
  CampaignState,
  ConsentFormFile,
  OptInPreview,
  TextingFee,
  TollFreeCheck,
  TollFreeVerificationRecord,
} from '#shared/lines/textingRegistration.ts'
import { numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import { tollFreeChecksOf, tollFreeVerificationOf } from './tollFreeRecords.ts'

/** Registering a number's texts with the phone companies: a campaign for local numbers, a check for toll-free ones. */
export function createTextingRegistration({ request, requireSession }: AskDeps) {
  const ask = createAsk({ request, requireSession })
  // The rest is appended as it is, so it brings its own slash or question mark: '/check' gives
  // '/toll-free-verification/check', and '?refresh=1' adds a query.
  const tollFree = (lineId: string, rest = '') => linePath(lineId, `/toll-free-verification${rest}`)

  /** A response of this kind is useless without a body. */
  const bodyOf = (path: string, tag: string, call = {}) =>
    ask(path, tag, asApiError, { ...call, usable: (data) => data !== null })

  async function getTextingFee(lineId: string): Promise<TextingFee> {
    // Compares with null and not for truthiness, so a fee of 0 cents counts as a valid answer.
    const usable = (data: unknown) => numberOrNull(recordOf(data).fee_cents) !== null
    const answer = recordOf(await ask(linePath(lineId, '/texting-fee'), 'texting_fee_failed', asApiError, { usable }))
    const { texting_available: available } = answer
    // texting_available is passed on only as a real boolean; left out, it means the service gave
    // no clear answer, which differs from false.
    return {
      fee_cents: numberOrNull(answer.fee_cents) ?? 0,
      ...(typeof available === 'boolean' ? { texting_available: available } : {}),
    }
  }

  /** Publishes nothing and costs nothing. */
  async function get10dlcOptInPreview(lineId: string): Promise<OptInPreview> {
    // Called here because this method bypasses ask, to which the other methods leave the session.
    await requireSession()
    const answer = await request(linePath(lineId, '/texting/10dlc-optin-preview'))
    // Must come before the outcome check below, which would turn the 404 into an error.
    if (answer.status === 404) return { kind: 'unsupported' }
    const preview = recordOf(answer.data)
    const { messageFlow, optinMessage, sample3 } = preview
    if (answer.outcome !== 'done' || typeof messageFlow !== 'string' || typeof optinMessage !== 'string') {
      // A successful answer without both texts is reported as 502, since its own status would read
      // as success; a failed one keeps its status.
      const status = answer.outcome === 'done' ? 502 : answer.status
      throw asApiError('10dlc_optin_preview_failed', { ...answer, status })
    }
    // Missing method and pageUrl become empty text, while a missing sample3 is left out, so
    // callers can tell that there is none.
    return {
      kind: 'server',
      messageFlow,
      optinMessage,
      method: textOf(preview.method),
      pageUrl: textOf(preview.pageUrl),
      ...(typeof sample3 === 'string' ? { sample3 } : {}),
    }
  }

  async function refresh10dlc(lineId: string, force?: boolean): Promise<CampaignState> {
    // Without force the call has no body at all, not `force: false`.
    const call = { method: 'POST', ...(force ? { body: { force: true } } : {}) }
    // The one call here that builds its errors with inWords instead of asApiError.
    const answer = recordOf(await ask(linePath(lineId, '/refresh-10dlc'), 'refresh_10dlc_failed', inWords, call))
    const message = textOrNull(answer.message)
    // The two flags default in opposite ways: ok is true unless the service says false, while
    // sms_enabled is false unless it says true. An empty answer therefore reads as ok, with no
    // status and texting off.
    return {
      ok: answer.ok !== false,
      campaign_status: textOrNull(answer.campaign_status),
      campaign_status_reason: textOrNull(answer.campaign_status_reason),
      campaign_status_reason_raw: textOrNull(answer.campaign_status_reason_raw),
      sms_enabled: answer.sms_enabled === true,
      ...(message ? { message } : {}),
    }
  }

  async function submit10dlc(lineId: string, campaignContent?: unknown, acceptFeeCents?: number) {
    // An agreed fee of 0 is sent as accept_fee_cents: 0, because fee tests for a number; an
    // undefined fee sends no such field. The body is an object even when both parts are absent.
    const body = { ...(campaignContent ? { campaignContent } : {}), ...fee(acceptFeeCents) }
    const call = { method: 'POST', body }
    const answer = recordOf(await ask(linePath(lineId, '/submit-10dlc'), '10dlc_submit_failed', asApiError, call))
    // already_submitted appears only when true, unlike the toll-free submission below, which
    // returns it as true or false.
    return {
      ok: answer.ok !== false,
      message: textOrNull(answer.message) ?? 'Submitted',
      ...(answer.already_submitted === true ? { already_submitted: true as const } : {}),
    }
  }

  async function getTollFreeVerification(lineId: string, refresh = false): Promise<TollFreeVerificationRecord> {
    // refresh travels in the query, as this request has no body.
    const path = tollFree(lineId, refresh ? '?refresh=1' : '')
    return tollFreeVerificationOf(await bodyOf(path, 'toll_free_verification_failed'))
  }

  async function submitTollFreeVerification(lineId: string, content: unknown, acceptFeeCents?: number) {
    const call = { method: 'POST', body: { content, ...fee(acceptFeeCents) } }
    // Goes through bodyOf, so an answer without a body is not usable here, whereas submit10dlc
    // fills in its defaults.
    const answer = recordOf(await bodyOf(tollFree(lineId), 'toll_free_submit_failed', call))
    return { already_submitted: answer.already_submitted === true, message: textOf(answer.message) }
  }

  async function checkTollFreeVerification(lineId: string, content: unknown): Promise<{ checks: TollFreeCheck[] }> {
    // The parser serves as the check too: null means unreadable, while an empty list of checks
    // would pass.
    const usable = (data: unknown) => tollFreeChecksOf(data) !== null
    const call = { method: 'POST', body: { content }, usable }
    const answer = await ask(tollFree(lineId, '/check'), 'toll_free_check_failed', asApiError, call)
    return { checks: tollFreeChecksOf(answer) ?? [] }
  }

  async function publishOptInPage(lineId: string, optInMethods: unknown, privacyPolicyUrl?: string | null) {
    // Null, undefined and an empty address all leave the field out, so the service is never sent a
    // blank policy address.
    const privacy = privacyPolicyUrl ? { privacy_policy_url: privacyPolicyUrl } : {}
    const body = { opt_in_methods: optInMethods, ...privacy }
    // The page's address is the whole result, so an answer without one is not usable.
    const usable = (data: unknown) => textOrNull(recordOf(data).url) !== null
    const call = { method: 'POST', body, usable }
    const answer = await ask(tollFree(lineId, '/opt-in-page'), 'opt_in_page_failed', asApiError, call)
    return { url: textOf(recordOf(answer).url) }
  }

  async function uploadConsentForm(lineId: string, { content_type, data_b64 }: ConsentFormFile): Promise<void> {
    const body = { content_type, data_b64, confirm_blank: true }
    // The answer's content is ignored, but bodyOf still requires that there is one.
    await bodyOf(tollFree(lineId, '/consent-form'), 'consent_form_upload_failed', { method: 'POST', body })
  }

  return {
    getTextingFee,
    get10dlcOptInPreview,
    refresh10dlc,
    submit10dlc,
    getTollFreeVerification,
    submitTollFreeVerification,
    checkTollFreeVerification,
    publishOptInPage,
    uploadConsentForm,
    // Uses ask directly, so an answer without a body is not ruled out as it is for the upload.
    deleteConsentForm: async (lineId: string): Promise<void> => {
      await ask(tollFree(lineId, '/consent-form'), 'consent_form_delete_failed', asApiError, { method: 'DELETE' })
    },
  }
}

/** The price that the person agreed to. */
const fee = (cents?: number) => (typeof cents === 'number' ? { accept_fee_cents: cents } : {})
