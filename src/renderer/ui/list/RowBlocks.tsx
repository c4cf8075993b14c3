import './rowBlocks.css'
import { Children, useEffect, useEffectEvent, useLayoutEffect, useRef, useState, type ReactNode } from 'react'

import { blocksOf } from './blocksOf.ts'
import { scrollerOf } from './KeepPlace.tsx'

/** These are always drawn, so a short list has all its rows. */
const FIRST_BLOCKS = 2
/** So far beyond the edges of the view, rows are drawn before somebody scrolls to them. */
const MARGIN = '2000px 0px'
const ROW_HEIGHT = 60

interface RowBlocksProps {
  children: ReactNode
  /** Lets a very long list draw only the rows around the view. Called when it has drawn more of them. */
  onDrawn?: () => void
}

/**
 * For long lists. On every frame the browser visits each row, even those it doesn't draw; grouped into blocks, it skips
 * most of them.
 */
export function RowBlocks({ children, onDrawn }: RowBlocksProps) {
  const [current, setCurrent] = useState(() => ({ children, ...blocksOf(Children.toArray(children), new Map()) }))
  if (current.children !== children) setCurrent({ children, ...blocksOf(Children.toArray(children), current.owners) })
  return current.blocks.map(({ id, rows }, index) =>
    onDrawn && index >= FIRST_BLOCKS ? (
      <FarBlock key={id} rows={rows} onDrawn={onDrawn} />
    ) : (
      <div key={id} className="kivo-row-blocks" role="presentation">
        {rows}
      </div>
    ),
  )
}

/** Tens of thousands of rows would take gigabytes, so those far from the view leave only their height. */
function FarBlock({ rows, onDrawn }: { rows: ReactNode[]; onDrawn: () => void }) {
  const block = useRef<HTMLDivElement>(null)
  const [isNear, setNear] = useState(false)
  const [height, setHeight] = useState(rows.length * ROW_HEIGHT)

  const look = useEffectEvent(({ isIntersecting, boundingClientRect }: IntersectionObserverEntry) => {
    if (isIntersecting === isNear || block.current?.contains(document.activeElement)) return
    if (!isIntersecting) setHeight(boundingClientRect.height)
    setNear(isIntersecting)
  })
  useEffect(() => {
    if (!block.current) return
    const observer = new IntersectionObserver((entries) => entries.slice(-1).forEach(look), {
      root: scrollerOf(block.current),
      rootMargin: MARGIN,
    })
    observer.observe(block.current)
    return () => observer.disconnect()
  }, [])

  const drawn = useEffectEvent(onDrawn)
  useLayoutEffect(() => {
    if (isNear) drawn()
  }, [isNear])

  return (
    <div ref={block} className="kivo-row-blocks" role="presentation" style={isNear ? undefined : { height }}>
      {isNear && rows}
    </div>
  )
}
