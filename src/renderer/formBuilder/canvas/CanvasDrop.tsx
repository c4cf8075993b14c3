/*
 * Draws the overlay of a running drag from a target that the caller has worked out: a cover, an
 * outline of the container that would receive the drop, and the line or box at the exact place.
 * Both boxes are cut to the frame's visible part. A target with an error still shows its place, in
 * the refused style.
 */
import type { Box, DropTarget } from '#renderer/formBuilder/page/dragging.ts'
import { cx } from '#ui/cx.ts'

import { blockIn } from './bindCanvas.ts'
import { clipToFrame } from './dropTargetAt.ts'
import { boxOf, viewOf } from './frameGeometry.ts'

const LINE_CLASS = {
  horizontal: 'kivo-canvas__drop--horizontal',
  vertical: 'kivo-canvas__drop--vertical',
  box: 'kivo-canvas__drop--box',
}

const styleOf = ({ top, left, width, height }: Box) => ({ top, left, width, height })

/** Covers the frame during a drag, and shows where a drop would go. */
export function CanvasDrop({ page, target }: { page: Document; target: DropTarget | null }) {
  // A `box` line already fills its container, so a host outline would only repeat it.
  const block = target?.container && target.line.orientation !== 'box' ? blockIn(page, target.container) : null
  const host = block && clipToFrame(boxOf(block), viewOf(page))
  const line = target && clipToFrame(target.line, viewOf(page))
  const refused = Boolean(target?.error)
  return (
    <div aria-hidden>
      <div className={cx('kivo-canvas__cover', refused && 'kivo-canvas__cover--no')} />
      {host && <div className="kivo-canvas__drop-host" style={styleOf(host)} />}
      {line && (
        <div
          className={cx('kivo-canvas__drop', LINE_CLASS[target.line.orientation], refused && 'kivo-canvas__drop--no')}
          style={styleOf(line)}
        />
      )}
    </div>
  )
}
