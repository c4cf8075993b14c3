import './paymentsPanes.css'
import type { ReactNode } from 'react'

import { useFollowsFocus } from '#ui/page/ListDetailLayout.tsx'

export interface PaymentsPanesProps {
  listLabel: string
  list: ReactNode
  detailLabel: string
  detail: ReactNode
  /** What the detail shows. Without room for both panes, it takes the list's place. */
  selectedId: string | null
  /** Which of the two has the long rows. */
  wide: 'list' | 'detail'
}

export function PaymentsPanes({ listLabel, list, detailLabel, detail, selectedId, wide }: PaymentsPanesProps) {
  const detailPane = useFollowsFocus(selectedId)
  return (
    <div className="kivo-payments-panes" data-open={selectedId !== null} data-wide={wide}>
      <section className="kivo-payments-panes__list" aria-label={listLabel}>
        {list}
      </section>
      <section ref={detailPane} className="kivo-payments-panes__detail" aria-label={detailLabel} tabIndex={-1}>
        {detail}
      </section>
    </div>
  )
}
