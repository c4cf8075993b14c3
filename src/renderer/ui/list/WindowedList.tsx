import './windowedList.css'
import { useEffectEvent, useLayoutEffect, useRef, useState, type KeyboardEvent, type ReactNode } from 'react'

/** Rows drawn beyond each edge. The window moves in steps of this many, so most scroll events render nothing. */
const SPARE_ROWS = 8
const FOCUSABLE = 'button:enabled, input:enabled, a[href]'

export interface WindowedListProps<Item> {
  label: string
  items: readonly Item[]
  rowHeight: number
  /** Whenever this changes, the row with that key is scrolled into view. */
  revealKey?: string | null
  children: (item: Item) => ReactNode
}

/**
 * A scrolling list of rows of one height that draws only those in view, so its length costs nothing. When rows come, go
 * or change places, those on screen stay where they are. The arrow keys move the focus from row to row.
 */
export function WindowedList<Item extends { key: string }>(props: WindowedListProps<Item>) {
  const { label, items, rowHeight, revealKey, children } = props
  const scroller = useRef<HTMLDivElement>(null)
  const previous = useRef(items)
  const [step, setStep] = useState(0)
  const [focusedKey, setFocusedKey] = useState<string | null>(null)
  const stepAt = (scrollTop: number) => Math.floor(scrollTop / rowHeight / SPARE_ROWS)

  useLayoutEffect(() => {
    const [element, before] = [scroller.current, previous.current]
    previous.current = items
    // At the very top, new rows are meant to come into view.
    if (!element || before === items || element.scrollTop === 0) return
    element.scrollTop += shiftOf(before, items, Math.floor(element.scrollTop / rowHeight)) * rowHeight
    setStep(Math.floor(element.scrollTop / rowHeight / SPARE_ROWS))
  }, [items, rowHeight])

  const reveal = useEffectEvent(() => {
    const element = scroller.current
    const top = items.findIndex((item) => item.key === revealKey) * rowHeight
    if (!element || top < 0) return
    const hidden = top + rowHeight <= element.scrollTop || top >= element.scrollTop + element.clientHeight
    if (hidden) element.scrollTop = top - element.clientHeight / 2
  })
  useLayoutEffect(() => void (revealKey && reveal()), [revealKey])

  // One stop for the Tab key: however long the list is, what follows it stays within reach.
  useLayoutEffect(() => {
    const rows = [...(scroller.current?.querySelectorAll<HTMLElement>('.kivo-windowed-list__row') ?? [])]
    const rowOf = (key: string | null | undefined) => rows.find(({ dataset }) => dataset.key === key)
    const stop = rowOf(focusedKey) ?? rowOf(revealKey) ?? rows[0]
    for (const row of rows) {
      const tabIndex = row === stop ? 0 : -1
      // On the focused control, even an unchanged value makes the browser lay out the page at once.
      for (const control of row.querySelectorAll<HTMLElement>(FOCUSABLE))
        if (control.tabIndex !== tabIndex) control.tabIndex = tabIndex
    }
  })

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
      onScroll={({ currentTarget }) => setStep(stepAt(currentTarget.scrollTop))}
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
                  onKeyDown={focusNeighbour}
                >
                  {children(item)}
                </li>
              )
            )
          })}
      </ul>
    </div>
  )
}

/** By how many places the rows at the top of the view moved. The middle of three ignores one that jumped away. */
function shiftOf(before: readonly { key: string }[], after: readonly { key: string }[], first: number): number {
  const shifts = before.slice(first, first + 3).flatMap(({ key }, offset) => {
    const index = after.findIndex((item) => item.key === key)
    return index < 0 ? [] : index - first - offset
  })
  return shifts.toSorted((one, other) => one - other)[Math.floor(shifts.length / 2)] ?? 0
}

function focusNeighbour(event: KeyboardEvent<HTMLElement>): void {
  if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return
  event.preventDefault()
  const direction = event.key === 'ArrowDown' ? 'nextElementSibling' : 'previousElementSibling'
  for (let row = event.currentTarget[direction]; row; row = row[direction]) {
    const control = row.querySelector<HTMLElement>(FOCUSABLE)
    if (!control) continue
    control.focus({ preventScroll: true })
    return row.scrollIntoView({ block: 'nearest' })
  }
}
