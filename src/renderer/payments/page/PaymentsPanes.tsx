import './paymentsPanes.css'
import type { ReactNode } from 'react'

export interface PaymentsPanesProps {
  listLabel: string
  list: ReactNode
  detailLabel: string
  detail: ReactNode
  /** Something is chosen: without room for both panes, it takes the list's place. */
  open: boolean
  /** Which of the two has the long rows. */
  wide: 'list' | 'detail'
}

export function PaymentsPanes({ listLabel, list, detailLabel, detail, open, wide }: PaymentsPanesProps) {
  return (
    <div className="kivo-payments-panes" data-open={open} data-wide={wide}>
      <section className="kivo-payments-panes__list" aria-label={listLabel}>
        {list}
      </section>
      <section className="kivo-payments-panes__detail" aria-label={detailLabel}>
        {detail}
      </section>
    </div>
  )
}
