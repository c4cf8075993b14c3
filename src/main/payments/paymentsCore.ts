/*
 * Joins the payments operations of the main process into one object, built from the dependencies
 * passed in. A shared call object is made first; the reads, the writes and the payouts are built
 * on it, and the writes also get the reads. The operations written out here mostly follow one
 * path: check the input, make the call, read the answer with a record reader, then return either
 * an ok result or a failure with a code. Saving a PDF goes through the download dependency
 * instead, and copying a link uses only the links already held.
 */
import { succeeded } from '#main/core/api/succeeded.ts'
import type { startSaving } from '#main/core/desktop/startSaving.ts'
import { isPdf, type signedInDownload } from '#main/core/signedInDownload.ts'
import { dataOf } from '#main/core/signedInRequest.ts'
import {
  PAYMENTS_ACTIONS,
  type ConsentScript,
  type PaymentsCapability,
  type PaymentService,
  type PaymentsResult,
  type SendPlan,
} from '#shared/practice/payments.ts'
import { errorCodeIn, isRecordObject, listOf, matching, oneOf, RECORD_ID, recordOf } from '#shared/values/read.ts'

import { createPaymentsCall, unusable } from './paymentsCall.ts'
import { failure } from './paymentsFailures.ts'
import { timeTextOrNull } from './paymentsReaders.ts'
import { capabilityOf, consentScriptOf } from './paymentsRecords.ts'
import { createPayouts, type PayoutsDeps } from './payoutsCore.ts'
import type { ProcessorLinks } from './processorLinks.ts'
import { normalisePhone } from './requestBodies.ts'
import { createRequestReads, requestPath, type RequestReadsDeps } from './requestReadsCore.ts'
import { sendPlanOf, serviceFromApi } from './requestRecords.ts'
import { createRequestWrites, type RequestWritesDeps } from './requestWritesCore.ts'

/**
 * Codes that may be passed on to the caller as they stand. The list is used twice: it goes along
 * with the call as its refusals, and it filters the code in the answer, so that a code outside it
 * gives way to one chosen by status.
 */
const ASK_REFUSALS = [
  'OPTED_OUT',
  'CONSENT_RECORDED',
  'ASKED_RECENTLY',
  'CHANNEL_PREF',
  'LINE_CANT_TEXT',
  'RATE_LIMITED',
] as const

export interface PaymentsCoreDeps extends RequestReadsDeps, RequestWritesDeps, PayoutsDeps {
  /**
   * The writes' own links are widened by a lookup, which copyLink needs. Null means that no link
   * is held for the request.
   */
  links: RequestWritesDeps['links'] & { get: (requestId: string) => string | null }
  processor: ProcessorLinks
  /** Copies what mustn't stay on the clipboard. */
  copy: (text: string) => Promise<void>
  download: typeof signedInDownload
  startSaving: typeof startSaving
  /**
   * Gives the day that ends up in the name of a saved PDF.
   */
  today: () => Promise<string>
}

