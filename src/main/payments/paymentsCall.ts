import type { LogEvent } from '#main/core/logEvent.ts'
import type { ApiRequest, ServiceAnswer, ServiceCall } from '#main/core/signedInRequest.ts'
import type { createUnsettled } from '#main/core/unsettledCore.ts'
import type { PaymentRequestRow, PaymentsFailure, PaymentsTab } from '#shared/practice/payments.ts'
import { matching, recordOf, textOrNull } from '#shared/values/read.ts'

import type { PaymentsCacheHit, ReconcileWindow } from './paymentsCacheStore.ts'
import { failure, ID_ROUTE, mapApiError, PAYMENTS_REFUSALS } from './paymentsFailures.ts'
import { PAYMENTS_PERSON_ID_RE } from './paymentsReaders.ts'

export interface PaymentsCache {
  /** Nothing is written once `isCurrent` is false: the rows are another practice's then. */
  store: (rows: readonly unknown[], isCurrent: () => boolean, page?: ReconcileWindow) => Promise<void>
  forget: (requestId: string) => Promise<void>
  forgetAll: () => Promise<void>
  role: (fingerprint: string) => Promise<void>
  read: (tab: PaymentsTab) => Promise<PaymentsCacheHit | null>
}

export interface PaymentsCallDeps {
  request: ApiRequest
  /** Whether there is a session with a practice, and a device identity for it. */
  signedIn: () => Promise<boolean>
  epochGuard: () => () => boolean
  unsettled: Pick<ReturnType<typeof createUnsettled>, 'send'>
  /** The names of the contacts that this computer knows; null while it can't read them. */
  names: (personIds: string[]) => Promise<Record<string, string> | null>
  cache: PaymentsCache
  info: LogEvent
}

export interface PaymentsIntent {
  /** How the log names the operation. */
  op: string
  target: string
  content: unknown
  draftKey: string
}

const NOT_SIGNED_IN: ServiceAnswer = { status: 401, outcome: 'refused', data: null }

/** What all payments operations share. A log entry has codes, ids and counts, never a name, number, link or note. */
export function createPaymentsCall(deps: PaymentsCallDeps) {
  const { info } = deps

  /** An answer that comes after the session has changed counts as none of this session's. */
  async function call(path: string, options: ServiceCall = {}): Promise<ServiceAnswer> {
    const isCurrent = deps.epochGuard()
    if (!(await deps.signedIn())) return NOT_SIGNED_IN
    const answer = await deps.request(path, { refusals: PAYMENTS_REFUSALS, ...options })
    return isCurrent() ? answer : NOT_SIGNED_IN
  }

  /** Until its outcome is known, a repeated request reuses the first attempt's idempotency key and body. */
  function once<Body>(
    { op, target, content, draftKey }: PaymentsIntent,
    build: () => Body | Promise<Body>,
    send: (body: Body, key: string) => Promise<ServiceAnswer>,
  ): Promise<ServiceAnswer> {
    return deps.unsettled.send(
      { operation: `payments_${op}`, target, content, id: draftKey, outlivesRestart: true },
      async (id) => ({ key: id, body: await build() }),
      ({ body: { key, body } }) => send(body, key),
    )
  }

  const post =
    (path: string, method = 'POST') =>
    (body: unknown, key: string) =>
      call(path, { method, body, headers: { 'X-Idempotency-Key': key } })

  function failureOf({ status, outcome, data }: ServiceAnswer, path: string, isWrite: boolean): PaymentsFailure {
    const mapped = status === 0 ? failure('OFFLINE') : mapApiError(status, data, path)
    // "Slow" is as honest; "offline" or "failed" would be a guess.
    return isWrite && outcome === 'unknown' && mapped.error.code !== 'STRIPE_SLOW' ? failure('UNKNOWN') : mapped
  }

  async function refuse(
    op: string,
    answer: ServiceAnswer,
    path: string,
    { requestId = null, isWrite = false }: { requestId?: string | null; isWrite?: boolean } = {},
  ): Promise<PaymentsFailure> {
    const { status } = answer
    const failed = failureOf(answer, path, isWrite)
    const { code } = failed.error
    if (status === 0) info('payments_call_failed', { op, code })
    else info('payments_call_refused', { op, status, code, request_id: requestId })
    if ((status === 403 || status === 404) && requestId && ID_ROUTE.test(path))
      await cached('forget', (cache) => cache.forget(requestId))
    return failed
  }

  /** For what Kivo itself decides against. */
  function refuseHere(op: string, code = 'FAILED', meta: Record<string, unknown> = {}): PaymentsFailure {
    info('payments_call_refused', { op, code, ...meta })
    return failure(code)
  }

  async function cached(op: string, work: (cache: PaymentsCache) => Promise<void>): Promise<void> {
    await work(deps.cache).catch(() => info('payments_cache_failed', { op }))
  }

  async function withNames(rows: PaymentRequestRow[]): Promise<PaymentRequestRow[]> {
    const ids = new Set(rows.flatMap(({ person_id }) => matching(person_id, PAYMENTS_PERSON_ID_RE) ?? []))
    const names = ids.size > 0 ? await deps.names([...ids]).catch(() => null) : {}
    if (!names) return rows.map(({ person_name: _unknown, ...row }) => row)
    const nameOf = (id: string | null) => (id && Object.hasOwn(names, id) ? textOrNull(recordOf(names)[id]) : null)
    return rows.map((row) => ({ ...row, person_name: nameOf(row.person_id) }))
  }

  return { call, once, post, refuse, refuseHere, cached, withNames }
}

export type PaymentsCall = ReturnType<typeof createPaymentsCall>

/** For an answer that should have had a certain shape. */
export const unusable = (answer: ServiceAnswer): ServiceAnswer =>
  answer.outcome === 'done' ? { ...answer, status: 502, data: null } : answer
