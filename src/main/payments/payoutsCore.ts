/*
 * Carries out the payout and payout account calls. Each operation sends a request through the
 * shared payments call, turns the answer into a record with the readers from payoutRecords, and
 * returns either a result marked ok or a failure. Answers that arrive but can't be read become
 * refusals too. A single payout takes further calls, because its items name requests and not
 * clients. Account operations other than the plain status share their own refusal mapping, which
 * separates a write that may have happened from one that failed.
 */
import { dataOf, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import type {
  PaymentsFailure,
  PaymentsResult,
  PayoutAccountStatus,
  PayoutAccountView,
  PayoutList,
  PayoutRecord,
} from '#shared/practice/payments.ts'
import { isRecordObject, matching, recordOf } from '#shared/values/read.ts'

import type { PaymentsCall, PaymentsCallDeps } from './paymentsCall.ts'
import { ACCOUNT_REFUSALS, accountRefusalOf, failure, mapApiError } from './paymentsFailures.ts'
import { PAYMENTS_PAYOUT_ID_RE, PAYMENTS_PERSON_ID_RE } from './paymentsReaders.ts'
import { accountStatusOf, accountViewOf, createdStatusOf, payoutDetailOf, payoutsListOf } from './payoutRecords.ts'
import type { ProcessorLinks } from './processorLinks.ts'
import { requestPath } from './requestReadsCore.ts'
import { isReplay } from './requestWritesCore.ts'

const PAYOUTS = '/payments/payouts'
const ACCOUNT = '/payments/account'
/**
 * The most distinct requests looked up for one payout, which bounds the extra calls that a large
 * payout causes.
 */
const NAME_LOOKUP_MAX = 60
const NAME_LOOKUP_PARALLEL = 4

export interface PayoutsDeps extends PaymentsCallDeps {
  processor: Pick<ProcessorLinks, 'onboardingUrlOf'>
  openBrowser: (url: string) => Promise<string>
}

/** The money's way to the practice's bank. Nothing here changes bank details. */
export function createPayouts(deps: PayoutsDeps, payments: PaymentsCall) {
  const { info } = deps
  const { call, once, refuse, refuseHere } = payments

  async function payoutsList(cursor?: string): Promise<PaymentsResult<PayoutList>> {
    // The cursor is put into the query string as it stands, so it must match the payout id pattern
    // before a request is made.
    if (cursor !== undefined && !PAYMENTS_PAYOUT_ID_RE.test(cursor)) return failure('FAILED')
    const answer = await call(cursor === undefined ? PAYOUTS : `${PAYOUTS}?cursor=${cursor}`)
    if (answer.outcome !== 'done') return refuse('payouts_list', answer, PAYOUTS)
    const list = payoutsListOf(answer.data)
    return list ? { ok: true, ...list } : refuseHere('payouts_list')
  }

  // The answer must carry the id that was asked for. Otherwise null is returned, so that one
  // request's client isn't shown against another.
  async function personOf(requestId: string): Promise<string | null> {
    const { request } = recordOf(dataOf(await call(requestPath(requestId))))
    const { id, person_id } = recordOf(request)
    return id === requestId ? matching(person_id, PAYMENTS_PERSON_ID_RE) : null
  }

  /** The client of each request; the payout itself names none. */
  async function payoutNames(requestIds: string[]): Promise<Map<string, string>> {
    const people: [requestId: string, personId: string][] = []
    // Up to four lookups run at once, and the next group waits for the last: ten ids go as 4, 4
    // and 2.
    for (let at = 0; at < requestIds.length; at += NAME_LOOKUP_PARALLEL) {
      const group = requestIds.slice(at, at + NAME_LOOKUP_PARALLEL)
      const found = await Promise.all(group.map(async (id) => [id, await personOf(id)] as const))
      for (const [id, personId] of found) if (personId) people.push([id, personId])
    }
    // Several requests may share a client, so each person is looked up once.
    const ids = [...new Set(people.map(([, personId]) => personId))]
    // Names are an addition to the payout, not a condition for it. With no ids the lookup is
    // skipped, and a rejected or null lookup leaves an empty record.
    const names = (ids.length > 0 && (await deps.names(ids).catch(() => null))) || {}
    // A client found without a name maps to '', which payoutGet turns into null.
    return new Map(people.flatMap(([id, personId]) => [[id, names[personId] ?? '']]))
  }

  async function payoutGet(payoutId: string): Promise<PaymentsResult<{ payout: PayoutRecord }>> {
    if (!PAYMENTS_PAYOUT_ID_RE.test(payoutId)) return failure('NOT_ALLOWED')
    const answer = await call(`${PAYOUTS}/${payoutId}`)
    // Handled ahead of the general refusal, so that a payout that can't be found gives
    // NOT_ALLOWED, the same code as a malformed id.
    if (answer.status === 404) return refuseHere('payout_get', 'NOT_ALLOWED', { status: 404 })
    // The refusal is given the path with :id in place of the real payout id.
    if (answer.outcome !== 'done') return refuse('payout_get', answer, `${PAYOUTS}/:id`)
    const payout = payoutDetailOf(answer.data)
    // Covers two cases at once: an unreadable payout, whose id is undefined here, and an answer
    // about a different payout.
    if (payout?.id !== payoutId) return refuseHere('payout_get')
    const requestIds = [...new Set(payout.items.flatMap(({ request_id }) => request_id ?? []))]
    // Duplicates are removed before the cut, so the limit counts requests and not items. With 75
    // distinct requests, the items of the last 15 keep a null name.
    const names = await payoutNames(requestIds.slice(0, NAME_LOOKUP_MAX))
    const items = payout.items.map((item) => ({ ...item, person_name: names.get(item.request_id ?? '') || null }))
    return { ok: true, payout: { ...payout, items } }
  }

  async function accountStatus(): Promise<PaymentsResult<{ account: PayoutAccountStatus }>> {
    const answer = await call(ACCOUNT)
    if (answer.outcome !== 'done') return refuse('account_status', answer, ACCOUNT)
    const account = accountStatusOf(answer.data)
    return account ? { ok: true, account } : refuseHere('account_status', 'NOT_ALLOWED')
  }

  // Decides between a plain failure and UNKNOWN, which says a write may have taken effect. Reads,
  // and writes that are harmless to lose, pass isWrite as false and so never give UNKNOWN from the
  // checks here.
  function accountRefusal(op: string, answer: ServiceAnswer, path: string, isWrite = true): PaymentsFailure {
    const { status, outcome, data } = answer
    // Status 0 means there is no response to map. A write with an unknown outcome gives UNKNOWN;
    // everything else counts as OFFLINE.
    if (status === 0) {
      const code = isWrite && outcome === 'unknown' ? 'UNKNOWN' : 'OFFLINE'
      info('payments_call_failed', { op, code })
      return failure(code)
    }
    const mapped = accountRefusalOf(status, data, mapApiError(status, data, path))
    // Only the general FAILED is replaced. A more specific code already explains the refusal and
    // is worth more to the caller than UNKNOWN.
    const isUnknown = isWrite && outcome === 'unknown' && mapped.error.code === 'FAILED'
    const refused = isUnknown ? failure('UNKNOWN') : mapped
    info('payments_call_refused', { op, status, code: refused.error.code })
    return refused
  }

  async function accountGet(refresh = false): Promise<PaymentsResult<{ account: PayoutAccountView }>> {
    const answer = await call(refresh ? `${ACCOUNT}?refresh=1` : ACCOUNT)
    if (answer.outcome !== 'done') return accountRefusal('account_get', answer, ACCOUNT, false)
    // Unlike accountStatus, this goes through the view reader, which maps status words and adds
    // the notice and payout method fields.
    const account = accountViewOf(answer.data)
    return account ? { ok: true, account } : refuseHere('account_get', 'NOT_ALLOWED')
  }

  async function accountCreate(draftKey: string): Promise<PaymentsResult<Pick<PayoutAccountView, 'status'>>> {
    // The request goes through once, which supplies the body and the key for the header. That key
    // is what lets a repeated attempt be recognised, so it must be sent as given and not made
    // anew.
    const answer = await once(
      { op: 'account_create', target: 'account', content: null, draftKey },
      () => ({}),
      (body, key) =>
        call(ACCOUNT, {
          method: 'POST',
          body,
          headers: { 'X-Idempotency-Key': key },
          refusals: ACCOUNT_REFUSALS,
          // The same test as the one applied to the finished answer below: data without a readable
          // status is no use.
          usable: (data) => createdStatusOf(data) !== null,
        }),
    )
    if (isReplay(answer)) {
      // An earlier attempt made the account, and its answer was lost.
      const made = await accountGet()
      // A failure to read the account is returned as it is; otherwise only the status is passed
      // on, as after a fresh creation.
      return 'error' in made ? made : { ok: true, status: made.account.status }
    }
    // An answer that is done but has no readable status falls through to the refusal as well.
    const status = answer.outcome === 'done' ? createdStatusOf(answer.data) : null
    return status ? { ok: true, status } : accountRefusal('account_create', answer, ACCOUNT)
  }

  /** The link works once, and only in the browser. */
  async function accountOnboard(draftKey: string): Promise<PaymentsResult<{ opened: true }>> {
    const path = `${ACCOUNT}/onboarding-link`
    const headers = { 'X-Idempotency-Key': draftKey }
    const answer = await call(path, { method: 'POST', body: {}, headers, refusals: ACCOUNT_REFUSALS })
    // A link that never arrived does no harm, so a lost response counts as a plain failure.
    if (answer.outcome !== 'done') return accountRefusal('account_onboard', answer, path, false)
    // Gives back an address only if it is https, without credentials or a port, and on the
    // processor's domain or a subdomain of it. Otherwise nothing is opened.
    const url = deps.processor.onboardingUrlOf(recordOf(answer.data).url)
    if (!url) return refuseHere('account_onboard')
    // A rejected attempt is treated as 'blocked', and any word other than 'opened' is reported as
    // BROWSER_NOT_OPENED. The log gets that word, not the link.
    const opened = await deps.openBrowser(url).catch(() => 'blocked')
    info('payments_onboarding_opened', { opened })
    return opened === 'opened' ? { ok: true, opened: true } : failure('BROWSER_NOT_OPENED')
  }

  async function accountRemind(): Promise<PaymentsResult<{ sent: true }>> {
    const path = `${ACCOUNT}/remind-owner`
    const answer = await call(path, { method: 'POST', body: {}, refusals: ACCOUNT_REFUSALS, usable: isRecordObject })
    // Counts as a write, so a lost response can come back as UNKNOWN: the reminder may have gone
    // out.
    if (answer.outcome !== 'done') return accountRefusal('account_remind', answer, path)
    // A successful response isn't enough; the service must state sent as a literal true.
    return recordOf(answer.data).sent === true ? { ok: true, sent: true } : refuseHere('account_remind')
  }

  return { payoutsList, payoutGet, accountStatus, accountGet, accountCreate, accountOnboard, accountRemind }
}
