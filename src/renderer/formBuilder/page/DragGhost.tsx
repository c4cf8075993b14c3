/*
 * Draws the label that goes with a drag, read from the store of the current drag and the store of
 * the refusal. Without a drag it renders nothing, even if a refusal is still set. It is placed in
 * `document.body`, so no column of the builder can clip it.
 */
import { createPortal } from 'react-dom'

import { useStore } from '#renderer/data/kept/createStore.ts'
import { cx } from '#ui/cx.ts'

import { PALETTE_ICONS } from './palette/palette.ts'
import type { BuilderDragState } from './useBuilderDrag.ts'

/** Follows the pointer, and says why the item can't be dropped here. */
export function DragGhost({ dragging }: { dragging: Pick<BuilderDragState, 'current' | 'dropError'> }) {
  const drag = useStore(dragging.current)
  const refused = useStore(dragging.dropError)
  if (!drag) return null
  const { icon, label, x, y } = drag
  const Icon = icon && PALETTE_ICONS[icon]
  // An `x` of 100 and a `y` of 40 put the ghost at 112 and 52, beside that point and not under it.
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
