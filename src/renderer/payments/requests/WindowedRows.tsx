import './windowedRows.css'
import { Fragment, useLayoutEffect, useMemo, useRef, useState, type ReactNode } from 'react'

import { layoutItems, visibleRange, type ListItem } from './requestItems.ts'

const UNMEASURED_HEIGHT = 800

export interface WindowedRowsProps {
  /** Stays in sight above the rows. Beside a scrollbar, its columns keep their places. */
  head: ReactNode
  items: readonly ListItem[]
  /** Draws the item that many pixels below the top of the list. */
  render: (item: ListItem, top: number) => ReactNode
}

/** The scrolling rows of a table, of which only those in view are drawn. */
export function WindowedRows({ head, items, render }: WindowedRowsProps) {
  const area = useRef<HTMLDivElement>(null)
  const [view, setView] = useState({ offset: 0, height: 0 })
  const { tops, total } = useMemo(() => layoutItems(items), [items])
  const { start, end } = visibleRange(tops, total, view.offset, view.height || UNMEASURED_HEIGHT)

  useLayoutEffect(() => {
    const element = area.current
    if (!element) return
    let frame = 0
    function measure() {
      frame = 0
      // While the detail hides the list, its rows stay as they are.
      if (element?.clientHeight) setView({ offset: element.scrollTop, height: element.clientHeight })
    }
    const onScroll = () => void (frame ||= requestAnimationFrame(measure))
    measure()
    element.addEventListener('scroll', onScroll, { passive: true })
    const resizes = new ResizeObserver(measure)
    resizes.observe(element)
    return () => {
      cancelAnimationFrame(frame)
      element.removeEventListener('scroll', onScroll)
      resizes.disconnect()
    }
  }, [])

  return (
    <div ref={area} className="kivo-windowed-rows" role="rowgroup">
      {head}
      <div className="kivo-windowed-rows__all" role="presentation" style={{ height: total }}>
        {items.slice(start, end).map((item, index) => (
          <Fragment key={item.key}>{render(item, tops[start + index] ?? 0)}</Fragment>
        ))}
      </div>
    </div>
  )
}
