import { useLayoutEffect, useRef, useState, type DragEvent, type KeyboardEvent } from 'react'

const STEP: Partial<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 }

export interface ReorderOptions {
  /** The arrow keys work without Alt, where the handle does nothing else with them. Needs the number of rows. */
  arrowsAmong?: number
}

/** Reordering a list by its rows' handles: by dragging, or with Alt and the arrow keys. */
export function useReorder(move: (from: number, to: number) => void, { arrowsAmong = 0 }: ReorderOptions = {}) {
  const [dragged, setDragged] = useState<number | null>(null)
  const [target, setTarget] = useState<number | null>(null)

  function end() {
    setDragged(null)
    setTarget(null)
  }

  return {
    handle: (place: number, id: string) => ({
      draggable: true,
      onDragStart({ dataTransfer }: DragEvent) {
        dataTransfer.effectAllowed = 'move'
        dataTransfer.setData('text/plain', id)
        setDragged(place)
      },
      onDragEnd: end,
      onKeyDown: (event: KeyboardEvent) => {
        const step = (event.altKey || arrowsAmong > 0) && STEP[event.key]
        // At the ends of the list the key keeps its own effect.
        if (!step || (arrowsAmong > 0 && (place + step < 0 || place + step >= arrowsAmong))) return
        event.preventDefault()
        move(place, place + step)
      },
    }),
    row: (place: number) => ({
      'data-dragged': dragged === place,
      'data-target': target === place && dragged !== place,
      onDragOver(event: DragEvent) {
        if (dragged === null) return
        event.preventDefault()
        setTarget(place)
      },
      onDragLeave: () => setTarget((current) => (current === place ? null : current)),
      onDrop(event: DragEvent) {
        if (dragged === null) return
        event.preventDefault()
        move(dragged, place)
        end()
      },
    }),
  }
}

/**
 * Call the result before a move. A row that moves in the document loses the focus, so its control gets it back. When
 * that control is now disabled, the row's handle does, or its first button.
 */
export function useKeepFocus(rows: unknown): () => void {
  const focused = useRef<Element | null>(null)
  useLayoutEffect(() => {
    const control = focused.current
    focused.current = null
    const row = control?.matches(':disabled') ? control.closest('li') : null
    const next = row ? (row.querySelector('[draggable]') ?? row.querySelector('button:enabled')) : control
    if (next instanceof HTMLElement) next.focus()
  }, [rows])
  return () => {
    focused.current = document.activeElement
  }
}
