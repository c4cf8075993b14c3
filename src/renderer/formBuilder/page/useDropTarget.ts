/*
 * Finds the drop target under the dragged item, hands the canvas's hit test to the drag hook
 * through `hitRef`, and reports each change of target.
 */
import { useLayoutEffect, useState, type RefObject } from 'react'

import { createStore, useStore } from '#renderer/data/kept/createStore.ts'

import type { BuilderDrag, DropTarget, HitTest } from './dragging.ts'

interface DropTargetOptions {
  drag: BuilderDrag | null
  hitTest: HitTest
  hitRef: RefObject<HitTest | null>
  onTarget: (target: DropTarget | null) => void
}

/** What lies under the dragged item. Measured after every drawing, since each may have moved the form. */
export function useDropTarget({ drag, hitTest, hitRef, onTarget }: DropTargetOptions): DropTarget | null {
  const [measured] = useState(() => createStore<DropTarget | null>(null, { keep: true }))
  useLayoutEffect(() => {
    hitRef.current = hitTest
    // Null without a drag, which also clears the last target.
    const target = drag && hitTest(drag.x, drag.y, drag.subject)
    // Compared by content: an equal but new object would draw again, and this effect would then
    // run without end.
    if (JSON.stringify(target) === JSON.stringify(measured.get())) return
    measured.set(target)
    onTarget(target)
  })
  useLayoutEffect(
    () => () => {
      hitRef.current = null
    },
    [hitRef],
  )
  return useStore(measured)
}
