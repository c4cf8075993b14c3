/*
 * Shows the payments view that the address names and corrects addresses that aren't canonical.
 * paymentsPath works out view, selected id and canonical path from subPath and capability; tabs
 * and rows only call onNavigate, so a choice comes back in as a new subPath and the page holds no
 * state of its own.
 */
import './paymentsPage.css'
import { useEffect, useEffectEvent } from 'react'

import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { PayoutsView } from '#renderer/payments/payouts/PayoutsView.tsx'
import { RequestsView } from '#renderer/payments/requests/RequestsView.tsx'
import { TabBar } from '#ui/TabBar.tsx'

import { paymentsPath, paymentsViewsFor, pathTo } from './paymentsPath.ts'

const PAYMENTS_VIEW_LABELS = { requests: 'Requests', payouts: 'Payouts' }

export function PaymentsPage({ subPath = '', capability, onNavigate }: PageProps<'PaymentsPage'>) {
  const { view, id, canonical } = paymentsPath(subPath, capability)
  // An empty subPath gives "/payments/", cut to "/payments", which differs from
  // "/payments/requests" and so gets corrected. Trailing slashes alone cause no navigation.
  const isCanonical = `/payments/${subPath}`.replace(/\/+$/, '') === canonical
  // As an effect event it calls the latest onNavigate without making that function a dependency
  // that would run the effect again.
  const correct = useEffectEvent(() => onNavigate(canonical))
  useEffect(() => {
    if (!isCanonical) correct()
  }, [isCanonical, canonical])

  const views = paymentsViewsFor(capability)
  const View = view === 'payouts' ? PayoutsView : RequestsView
  return (
    <div className="kivo-payments-page">
      <header className="kivo-payments-page__head">
        <h1>Payments</h1>
        {views.length > 1 && (
          <TabBar
            aria-label="Payments views"
            items={views.map((value) => ({ value, label: PAYMENTS_VIEW_LABELS[value] }))}
            value={view}
            onChange={(next) => onNavigate(pathTo(next))}
          />
        )}
      </header>
      <View capability={capability} selectedId={id} onSelect={(next) => onNavigate(pathTo(view, next))} />
    </div>
  )
}
