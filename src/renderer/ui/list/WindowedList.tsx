import './windowedList.css'
import { useEffectEvent, useLayoutEffect, useRef, useState, type ReactNode } from 'react'

import { useRowStops } from './useRowStops.ts'

/** Rows drawn beyond each edge. The window moves in steps of this many, so most scroll events render nothing. */
const SPARE_ROWS = 8

export interface WindowedListProps<Item> {
  label: string
  items: readonly Item[]
  rowHeight: number
  /** Whenever this changes, the row with that key is scrolled into view. */
  revealKey?: string | null
  /** Kept by whoever shows the list again later, so that it is still scrolled to there. Asked for once, from `createPlace`. */
  keptPlace?: (() => Place) | undefined
  children: (item: Item, index: number) => ReactNode
}

/**
 * A scrolling list of rows of one height that draws only those in view, so its length costs nothing. When rows come, go
 * or change places, those on screen stay where they are. The arrow keys move the focus from row to row.
 */
export function WindowedList<Item extends { key: string }>(props: WindowedListProps<Item>) {
  const { label, items, rowHeight, revealKey, children } = props
  const scroller = useRef<HTMLDivElement>(null)
  const [place] = useState(props.keptPlace ?? createPlace)
  /** Where the rows in view have moved to. The list is scrolled there once the rows around that place are drawn. */
  const [movedTo, setMovedTo] = useState(() => (place.top() > 0 ? { scrollTop: place.top() } : null))
  const stepAt = (scrollTop: number) => Math.floor(scrollTop / rowHeight / SPARE_ROWS)
  const [step, setStep] = useState(() => stepAt(place.top()))
  const [focusedKey, setFocusedKey] = useState<string | null>(null)

  const [previous, setPrevious] = useState(items)
  if (previous !== items) {
    setPrevious(items)
    // At the very top, new rows are meant to come into view.
    const shift = place.top() === 0 ? 0 : shiftOf(previous, items, Math.floor(place.top() / rowHeight))
    if (shift !== 0) {
      const scrollTop = Math.max(0, place.top() + shift * rowHeight)
      setMovedTo({ scrollTop })
      setStep(stepAt(scrollTop))
    }
  }
  useLayoutEffect(() => {
    if (!movedTo || !scroller.current) return
    scroller.current.scrollTop = movedTo.scrollTop
    place.set(scroller.current.scrollTop)
  }, [movedTo, place])

  const reveal = useEffectEvent(() => {
    const element = scroller.current
    const top = items.findIndex((item) => item.key === revealKey) * rowHeight
    if (!element || top < 0) return
    const hidden = top + rowHeight <= element.scrollTop || top >= element.scrollTop + element.clientHeight
    if (!hidden) return
    element.scrollTop = top - element.clientHeight / 2
    place.set(element.scrollTop)
  })
  useLayoutEffect(() => void (revealKey && reveal()), [revealKey])

  const stops = useRowStops(scroller, '.kivo-windowed-list__row')

  const from = Math.max(0, (step - 1) * SPARE_ROWS)
  const to = Math.min(items.length, (step + 2) * SPARE_ROWS + Math.ceil(screen.height / rowHeight))
  const drawn = new Set(Array.from({ length: Math.max(0, to - from) }, (_, offset) => from + offset))
  // The focused row and its neighbours stay, wherever the list is scrolled.
  const focused = focusedKey === null ? -1 : items.findIndex((item) => item.key === focusedKey)
  if (focused >= 0) for (const index of [focused - 1, focused, focused + 1]) drawn.add(index)

  return (
    <div
      ref={scroller}
      className="kivo-windowed-list"
      {...stops}
      onScroll={({ currentTarget: { scrollTop } }) => {
        place.set(scrollTop)
        setStep(stepAt(scrollTop))
      }}
    >
      <ul className="kivo-windowed-list__rows" aria-label={label} style={{ height: items.length * rowHeight }}>
        {[...drawn]
          .toSorted((one, other) => one - other)
          .map((index) => {
            const item = items[index]
            return (
              item && (
                <li
                  key={item.key}
                  data-key={item.key}
                  className="kivo-windowed-list__row"
                  style={{ top: index * rowHeight, height: rowHeight }}
                  aria-posinset={index + 1}
                  aria-setsize={items.length}
                  onFocus={() => setFocusedKey(item.key)}
                >
                  {children(item, index)}
                </li>
              )
            )
          })}
      </ul>
    </div>
  )
}

/** How far the list is scrolled. Asking the element itself would make the browser lay out the page at once. */
export function createPlace() {
  let top = 0
  return { top: () => top, set: (scrollTop: number) => void (top = scrollTop) }
}

export type Place = ReturnType<typeof createPlace>

/** By how many places the rows at the top of the view moved. The middle of three ignores one that jumped away. */
function shiftOf(before: readonly { key: string }[], after: readonly { key: string }[], first: number): number {
  const shifts = before.slice(first, first + 3).flatMap(({ key }, offset) => {
    const index = after.findIndex((item) => item.key === key)
    return index < 0 ? [] : index - first - offset
  })
  return shifts.toSorted((one, other) => one - other)[Math.floor(shifts.length / 2)] ?? 0
}
