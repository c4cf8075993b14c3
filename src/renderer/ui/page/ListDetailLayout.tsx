import './listdetail.css'
import type { ReactNode } from 'react'

export interface ListDetailLayoutProps {
  listHeader?: ReactNode
  list: ReactNode
  detail: ReactNode
  listWidth?: number
  /** For rows with buttons of their own: the list may take half the page. */
  wideList?: boolean
  /** With these, the columns are landmarks. */
  listLabel?: string
  detailLabel?: string
}

export function ListDetailLayout({
  listHeader,
  list,
  detail,
  listWidth = 420,
  wideList,
  listLabel,
  detailLabel,
}: ListDetailLayoutProps) {
  return (
    <div className="kivo-listdetail">
      <section
        className="kivo-listdetail__list"
        aria-label={listLabel}
        data-wide={wideList}
        style={{ width: listWidth }}
      >
        {listHeader}
        <div className="kivo-listdetail__list-body">{list}</div>
      </section>
      <section className="kivo-listdetail__detail" aria-label={detailLabel}>
        {detail}
      </section>
    </div>
  )
}
