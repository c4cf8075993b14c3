import './practiceBadge.css'
import type { CSSProperties } from 'react'

import { usePracticeBadge } from './usePractice.ts'

export function PracticeBadge() {
  const badge = usePracticeBadge()
  if (!badge) return null
  const { initials, color, name } = badge
  const style = color ? ({ '--badge': color } as CSSProperties) : undefined
  return (
    <span className="kivo-practice-badge" role="img" aria-label={name} title={name} style={style}>
      {initials}
    </span>
  )
}
