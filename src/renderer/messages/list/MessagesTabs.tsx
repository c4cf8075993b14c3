/*
 * Draws the tabs with their unread counts and keeps the chosen one in view. A ResizeObserver
 * reveals the selected tab and marks the sides on which the strip is cut off; scrolling renews the
 * same marks. The marks are attributes set directly on the element, so scrolling causes no React
 * render.
 */
import { memo, useEffect, useRef } from 'react'

import { TabBar } from '#ui/TabBar.tsx'

import { itemsOfTab, unreadCount, type MessageListItem, type MessagesTab } from './listItems.ts'

const MESSAGES_TAB_LABEL = { all: 'All', texts: 'Texts', secure: 'Secure chat', website: 'Website', group: 'Group' }

const messagesTabs = (groupAvailable: boolean): MessagesTab[] =>
  (['all', 'texts', 'secure', 'website', 'group'] as const).filter((tab) => groupAvailable || tab !== 'group')

/**
 * Differences of up to one pixel count as fully scrolled. A 400 pixel strip in a 300 pixel box is
 * cut at the end at scrollLeft 0, and at the start at 100.
 */
function markCutSides(strip: HTMLElement): void {
  strip.toggleAttribute('data-cut-start', strip.scrollLeft > 1)
  strip.toggleAttribute('data-cut-end', strip.scrollWidth - strip.clientWidth - strip.scrollLeft > 1)
}

export interface MessagesTabsProps {
  tab: MessagesTab
  onTab: (tab: MessagesTab) => void
  groupAvailable: boolean
  allItems: MessageListItem[]
  linesOfOthers: ReadonlySet<string>
}

/** The tabs in one line that scrolls sideways where it doesn't fit. Their counts go through thousands of conversations. */
export const MessagesTabs = memo(function MessagesTabs(props: MessagesTabsProps) {
  const { tab, onTab, groupAvailable, allItems, linesOfOthers } = props
  const strip = useRef<HTMLDivElement>(null)

  useEffect(() => {
    const element = strip.current
    if (!element) return
    let isRevealed = false
    // It first reports once the tabs have their places: asking for those any sooner would hold up the page.
    const observer = new ResizeObserver(() => {
      // Only the first report after a tab change scrolls; a later resize must not pull the strip
      // back from where the user left it.
      if (!isRevealed)
        element.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
      isRevealed = true
      markCutSides(element)
    })
    // The children are watched too, since their width can change while the strip's own box stays
    // the same.
    for (const box of [element, ...element.children]) observer.observe(box)
    return () => observer.disconnect()
  }, [tab])

  const items = messagesTabs(groupAvailable).map((value) => ({
    value,
    label: MESSAGES_TAB_LABEL[value],
    count: value === 'all' || value === 'secure' ? unreadCount(itemsOfTab(allItems, value), linesOfOthers) : undefined,
  }))
  return (
    <div ref={strip} className="kivo-messages-list__tabs" onScroll={(event) => markCutSides(event.currentTarget)}>
      <TabBar aria-label="Show" items={items} value={tab} onChange={onTab} />
    </div>
  )
})
