/*
 * Puts an optional header before the page's body. The narrow modifier goes on the body's inner
 * wrapper alone, so the header doesn't get it.
 */
import './page.css'
import type { ReactNode } from 'react'

import { cx } from '#ui/cx.ts'

export interface PageProps {
  header?: ReactNode
  children?: ReactNode
  narrow?: boolean
}

export function Page({ header, children, narrow = false }: PageProps) {
  return (
    <div className="kivo-page">
      {header && <div className="kivo-page__header">{header}</div>}
      <div className="kivo-page__body">
        <div className={cx('kivo-page__inner', narrow && 'kivo-page__inner--narrow')}>{children}</div>
      </div>
    </div>
  )
}
