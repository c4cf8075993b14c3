/*
 * Draws how much of a limit is used, as a bar with the same amount in words beside its label. One
 * formatted string serves both as the visible value and as the screen reader's `aria-valuetext`,
 * so the two can't differ.
 */
import './meter.css'
import type { ReactNode } from 'react'

import { cx } from './cx.ts'

const NUMBER = new Intl.NumberFormat('en-US', { maximumFractionDigits: 3 })
const TONE_CLASS = { default: 'kivo-meter--default', attention: 'kivo-meter--attention', ai: 'kivo-meter--ai' }

export interface MeterProps {
  label: string
  used: number
  limit: number
  unit?: string | undefined
  tone?: keyof typeof TONE_CLASS
  note?: ReactNode
}

export function Meter({ label, used, limit, unit, tone = 'default', note }: MeterProps) {
  const value = `${NUMBER.format(used)} of ${NUMBER.format(limit)}${unit ? ` ${unit}` : ''}`
  // A limit of zero or less gives an empty bar instead of a division by zero. The bar is also kept
  // within its track: 30 of 20 gives 150, cut to 100, while the text still says "30 of 20".
  const fill = limit > 0 ? Math.min(100, Math.max(0, (used / limit) * 100)) : 0
  return (
    <div className={cx('kivo-meter', TONE_CLASS[tone])} {...(tone === 'ai' && { 'data-kivo-ai': '' })}>
      <div className="kivo-meter__head">
        <span className="kivo-meter__label">{label}</span>
        <span className="kivo-text-quiet kivo-meter__value">{value}</span>
      </div>
      <div
        className="kivo-meter__track"
        role="meter"
        aria-label={label}
        aria-valuemin={0}
        aria-valuemax={limit}
        aria-valuenow={Math.min(used, limit)}
        aria-valuetext={value}
      >
        <div className="kivo-meter__used" style={{ width: `${fill}%` }} />
      </div>
      {note && <p className="kivo-text-quiet kivo-meter__note">{note}</p>}
    </div>
  )
}
