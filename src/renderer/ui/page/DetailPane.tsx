import './detail.css'
import type { ReactNode } from 'react'

import { cx } from '#ui/cx.ts'

import { EmptyState, type EmptyStateProps } from './EmptyState.tsx'

export function DetailPane({ children, narrow = false }: { children: ReactNode; narrow?: boolean }) {
  return <div className={cx('kivo-detail', narrow && 'kivo-detail--narrow')}>{children}</div>
}

/** Stands in the middle of the detail's place while nothing is chosen. */
export const NothingChosen = (props: EmptyStateProps) => (
  <div className="kivo-detail-idle">
    <EmptyState {...props} />
  </div>
)
