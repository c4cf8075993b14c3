import './paymentsPanes.css'
import { useLayoutEffect, useRef, type ReactNode } from 'react'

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
  const detailPane = useRef<HTMLElement>(null)
  // The focus follows into a detail that hides the list, and returns to the row when the detail closes.
  useLayoutEffect(() => {
    const opener = document.activeElement
    if (selectedId === null || !(opener instanceof HTMLElement) || opener === document.body) return
    if (!opener.checkVisibility()) detailPane.current?.focus()
    return () => {
      if (document.activeElement === document.body) opener.focus()
    }
  }, [selectedId])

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
