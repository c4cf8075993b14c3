/*
 * Draws progress as two equal circles, a track and an arc, and hands the clamped fraction to the
 * stylesheet as a custom property.
 */
import './ldr.css'
import type { CSSProperties } from 'react'

import { loaders } from './loaders.ts'

const { viewBox, cx, cy, r, strokeUnits } = loaders.grove.ring

export interface KivoProgressRingProps {
  label: string
  value: number
  total: number
  size?: number
}

export function KivoProgressRing({ label, value, total, size = 20 }: KivoProgressRingProps) {
  const fraction = total > 0 ? Math.min(1, Math.max(0, value / total)) : 0
  // These widths are view-box units, not px: size 20 takes 2.6 units, which come out as 2.6 × 20 /
  // 24, about 2.2 px. The last entry has no limit, so a large size still finds one.
  const width = strokeUnits.find(({ maxSize }) => maxSize === null || maxSize >= size)?.units
  return (
    <svg
      className="kivo-ldr-ring"
      viewBox={viewBox.join(' ')}
      width={size}
      height={size}
      strokeWidth={width}
      style={{ '--kivo-ldr-p': fraction } as CSSProperties}
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={total}
      aria-valuenow={Math.min(value, total)}
    >
      <circle className="kivo-ldr-ring__track" cx={cx} cy={cy} r={r} />
      <circle className="kivo-ldr-ring__arc" cx={cx} cy={cy} r={r} pathLength={100} />
    </svg>
  )
}
