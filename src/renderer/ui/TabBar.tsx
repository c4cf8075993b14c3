/*
 * Draws a row of tabs and reports the chosen one; the parent holds `value` and shows the matching
 * content itself. A click and an arrow key both end in `onChange`, and the key also moves the
 * focus, through the elements that `tabs` keeps by index.
 */
import './tabs.css'
import { useRef, type KeyboardEvent, type ReactNode } from 'react'

import { arrowIndex } from './arrowIndex.ts'
import { cx } from './cx.ts'

export interface TabItem<T extends string> {
  value: T
  label: ReactNode
  /**
   * Zero shows no count, the same as leaving it out.
   */
  count?: number | undefined
}

export interface TabBarProps<T extends string> {
  items: readonly TabItem<T>[]
  value: T
  onChange: (value: T) => void
  'aria-label': string
}

export function TabBar<T extends string>({ items, value, onChange, 'aria-label': label }: TabBarProps<T>) {
  const tabs = useRef<(HTMLButtonElement | null)[]>([])
  // -1 when no item has the value: no tab is then marked as selected, but `Math.max` below keeps
  // the first one reachable with Tab.
  const selected = items.findIndex((item) => item.value === value)

  function move(event: KeyboardEvent, from: number) {
    // Wraps at both ends: of three tabs, ArrowRight on index 2 gives (2 + 1) % 3 = 0.
    const target = arrowIndex(event, from, items.length)
    const item = target === null ? undefined : items[target]
    if (!item || target === null) return
    onChange(item.value)
    tabs.current[target]?.focus()
  }

  return (
    <div className="kivo-tabs" role="tablist" aria-label={label}>
      {items.map((item, index) => (
        <button
          key={item.value}
          ref={(tab) => {
            tabs.current[index] = tab
          }}
          type="button"
          role="tab"
          aria-selected={index === selected}
          tabIndex={index === Math.max(selected, 0) ? 0 : -1}
          className={cx('kivo-tabs__tab', index === selected && 'kivo-tabs__tab--selected')}
          onClick={() => onChange(item.value)}
          onKeyDown={(event) => move(event, index)}
        >
          {item.label}
          {item.count ? <span className="kivo-tabs__count">{item.count}</span> : null}
        </button>
      ))}
    </div>
  )
}
