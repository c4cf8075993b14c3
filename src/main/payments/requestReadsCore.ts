/*
 * Fetches payment requests from the service and falls back to an offline copy when the first page
 * can't be reached. A page passes through the record readers, the name lookup and the cache before
 * the caller gets it. Search reads one page for each matched person and merges them, while single
 * reads share their naming and caching step with the write operations. An epoch guard is taken
 * before the first call, so an answer that arrives after the session has changed isn't handed out.
 */
import { idInPath } from '#main/core/api/paths.ts'
import { dataOf } from '#main/core/signedInRequest.ts'
import {
  PAYMENTS_TABS,
  type PaymentRequestPage,
  type PaymentRequestRow,
  type PaymentsFailure,
  type PaymentsListQuery,
  type PaymentsResult,
  type PaymentsSearchAnswer,
  type PaymentsSearchQuery,
  type PaymentsTab,
} from '#shared/practice/payments.ts'
import { isRecordObject, listOf, matching, oneOf, recordOf } from '#shared/values/read.ts'

import type { PaymentsCacheHit, ReconcileWindow } from './paymentsCacheStore.ts'
import type { PaymentsCall, PaymentsCallDeps } from './paymentsCall.ts'
import { failure } from './paymentsFailures.ts'
import { isoOrNull, PAYMENTS_PERSON_ID_RE, textUpTo } from './paymentsReaders.ts'
import { isUnfilteredList, listQueryString } from './requestBodies.ts'
import { requestFromApi, requestsFrom } from './requestRecords.ts'

const REQUESTS = '/payments/requests'
const PAYMENTS_SEARCH_MAX_PEOPLE = 20
const SEARCHES_AT_ONCE = 5
const MOST_PER_PERSON = 100

export const requestPath = (requestId: string) => `${REQUESTS}/${idInPath(requestId)}`

export interface RequestReadsDeps extends PaymentsCallDeps {
  /** The ids of contacts whose names match, best first. */
  matchPeople: (text: string, max: number) => Promise<string[]>
}

/**
 * Date.parse gives NaN for a missing or unreadable date, which would spoil the sorting. It becomes
 * 0 here, so such rows sort as 1970 and come last.
 */
const timeOf = ({ created_at }: PaymentRequestRow) => Date.parse(created_at ?? '') || 0
/**
 * Equal times give 0, and the id then decides, so the order doesn't depend on whose page was
 * merged first.
 */
const newestFirst = (one: PaymentRequestRow, other: PaymentRequestRow) =>
  timeOf(other) - timeOf(one) || (one.id < other.id ? 1 : -1)

/**
 * Describes the stretch of a tab that one page covers. The ids include the recently expired rows
 * but the dates don't, and rows without a usable date are skipped, so createdAt can be shorter
 * than returned.
 */
function windowOf(page: PaymentRequestPage, cursor: string | undefined): ReconcileWindow {
  return {
    tab: page.tab,
    order: page.order,
    firstPage: cursor === undefined,
    lastPage: page.next_cursor === null,
    returned: [...page.rows, ...(page.expired_recent ?? [])].map(({ id }) => id),
    createdAt: page.rows.flatMap(({ created_at }) => isoOrNull(created_at) ?? []),
    expiredKnown: page.tab === 'waiting' && cursor === undefined && page.expired_recent !== undefined,
  }
}

