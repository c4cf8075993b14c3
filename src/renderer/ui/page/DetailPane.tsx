import './detail.css'
import type { ReactNode } from 'react'

import { cx } from '#ui/cx.ts'

export function DetailPane({ children, narrow = false }: { children: ReactNode; narrow?: boolean }) {
  return <div className={cx('kivo-detail', narrow && 'kivo-detail--narrow')}>{children}</div>
}
