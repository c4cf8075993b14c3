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
  /** Two rows that stood above these. One alone may have moved down itself. */
  above: Element[]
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
    const all = [...list.querySelectorAll(rowSelector)]
    const pointed = all.findLastIndex((row) => row.matches(':hover'))
    const highest = document.elementsFromPoint(left + width / 2, top + EDGE_PX)
    const first = pointed >= 0 ? pointed : all.findIndex((row) => highest.includes(row))
    if (first < 0) return null
    const rows = all.slice(first, first + 3).map((row) => ({ row, top: row.getBoundingClientRect().top }))
    return { scroller, rows, above: all.slice(Math.max(0, first - 2), first) }
  }

  override componentDidUpdate(_props: unknown, _state: unknown, anchors: Anchors | null): void {
    if (!anchors) return
    const kept = anchors.rows.find(({ row }) => row.isConnected && !hasRisen(row, anchors.above))
    if (kept) anchors.scroller.scrollTop += kept.row.getBoundingClientRect().top - kept.top
  }

  override render(): ReactNode {
    return this.props.children
  }
}

/** News takes a row past the others, and nobody wants to be taken along. */
function hasRisen(row: Element, above: Element[]): boolean {
  const left = above.filter((one) => one.isConnected)
  const isBelow = (one: Element) => (row.compareDocumentPosition(one) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0
  return left.length > 0 && left.every(isBelow)
}

export function scrollerOf(element: Element): Element | null {
  const parent = element.parentElement
  if (!parent || (parent.scrollHeight > parent.clientHeight && getComputedStyle(parent).overflowY !== 'visible'))
    return parent
  return scrollerOf(parent)
}
