/*
 * Turns a tab's loaded requests into one flat sequence for a scrolling view and works out which
 * part of it is in sight. The items go from buildItems to layoutItems, whose tops and total then
 * go to visibleRange along with the scroll offset. Heights follow from the item kind alone, so
 * what gets drawn has to keep to the two height constants, or the tops no longer fit.
 */
import type { PaymentRequestRow, PaymentsTab } from '#shared/practice/payments.ts'
import { DAY_MS } from '#shared/time/day.ts'

import type { LoadedRequests } from './requestLists.ts'
import { timeIn } from './requestWords.ts'

const EXPIRED_KEEP_DAYS = 30
const EXPIRED_FOLD_AFTER = 5
const ROW_HEIGHT = 60
const SMALL_HEIGHT = 44
const SPARE_ITEMS = 8

export type ListItem =
  | { kind: 'row'; key: string; record: PaymentRequestRow }
  | { kind: 'load-more'; key: string }
  | { kind: 'expired-head'; key: string; count: number }
  | { kind: 'expired-more'; key: string; hidden: number }

export const rowItem = (record: PaymentRequestRow, prefix = ''): ListItem => ({
  kind: 'row',
  key: prefix + record.id,
  record,
})

function expiredGroup({ rows, expired }: LoadedRequests, asOf: number): PaymentRequestRow[] {
  const shown = new Set(rows.map(({ id }) => id))
  // An expired request stays up to and including 30 days after its expiry; one without a usable
  // time counts as age 0 and stays too. Those already among the rows are left out here.
  return expired.filter(
    ({ id, status, expires_at }) =>
      status === 'expired' && !shown.has(id) && asOf - (timeIn(expires_at) ?? asOf) <= EXPIRED_KEEP_DAYS * DAY_MS,
  )
}

/** The list as it scrolls: the tab's requests, the way to more, and on "waiting" what expired lately. */
export function buildItems(tab: PaymentsTab, list: LoadedRequests, expiredOpen: boolean, asOf: number): ListItem[] {
  const items = list.rows.map((record) => rowItem(record))
  if (list.cursor !== null) items.push({ kind: 'load-more', key: 'load-more' })
  const group = tab === 'waiting' ? expiredGroup(list, asOf) : []
  if (group.length === 0) return items

  const open = expiredOpen ? group : group.slice(0, EXPIRED_FOLD_AFTER)
  items.push({ kind: 'expired-head', key: 'expired-head', count: group.length })
  // Such a request may come to stand among the rows as well.
  items.push(...open.map((record) => rowItem(record, 'x:')))
  const hidden = group.length - open.length
  if (hidden > 0) items.push({ kind: 'expired-more', key: 'expired-more', hidden })
  return items
}

export function layoutItems(items: readonly ListItem[]): { tops: number[]; total: number } {
  let total = 0
  const tops = items.map(({ kind }) => {
    const top = total
    total += kind === 'row' ? ROW_HEIGHT : SMALL_HEIGHT
    return top
  })
  return { tops, total }
}

/** Which items to draw, the last one excluded. */
export function visibleRange(tops: readonly number[], total: number, offset: number, height: number) {
  // An offset past the end is pulled back to the last pixel, so the search still lands on an item.
  // The outer max gives 0 for an empty list.
  const from = Math.max(0, Math.min(offset, total - 1))
  let [low, high] = [0, tops.length]
  while (low < high) {
    const middle = (low + high) >> 1
    // The search ends with low just past the last top that is not beyond the offset: with rows of
    // 60 and offset 6030, low is 101, so item 100 comes first.
    if ((tops[middle] ?? 0) <= from) low = middle + 1
    else high = middle
  }
  const first = Math.max(0, low - 1)
  let end = first
  while (end < tops.length && (tops[end] ?? 0) < from + height) end += 1
  return { start: Math.max(0, first - SPARE_ITEMS), end: Math.min(tops.length, end + SPARE_ITEMS) }
}
