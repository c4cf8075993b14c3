/*
 * Translates between payments addresses and what they show. paymentsPath reads an address against
 * the views the person may see, and pathTo writes one, so a parsed result always carries a path
 * that names the same view and id.
 */
import type { PaymentsCapability } from '#shared/practice/payments.ts'

export const BUILT_PAYMENTS_VIEWS = ['requests', 'payouts'] as const
export type PaymentsView = (typeof BUILT_PAYMENTS_VIEWS)[number]

/**
 * Tested after decoding and anchored at both ends, so a decoded slash or space rules an id out.
 */
const ID_RE = { requests: /^[A-Za-z0-9_-]{1,128}$/, payouts: /^po_[A-Za-z0-9_]{1,200}$/ }

export const paymentsViewsFor = ({ actions }: PaymentsCapability): PaymentsView[] =>
  BUILT_PAYMENTS_VIEWS.filter((view) => view === 'requests' || actions.view_totals)

export const pathTo = (view: PaymentsView, id: string | null = null): string =>
  `/payments/${view}${id === null ? '' : `/${encodeURIComponent(id)}`}`

function idIn(segment: string, view: PaymentsView): string | null {
  // decodeURIComponent throws on a malformed escape; that counts as no id, not as a crash while
  // rendering.
  try {
    const id = decodeURIComponent(segment)
    return ID_RE[view].test(id) ? id : null
  } catch {
    return null
  }
}

/** What the address below "/payments/" shows. Whatever can't be shown leads to the nearest page that can. */
export function paymentsPath(rest: string, capability: PaymentsCapability) {
  // Drops the query and empty segments, then takes two: "payouts/po_1?x=1" gives "payouts" and
  // "po_1". Further segments are ignored.
  const [asked, segment] = (rest.split('?')[0] ?? '').split('/').filter(Boolean)
  const view = paymentsViewsFor(capability).find((one) => one === asked)
  // An id counts only under a view that was found, so "refunds/a" leads to the request list
  // without a selection.
  const id = view && segment ? idIn(segment, view) : null
  return { view: view ?? 'requests', id, canonical: pathTo(view ?? 'requests', id) }
}
