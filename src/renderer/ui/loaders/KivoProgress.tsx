/*
 * Shows a labelled bar whose filled share reaches the stylesheet as a custom property from 0 to 1.
 * One flag decides the rest together: with a usable total the root is a progressbar with values
 * and a count, otherwise it is a busy status without them. The caller's style comes after the
 * fraction and can override it.
 */
import './ldr.css'
import type { CSSProperties } from 'react'

import { cx } from '#ui/cx.ts'

import { loaders } from './loaders.ts'

const countText = (value: number, total: number) =>
  loaders.grove.copy.count.replace('{done}', String(value)).replace('{total}', String(total))

export interface KivoProgressProps {
  label: string
  value: number
  /** Null while unknown: the bar then only shows that something goes on. */
  total: number | null
  format?: (value: number, total: number) => string
  hint?: string | undefined
  className?: string
  style?: CSSProperties
}

export function KivoProgress({ label, value, total, format = countText, hint, className, style }: KivoProgressProps) {
  // A total of 0 counts as unknown, like null, so the division below never has a zero divisor.
  const known = total !== null && total > 0
  const count = known ? format(value, total) : undefined
  // 3 of 4 gives 0.75; 12 of 10 is held at 1, although the default count text still reads "12 of
  // 10".
  const fraction = known ? Math.min(1, Math.max(0, value / total)) : 0
  const role = known
    ? {
        role: 'progressbar',
        'aria-valuemin': 0,
        'aria-valuemax': total,
        'aria-valuenow': Math.min(value, total),
        'aria-valuetext': count,
      }
    : { role: 'status', 'aria-busy': true }
  return (
    <div
      className={cx('kivo-ldr-grove', !known && 'kivo-ldr-grove--indeterminate', className)}
      style={{ '--kivo-ldr-p': fraction, ...style } as CSSProperties}
      aria-label={label}
      {...role}
    >
      <div className="kivo-ldr-grove__top">
        <span>{label}</span>
        {count && <span className="kivo-ldr-grove__count">{count}</span>}
      </div>
      <div className="kivo-ldr-grove__track">
        <div className="kivo-ldr-grove__fill" />
      </div>
      {hint && <div className="kivo-ldr-grove__hint">{hint}</div>}
    </div>
  )
}