export function createPaymentsCore(deps: PaymentsCoreDeps) {
  const { info } = deps
  const payments = createPaymentsCall(deps)
  const { call, refuse, refuseHere, cached } = payments
  const reads = createRequestReads(deps, payments)
  // Both names are taken out so that spreading requestReads below doesn't put them on the public
  // object. The writes still get the whole reads object, and openInStripe uses read.
  const { read, noted: _noted, ...requestReads } = reads

  async function capability(): Promise<PaymentsResult<{ payments: PaymentsCapability }>> {
    const path = '/capabilities'
    const answer = await call(path)
    const data = dataOf(answer)
    if (!isRecordObject(data)) {
      // This runs for a 401 too, although its result is then replaced by a plain FAILED.
      const refused = await refuse('capability', answer, path)
      // A sign-in that ended, or hasn't quite begun, says nothing about what the person may do.
      return answer.status === 401 ? failure('FAILED') : refused
    }
    const known = capabilityOf(data.payments)
    // The order comes from PAYMENTS_ACTIONS and not from the answer, so equal rights give equal
    // text. If the list were a, b, c and only a and c were allowed, the fingerprint would be
    // "a,c"; with nothing allowed it is empty.
    const fingerprint = PAYMENTS_ACTIONS.filter((action) => known.actions[action]).join(',')
    // Awaited so that the cache step has ended before the caller gets the new rights.
    await cached('role', (cache) => cache.role(fingerprint))
    return { ok: true, payments: known }
  }

  async function services(): Promise<PaymentsResult<{ services: PaymentService[] }>> {
    const path = '/payments/services'
    const answer = await call(path)
    if (answer.outcome !== 'done') return refuse('services', answer, path)
    // The list may come bare or under "services". An entry that can't be read turns into an empty
    // array and so drops out: of three services with one unreadable, two are returned.
    const listed = Array.isArray(answer.data) ? answer.data : listOf(recordOf(answer.data).services)
    return { ok: true, services: listed.flatMap((service) => serviceFromApi(service) ?? []) }
  }

  async function sendPlan(lineId: string, phone: string): Promise<PaymentsResult<{ plan: SendPlan }>> {
    const number = normalisePhone(phone)
    // Both checks stand before the call, so a number that can't be normalised or a malformed line
    // id causes no request.
    if (!number || !RECORD_ID.test(lineId)) return failure('FAILED')
    const path = '/payments/send-plan'
    const answer = await call(path, { method: 'POST', body: { channel: 'text', phone: number, line_id: lineId } })
    // Whether a plan could be read decides the result, not the outcome of the call. An answer that
    // arrived without a readable plan therefore ends as a refusal too.
    const plan = sendPlanOf(dataOf(answer))
    return plan ? { ok: true, plan } : refuse('send_plan', unusable(answer), path)
  }

  async function copyLink(requestId: string): Promise<PaymentsResult<{ copied: boolean }>> {
    const link = deps.links.get(requestId)
    // A rejected copy becomes false here instead of being thrown.
    const copied =
      link !== null &&
      (await deps.copy(link).then(
        () => true,
        () => false,
      ))
    info('payments_copy_link', { request_id: requestId, copied })
    // No link and a failed copy end differently: without a link the result is ok with copied
    // false, while a link that couldn't be copied gives FAILED.
    return link && !copied ? failure('FAILED') : { ok: true, copied }
  }

  // Makes the save operation for one kind of PDF. With op "receipt_pdf" and file "receipt.pdf",
  // the path is the request's own path plus "/receipt.pdf" and the event is
  // "payments_receipt_pdf".
  const savePdf =
    (op: string, file: string, title: string, name: string) =>
    async (requestId: string): Promise<PaymentsResult<{ saved: boolean }>> => {
      if (!(await deps.signedIn())) return failure('NOT_ALLOWED')
      const path = `${requestPath(requestId)}/${file}`
      // Begun before the download but finished after the checks. Each refusal below returns
      // without calling save, so a failed download leads to no file.
      const save = deps.startSaving()
      const pdf = await deps.download(path, 'application/pdf')
      const { status, data } = pdf
      // Status 0 stands for a request without an answer, so it is reported as not sent and not as
      // a refusal.
      if (status === 0) return refuse(op, { status, outcome: 'notSent', data }, path)
      if (!succeeded(pdf)) return refuse(op, { status, outcome: 'refused', data }, path, { requestId })
      // A success status alone isn't enough: without this check, some other body would be saved
      // under a .pdf name. It is reported as a 502, and the body is dropped.
      if (!isPdf(pdf)) return refuse(op, { status: 502, outcome: 'refused', data: null }, path, { requestId })
      const answer = await save({ title, name: `${name} ${await deps.today()}.pdf`, isNeutral: true, bytes: pdf.bytes })
      // A failed save throws, unlike the refusals above, which are returned. An answer with
      // neither an error nor a path is ok with saved false.
      if ('error' in answer) throw new Error(answer.error)
      const saved = 'path' in answer
      info(`payments_${op}`, { request_id: requestId, saved })
      return { ok: true, saved }
    }

  async function openInStripe(requestId: string): Promise<PaymentsResult<{ opened: boolean }>> {
    // The request is read first, and a failed read is returned as it is, so no browser opens for
    // it.
    const answer = await read(requestId, 'open_in_stripe')
    if ('error' in answer) return answer
    const { dispute } = recordOf(answer.raw)
    const { processor } = deps
    // With a dispute, its own page is opened if the address passes stripeDashboardUrl, otherwise
    // the general disputes page; without one, the payments page. The address in the answer must
    // not reach the browser by any way round that check.
    const url = isRecordObject(dispute)
      ? (processor.stripeDashboardUrl(dispute.dashboard_url) ?? processor.disputes)
      : processor.payments
    // A rejected open counts as "blocked", which gives an ok result with opened false.
    const opened = await deps.openBrowser(url).catch(() => 'blocked')
    info('payments_open_in_stripe', { request_id: requestId, opened })
    return { ok: true, opened: opened === 'opened' }
  }

  async function consentScript(): Promise<PaymentsResult<{ script: ConsentScript }>> {
    const path = '/contacts/texting-consent/script'
    const answer = await call(path)
    if (answer.outcome !== 'done') return refuse('consent_script', answer, path)
    const script = consentScriptOf(answer.data)
    // The call itself succeeded here, so an unreadable script goes to refuseHere and not to
    // refuse, which takes the answer and path of a refused call.
    return script ? { ok: true, script } : refuseHere('consent_script')
  }

  /** Has the service text its consent question to the client. "UNKNOWN" means that the text may have gone out. */
  async function askTextingConsent(
    line_id: string,
    phone: string,
  ): Promise<PaymentsResult<{ expires_at: string | null }>> {
    const number = normalisePhone(phone)
    if (!number || !matching(line_id, RECORD_ID)) return failure('FAILED')
    const options = { method: 'POST', body: { line_id, phone: number }, refusals: ASK_REFUSALS } as const
    const answer = await call('/contacts/texting-consent/ask', options)
    const { status, outcome, data } = answer
    if (outcome === 'done') {
      info('texting_consent_asked', { line_id })
      // A missing or unreadable time becomes null, and the question still counts as asked.
      return { ok: true, expires_at: timeTextOrNull(recordOf(data).expires_at) }
    }
    // The order matters: an unknown outcome wins over whatever code the body holds, then comes a
    // listed code, then the status. A refused 409 with OPTED_OUT gives OPTED_OUT, a refused 403
    // with an unlisted code gives NOT_ALLOWED.
    const code = outcome === 'unknown' ? 'UNKNOWN' : (oneOf(ASK_REFUSALS, errorCodeIn(data)) ?? askCodeOf(status))
    info(status === 0 ? 'payments_call_failed' : 'payments_call_refused', {
      op: 'ask_texting_consent',
      status,
      code,
      line_id,
    })
    return failure(code)
  }

  // In these spreads a later member replaces an earlier one of the same name, so names must stay
  // distinct across reads, writes and payouts.
  return {
    capability,
    services,
    ...requestReads,
    sendPlan,
    ...createRequestWrites(deps, payments, reads),
    copyLink,
    receiptPdf: savePdf('receipt_pdf', 'receipt.pdf', 'Save receipt', 'Receipt'),
    evidencePdf: savePdf('evidence_pdf', 'evidence.pdf', 'Save payment evidence', 'Payment evidence'),
    openInStripe,
    consentScript,
    askTextingConsent,
    ...createPayouts(deps, payments),
  }
}

/**
 * Unlike byStatus, which can read a 404 as Payments being off, this counts it as NOT_ALLOWED
 * whatever the path.
 */
function askCodeOf(status: number): string {
  if (status === 0) return 'OFFLINE'
  if (status === 429) return 'RATE_LIMITED'
  return [401, 403, 404].includes(status) ? 'NOT_ALLOWED' : 'FAILED'
}
