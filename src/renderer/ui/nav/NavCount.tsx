import './nav.css'
import { cx } from '#ui/cx.ts'

import { navBadgeText } from './navCounts.ts'

/** The unread count; screen readers get it from the item's own label. */
export function NavCount({ count, className }: { count?: number | undefined; className?: string }) {
  const text = navBadgeText(count)
  if (!text) return null
  return (
    <span className={cx('kivo-nav__count', className)} aria-hidden>
      {text}
    </span>
  )
}
