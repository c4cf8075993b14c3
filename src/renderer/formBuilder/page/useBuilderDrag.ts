/*
 * Follows a pointer from the press to the drop, for new elements and for those already on the
 * form. A press becomes a drag once it has travelled far enough; from then on the store `current`
 * holds the subject and the pointer's position. The canvas puts its hit test into `hitRef`, which
 * is asked for the slot at release, and reports refusals through `onTarget` in the meantime. At
 * most one drag runs at a time, and `stop` holds the function that ends it.
 */
import { useEffect, useRef, useState, type PointerEvent as PressEvent } from 'react'

import { createStore } from '#renderer/data/kept/createStore.ts'
import type { BuilderDocument } from '#renderer/formspec/edit/builderDocument.ts'
import { elementOf } from '#renderer/formspec/edit/elements.ts'
import { elementTitle } from '#renderer/formspec/edit/elementTitle.ts'
import { isPlainSection } from '#shared/formspec/elementTypes.ts'
import { useToast } from '#ui/useToast.ts'

import type { BuilderDrag, DropTarget, HitTest } from './dragging.ts'
import type { PaletteItem } from './palette/palette.ts'
import type { ElementActionsState } from './useElementActions.ts'

/** A press that travels less is a click. */
const STARTS_AT_PX = 4

interface BuilderDragOptions {
  latest: () => BuilderDocument
  elements: Pick<ElementActionsState, 'made' | 'insert' | 'moveTo'>
  select: (id: string) => void
}

/** Drags new elements from the palette, and elements of the form, onto the canvas on screen. */
export function useBuilderDrag({ latest, elements, select }: BuilderDragOptions) {
  const toast = useToast()
  // Beside the page's own state: each move of the pointer draws only what follows it.
  const [current] = useState(() => createStore<BuilderDrag | null>(null, { keep: true }))
  const [dropError] = useState(() => createStore<string | null>(null, { keep: true }))
  const hitRef = useRef<HitTest>(null)
  /** The browser sends a click after the release that ended a drag. */
  const swallowClick = useRef(false)
  const stop = useRef<(() => void) | null>(null)
  // Leaving the page in the middle of a drag takes the window's listeners away too.
  useEffect(() => () => stop.current?.(), [])

  function beginPointerDrag(
    begun: Omit<BuilderDrag, 'x' | 'y'>,
    press: PressEvent<HTMLElement>,
    onDrop: (slot: DropTarget['slot']) => void,
  ) {
    // Only the main button drags.
    if (press.button !== 0) return
    // A drag whose release was never heard would otherwise keep its listeners beside the new ones.
    stop.current?.()
    const { clientX, clientY, currentTarget: pressed, pointerId } = press
    // One abort removes all four listeners below.
    const listening = new AbortController()
    const { signal } = listening
    let started = false
    try {
      pressed.setPointerCapture(pointerId)
    } catch {
      // The window hears the pointer all the same.
    }

    function end() {
      listening.abort()
      stop.current = null
      if (started) {
        swallowClick.current = true
        // The click follows the release before this timer runs. If none comes, the flag is still
        // cleared, and the next real click counts.
        window.setTimeout(() => (swallowClick.current = false))
      }
      if (pressed.hasPointerCapture?.(pointerId)) pressed.releasePointerCapture(pointerId)
      current.set(null)
      dropError.set(null)
    }
    stop.current = end

    function move(event: PointerEvent) {
      const { clientX: x, clientY: y } = event
      // From a press at (100, 100), a move to (102, 103) is about 3.6 px and still a click; (103,
      // 103) is about 4.2 px and starts the drag. Once started, coming back near the press doesn't
      // undo it.
      if (!started && Math.hypot(x - clientX, y - clientY) < STARTS_AT_PX) return
      started = true
      event.preventDefault()
      current.set({ ...begun, x, y })
    }

    function release({ clientX: x, clientY: y }: PointerEvent) {
      // Asked before `end` clears the drag. Without a started drag there is no target, and the
      // press stays a click.
      const target = started ? hitRef.current?.(x, y, begun.subject) : null
      end()
      if (target?.error) toast.warning(target.error)
      else if (target) onDrop(target.slot)
    }

    function cancelByKey(event: KeyboardEvent) {
      // Before the drag has started, Escape keeps its usual meaning.
      if (!started || event.key !== 'Escape') return
      event.preventDefault()
      // Together with `capture`, this keeps the same Escape from also closing something else on
      // the page.
      event.stopImmediatePropagation()
      end()
    }

    window.addEventListener('pointermove', move, { signal })
    window.addEventListener('pointerup', release, { signal })
    window.addEventListener('pointercancel', end, { signal })
    window.addEventListener('keydown', cancelByKey, { signal, capture: true })
  }

  function dragFromPalette(item: PaletteItem, press: PressEvent<HTMLElement>) {
    // Made once, at the press, so the elements that are tested against the form are the very ones
    // inserted.
    const made = elements.made(item)
    const { add, roots } = made
    const { label, icon, key: from } = item
    beginPointerDrag({ subject: { add, roots }, label, icon, from }, press, (slot) => elements.insert(item, made, slot))
  }

  function dragFromCanvas(id: string, press: PressEvent<HTMLElement>) {
    // The element may be gone from the latest document; then no drag begins.
    const element = elementOf(latest().spec, id)
    if (!element) return
    const label = elementTitle(element) + (isPlainSection(element) ? ' (with what is inside)' : '')
    beginPointerDrag({ subject: { move: id }, label }, press, (slot) => {
      elements.moveTo(id, slot)
      select(id)
    })
  }

  return {
    current,
    dropError,
    hitRef,
    onTarget: (target: DropTarget | null) => dropError.set(target?.error ?? null),
    dragFromPalette,
    dragFromCanvas,
    /** Whether a click only ends a drag. */
    isSwallowed: () => swallowClick.current,
  }
}

export type BuilderDragState = ReturnType<typeof useBuilderDrag>