export function createRequestReads(deps: RequestReadsDeps, payments: PaymentsCall) {
  const { info, epochGuard, cache } = deps
  const { call, refuse, cached, withNames } = payments

  async function readPage(query: PaymentsListQuery, cursor?: string): Promise<PaymentsResult<PaymentRequestPage>> {
    const isCurrent = epochGuard()
    const answer = await call(REQUESTS + listQueryString(query, cursor))
    const data = dataOf(answer)
    if (!isRecordObject(data)) {
      // A 403 or 404 on the list itself empties the offline copy before the failure is reported.
      if (answer.status === 403 || answer.status === 404) await cached('forget_all', ({ forgetAll }) => forgetAll())
      const failed = await refuse(cursor === undefined ? 'list' : 'list_more', answer, REQUESTS)
      return cursor === undefined ? fromCache(query, failed, isCurrent) : failed
    }
    const given = requestsFrom(data.rows)
    // Both lists are named in one go and cut apart again at given.length, so withNames has to keep
    // order and length. With 3 rows and 2 expired ones, entries 0 to 2 are the rows and 3 to 4 the
    // expired.
    const named = await withNames([...given, ...requestsFrom(data.expired_recent)])
    const page: PaymentRequestPage = {
      tab: oneOf(PAYMENTS_TABS, data.tab) ?? 'waiting',
      order: data.order === 'date' ? 'date' : 'need',
      rows: named.slice(0, given.length),
      next_cursor: textUpTo(data.next_cursor, 512),
      ...(Array.isArray(data.expired_recent) && { expired_recent: named.slice(given.length) }),
    }
    // A row that couldn't be read is missing here, but the service still has it.
    const isWhole = given.length === listOf(data.rows).length
    // A window goes to the store only when no row was lost in reading, no filter was set and the
    // service answered for the tab that was asked for. Otherwise absence from the page says
    // nothing about a request, and only the rows are stored.
    const tellsOfGone = isWhole && isUnfilteredList(query) && page.tab === (query.tab ?? 'waiting')
    await cached('store', ({ store }) => store(named, isCurrent, tellsOfGone ? windowOf(page, cursor) : undefined))
    return isCurrent() ? { ok: true, ...page } : failure('NOT_ALLOWED')
  }

  /** Offline, the first page of a whole tab is the last one known. */
  async function fromCache(
    query: PaymentsListQuery,
    failed: PaymentsFailure,
    isCurrent: () => boolean,
  ): Promise<PaymentsResult<PaymentRequestPage>> {
    // Other failures, such as a refusal, must reach the caller and not be hidden behind old rows.
    if (failed.error.code !== 'OFFLINE' || !isUnfilteredList(query)) return failed
    const tab: PaymentsTab = query.tab ?? 'waiting'
    let hit: PaymentsCacheHit | null
    try {
      hit = await cache.read(tab)
    } catch {
      info('payments_cache_failed', { op: 'read' })
      return failed
    }
    // The session may have changed while the cache was being read, so the guard is asked again.
    if (!hit || !isCurrent()) return failed
    const { rows, expired_recent, cached_at } = hit
    info('payments_list_cached', { rows: rows.length + expired_recent.length })
    return {
      ok: true,
      tab,
      order: 'date',
      rows,
      next_cursor: null,
      ...(tab === 'waiting' && { expired_recent }),
      cached_at,
    }
  }

  async function search(text: string, query: PaymentsSearchQuery = {}): Promise<PaymentsResult<PaymentsSearchAnswer>> {
    // One more than the limit is asked for, to learn whether there are further matches: 21
    // different valid ids give 20 people and capped true. A failed lookup counts as no match.
    const found = await deps.matchPeople(text, PAYMENTS_SEARCH_MAX_PEOPLE + 1).catch(() => [])
    const ids = [...new Set(found.filter((id) => matching(id, PAYMENTS_PERSON_ID_RE)))]
    const capped = ids.length > PAYMENTS_SEARCH_MAX_PEOPLE
    const people = ids.slice(0, PAYMENTS_SEARCH_MAX_PEOPLE)
    info('payments_search', { people: people.length, capped })

    const rows = new Map<string, PaymentRequestRow>()
    // Twenty people take four rounds, starting at 0, 5, 10 and 15. Only the first page of up to
    // 100 requests is read for each person.
    for (let at = 0; at < people.length; at += SEARCHES_AT_ONCE) {
      const pages = await Promise.all(
        people
          .slice(at, at + SEARCHES_AT_ONCE)
          .map((personId) => readPage({ ...query, personId, limit: MOST_PER_PERSON })),
      )
      for (const page of pages) {
        // One failed page fails the whole search, since a partial result would look complete.
        if ('error' in page) return page
        for (const row of [...page.rows, ...(page.expired_recent ?? [])]) if (!rows.has(row.id)) rows.set(row.id, row)
      }
    }
    return { ok: true, rows: [...rows.values()].toSorted(newestFirst), matched_people: people.length, capped }
  }

  /** Names a request and keeps its offline copy. Null when the session has changed meanwhile. */
  async function noted(row: PaymentRequestRow, requestId: string, isCurrent: () => boolean) {
    const [request = row] = await withNames([row])
    // An answer about another request than the one asked for isn't cached.
    if (request.id === requestId) await cached('store', ({ store }) => store([request], isCurrent))
    return isCurrent() ? request : null
  }

  /** Also for other operations, which the log then names. */
  async function read(requestId: string, op = 'get') {
    const isCurrent = epochGuard()
    const path = requestPath(requestId)
    const answer = await call(path)
    const data = recordOf(dataOf(answer))
    const row = requestFromApi(data.request)
    // A failed call and an answer without a readable request both end here.
    if (!row) return refuse(op, answer, path, { requestId })
    const request = await noted(row, requestId, isCurrent)
    if (!request) return failure('NOT_ALLOWED')
    return { ok: true as const, request, timeline: listOf(data.timeline).filter(isRecordObject), raw: data.request }
  }

  async function get(requestId: string) {
    const answer = await read(requestId)
    if ('error' in answer) return answer
    // The raw request still has the fields that requestFromApi leaves out, so it is taken off
    // before the answer goes to callers of get.
    const { raw: _raw, ...given } = answer
    return given
  }

  return {
    list: (query: PaymentsListQuery = {}) => readPage(query),
    listMore: (query: PaymentsListQuery, cursor: string) => readPage(query, cursor),
    search,
    get,
    read,
    noted,
  }
}

export type RequestReads = ReturnType<typeof createRequestReads>
