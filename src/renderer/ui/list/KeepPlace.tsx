import { Component, type ReactNode, type RefObject } from 'react'

/** From the scrolled area's edge to a row that is well in view. */
const EDGE_PX = 20

interface KeepPlaceProps {
  list: RefObject<HTMLElement | null>
  rowSelector: string
  children: ReactNode
}

interface Anchors {
  scroller: Element
  rows: { row: Element; top: number }[]
}

/**
 * Holds the rows of a list, and keeps those on screen in place when others come, go or move above them. The browser can't:
 * React takes out all the rows that one overtakes, so the browser would follow that one through the list. (The rows' sheets
 * therefore switch `overflow-anchor` off.)
 */
export class KeepPlace extends Component<KeepPlaceProps> {
  override getSnapshotBeforeUpdate(): Anchors | null {
    const { rowSelector } = this.props
    const list = this.props.list.current
    const scroller = list && scrollerOf(list)
    if (!scroller || scroller.scrollTop === 0) return null
    const { top } = scroller.getBoundingClientRect()
    const { top: listTop, left, width } = list.getBoundingClientRect()
    // At the very top, new rows are meant to come into view.
    if (listTop >= top) return null
    const highest = document.elementsFromPoint(left + width / 2, top + EDGE_PX).find((part) => list.contains(part))
    const pointed = [...list.querySelectorAll(`:is(${rowSelector}):hover`)].at(-1)
    const rows = []
    for (let row = pointed ?? highest?.closest(rowSelector); row && rows.length < 3; row = row.nextElementSibling)
      rows.push({ row, top: row.getBoundingClientRect().top })
    return { scroller, rows }
  }

  override componentDidUpdate(_props: unknown, _state: unknown, anchors: Anchors | null): void {
    if (!anchors) return
    const shifts = anchors.rows.flatMap(({ row, top }) =>
      row.isConnected ? [row.getBoundingClientRect().top - top] : [],
    )
    // The middle of three ignores one that has moved itself.
    anchors.scroller.scrollTop += shifts.toSorted((one, other) => one - other)[Math.floor(shifts.length / 2)] ?? 0
  }

  override render(): ReactNode {
    return this.props.children
  }
}

export function scrollerOf(element: Element): Element | null {
  const parent = element.parentElement
  if (!parent || (parent.scrollHeight > parent.clientHeight && getComputedStyle(parent).overflowY !== 'visible'))
    return parent
  return scrollerOf(parent)
}
