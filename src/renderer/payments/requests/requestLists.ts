import { matchesName } from '#shared/clients/nameSearch.ts'
import type { PaymentRequestRow, PaymentsFilters, PaymentsTab } from '#shared/practice/payments.ts'

import { isOpen, isPaid } from './requestWords.ts'

/** The pages of one tab that were read so far. */
export interface LoadedRequests {
  rows: PaymentRequestRow[]
  /** Only on "waiting". */
  expired: PaymentRequestRow[]
  cursor: string | null
  /** The time that the list describes. */
  asOf: number
  offline: boolean
}

/** Lists with the same key are the same list. */
export const filterKey = (tab: PaymentsTab, filters: PaymentsFilters): string => {
  const { from, to, sender, serviceId, method, tipsOnly = false } = filters
  return JSON.stringify([tab, from ?? null, to ?? null, sender ?? null, serviceId ?? null, method ?? null, tipsOnly])
}

/** A range of dates counts as one filter. */
export const filterCount = ({ from, to, sender, serviceId, method, tipsOnly }: PaymentsFilters): number =>
  [from ?? to, sender, serviceId, method, tipsOnly].filter(Boolean).length

/** Without the filters that are empty. */
export const cleanFilters = (filters: { [Key in keyof PaymentsFilters]: PaymentsFilters[Key] | undefined }) =>
  Object.fromEntries(Object.entries(filters).filter(([, value]) => value)) as PaymentsFilters

function belongsOnTab(tab: PaymentsTab, record: PaymentRequestRow): boolean {
  if (tab === 'all') return true
  return tab === 'paid' ? isPaid(record) : isOpen(record) || record.status === 'expired'
}

/** Only lists tell how urgent a request is and whether it can go out again, so those two stay. */
function updated(before: PaymentRequestRow, after: PaymentRequestRow): PaymentRequestRow {
  const { need, can_send_again } = before
  return { ...(need !== undefined && { need }), ...(can_send_again !== undefined && { can_send_again }), ...after }
}

export const replaceRow = (rows: PaymentRequestRow[], record: PaymentRequestRow): PaymentRequestRow[] =>
  rows.map((row) => (row.id === record.id ? updated(row, record) : row))

/** What a list shows once a request has changed: it may have left the tab. */
export function withChanged(list: LoadedRequests, tab: PaymentsTab, record: PaymentRequestRow): LoadedRequests {
  const keep = (rows: PaymentRequestRow[], stays: boolean) =>
    stays ? replaceRow(rows, record) : rows.filter(({ id }) => id !== record.id)
  return {
    ...list,
    rows: keep(list.rows, belongsOnTab(tab, record)),
    expired: keep(list.expired, record.status === 'expired'),
  }
}

export function appendPage(rows: PaymentRequestRow[], page: PaymentRequestRow[]): PaymentRequestRow[] {
  const known = new Set(rows.map(({ id }) => id))
  return [...rows, ...page.filter(({ id }) => !known.has(id))]
}

/** Each request once, whichever part of the list it stands in. */
export const filterLoaded = ({ rows, expired }: LoadedRequests, text: string): PaymentRequestRow[] =>
  appendPage(rows, expired).filter(({ person_name }) => person_name && matchesName(person_name, text))
