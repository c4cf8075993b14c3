/*
 * Loads one tab's requests page by page, joins the search to it, and keeps both current as
 * requests change. The list lives in the query cache under the tab and filters. Changes reach it
 * in two ways: show writes a known record into the list and the search results, while a push from
 * the main process either rereads one request or reloads the list. The cache keys and the offline
 * mark are shared by these paths.
 */
import { useEffect, useEffectEvent, useRef } from 'react'

import { queryClient } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { askPayments, isOfflineCode, readPayments } from '#renderer/payments/paymentCalls.ts'
import type { PaymentRequestRow, PaymentsChange, PaymentsFilters, PaymentsTab } from '#shared/practice/payments.ts'
import { useNow } from '#ui/useNow.ts'

import { appendPage, filterKey, replaceRow, withChanged, type LoadedRequests } from './requestLists.ts'
import { useRequestSearch } from './useRequestSearch.ts'

const PAGE_SIZE = 100
const PUSH_DELAY_MS = 400

/** One tab with its filters, the search in it, and how both follow what happens at the service. */
export function useRequests(tab: PaymentsTab, filters: PaymentsFilters, searched: string) {
  const listKey = filterKey(tab, filters)
  const key = ['payments', 'requests', listKey] as const
  const query = { tab, ...filters, limit: PAGE_SIZE }
  const list = useLoad({ key, load: readFirstPage, live: { pollMs: false } })
  const search = useRequestSearch(searched, tab, filters)
  const { data, error } = list

  async function readFirstPage(): Promise<LoadedRequests> {
    const {
      rows,
      expired_recent = [],
      next_cursor,
      cached_at,
    } = await readPayments(() => window.kivo.payments.list(query))
    const kept = queryClient.getQueryData<LoadedRequests>(key)
    // A cached answer no newer than the list at hand would throw away later pages and changes
    // already shown, so that list stays and is just marked offline.
    if (cached_at !== undefined && kept && kept.asOf >= cached_at) return { ...kept, offline: true }
    const offline = cached_at !== undefined
    return { rows, expired: expired_recent, cursor: next_cursor, asOf: cached_at ?? Date.now(), offline }
  }

  /** The error code, if it failed. */
  async function loadMore(cursor: string): Promise<string | null> {
    const answer = await askPayments(() => window.kivo.payments.listMore(query, cursor))
    if (answer.failure) {
      const code = answer.failure.code ?? 'OFFLINE'
      if (isOfflineCode(code)) list.set((current) => ({ ...current, offline: true }))
      return code
    }
    const { rows, next_cursor } = answer.result
    // A reload may have started the list over meanwhile.
    list.set((current) =>
      current.cursor === cursor ? { ...current, rows: appendPage(current.rows, rows), cursor: next_cursor } : current,
    )
    return null
  }

  function show(record: PaymentRequestRow) {
    list.set((current) => withChanged(current, tab, record))
    search.set((current) => ({ ...current, rows: replaceRow(current.rows, record) }))
  }

  // Holds the number of the latest read for each request. If a second read starts before the first
  // has answered, the first finds 2 instead of 1 and is dropped, so an older answer can't
  // overwrite a newer one.
  const reads = useRef(new Map<string, number>())

  /** Null when it couldn't be read, or has been read again since. */
  async function refresh(requestId: string): Promise<PaymentRequestRow | null> {
    const read = (reads.current.get(requestId) ?? 0) + 1
    reads.current.set(requestId, read)
    const answer = await askPayments(() => window.kivo.payments.get(requestId))
    if (answer.failure || reads.current.get(requestId) !== read) return null
    show(answer.result.request)
    return answer.result.request
  }

  // Looks through the rows, the expired ones and then the search results; parts not loaded yet
  // count as empty.
  const listed = (requestId: string | null): PaymentRequestRow | undefined =>
    [...(data?.rows ?? []), ...(data?.expired ?? []), ...(search.data?.rows ?? [])].find(({ id }) => id === requestId)

  /** No list has shown a single request yet. */
  const isFirstUse = () =>
    queryClient
      .getQueriesData<LoadedRequests>({ queryKey: ['payments', 'requests'] })
      .every(([, known]) => !known || known.rows.length + known.expired.length === 0)

  const timer = useRef(0)
  const onChanged = useEffectEvent(({ requestId }: PaymentsChange) => {
    // A request on screen is reread alone, which keeps the loaded pages. For an unlisted one the
    // list reloads, and each further push restarts the 400 ms wait, so a burst leads to one
    // reload.
    if (listed(requestId)) return void refresh(requestId)
    window.clearTimeout(timer.current)
    timer.current = window.setTimeout(() => void list.reload(), PUSH_DELAY_MS)
  })
  // Subscribes once; the effect event still sees the latest list and search without a new
  // subscription.
  useEffect(() => window.kivo.payments.onChanged((change) => onChanged(change)), [])
  // Drops a waiting reload when the tab or filters change, or when the component goes away.
  useEffect(() => () => window.clearTimeout(timer.current), [listKey])

  const now = useNow().getTime()
  // A failed load leaves its code in the error's message, so offline shows even when there is no
  // data.
  const offline = data?.offline === true || isOfflineCode(error?.message)
  return {
    list,
    search,
    offline,
    now,
    /** The time from which "yesterday" and the like are told. */
    asOf: data && offline ? data.asOf : Math.max(now, data?.asOf ?? 0),
    listed,
    isFirstUse,
    show,
    refresh,
    loadMore,
  }
}

export type Requests = ReturnType<typeof useRequests>
