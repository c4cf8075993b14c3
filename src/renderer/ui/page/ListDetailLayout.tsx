import './listdetail.css'
import type { ReactNode } from 'react'

export interface ListDetailLayoutProps {
  listHeader?: ReactNode
  list: ReactNode
  detail: ReactNode
  listWidth?: number
}

export function ListDetailLayout({ listHeader, list, detail, listWidth = 420 }: ListDetailLayoutProps) {
  return (
    <div className="kivo-listdetail">
      <div className="kivo-listdetail__list" style={{ width: listWidth }}>
        {listHeader}
        <div className="kivo-listdetail__list-body">{list}</div>
      </div>
      <div className="kivo-listdetail__detail">{detail}</div>
    </div>
  )
}
