import { createPortal } from 'react-dom'

import { cx } from '#ui/cx.ts'

import type { BuilderDrag } from './dragging.ts'
import { PALETTE_ICONS } from './palette/palette.ts'

interface DragGhostProps {
  drag: BuilderDrag
  /** Why it can't be dropped here. */
  refused: string | null
}

/** Follows the pointer. */
export function DragGhost({ drag: { icon, label, x, y }, refused }: DragGhostProps) {
  const Icon = icon && PALETTE_ICONS[icon]
  return createPortal(
    <div
      aria-hidden
      className={cx('kivo-builder__ghost', Icon && 'kivo-builder__ghost--tile', refused && 'kivo-builder__ghost--no')}
      style={{ transform: `translate(${x + 12}px, ${y + 12}px)` }}
    >
      <span className="kivo-builder__ghost-label">
        {Icon && <Icon size={16} />}
        {label}
      </span>
      {refused && <span className="kivo-builder__ghost-refusal">{refused}</span>}
    </div>,
    document.body,
  )
}
