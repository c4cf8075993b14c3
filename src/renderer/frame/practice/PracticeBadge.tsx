import './practiceBadge.css'
import type { CSSProperties } from 'react'

import { usePracticeBadge, type Badge } from './usePractice.ts'

export function PracticeBadge() {
  const badge = usePracticeBadge()
  return badge && <PracticeMark {...badge} />
}

/** For lists, which ask once for the badge of all their rows. */
export function PracticeMark({ initials, color, name }: Badge) {
  const style = color ? ({ '--badge': color } as CSSProperties) : undefined
  return (
    <span className="kivo-practice-badge" role="img" aria-label={name} title={name} style={style}>
      {initials}
    </span>
  )
}
