/*
 * Renders one navigation button in two layouts: a rail icon with a tooltip, or a full row with
 * label, count and chevron. Both share the same button state, spoken text and dot, worked out
 * before the layouts part. The count and the dot are hidden from screen readers, so the spoken
 * text has to carry what they mean.
 */
import './nav.css'
import { Tooltip } from 'antd'
import { cloneElement, type ReactElement } from 'react'

import { cx } from '#ui/cx.ts'
import { ChevronDownIcon } from '#ui/icons/icons.ts'

import { NavCount } from './NavCount.tsx'
import { navAriaLabel, unreadCount } from './navCounts.ts'

/**
 * Each phrase starts with its own comma because it is joined straight onto the label; a custom
 * dotLabel needs its own separator too.
 */
const DOT_WORDS = { coral: ', something urgent to fix', tint: ', things to fix' }

export interface NavItemProps {
  label: string
  icon?: ReactElement<{ size?: number }> | undefined
  count?: number | undefined
  active?: boolean
  /** Stands inside an open group. */
  sub?: boolean
  /** Given, the item heads a group. */
  expanded?: boolean | undefined
  /** Draws the narrow rail of icons. */
  collapsed?: boolean
  dot?: 'tint' | 'coral' | null | undefined
  dotLabel?: string | undefined
  onClick?: (() => void) | undefined
}

export function NavItem({
  label,
  icon,
  count,
  active = false,
  sub = false,
  expanded,
  collapsed = false,
  dot,
  dotLabel,
  onClick,
}: NavItemProps) {
  const unread = unreadCount(count)
  // False still means a group, a closed one; undefined means a plain item and leaves aria-expanded
  // off the button.
  const group = expanded !== undefined
  const words = navAriaLabel(label, count)
  const spoken = words + (dot ? (dotLabel ?? DOT_WORDS[dot]) : '')
  // Without an explicit type, a button inside a form would submit it.
  const state = {
    type: 'button' as const,
    onClick,
    'aria-current': active ? ('page' as const) : undefined,
    'aria-expanded': expanded,
  }
  const mark = dot && (
    <span
      className={cx('kivo-nav-dot', dot === 'coral' && 'kivo-nav-dot--coral', collapsed && 'kivo-nav-dot--rail')}
      aria-hidden
    />
  )

  // The rail has no visible label, so the spoken text is always rendered; the tooltip leaves out
  // the dot's words.
  if (collapsed)
    return (
      <Tooltip title={words} placement="right" mouseEnterDelay={0.3}>
        <button {...state} className={cx('kivo-nav', 'kivo-nav--rail', active && 'kivo-nav--active')}>
          {icon && <span className="kivo-nav__icon">{cloneElement(icon, { size: 20 })}</span>}
          <span className="kivo-spoken">{spoken}</span>
          <NavCount count={count} className="kivo-nav__count--rail" />
          {mark}
        </button>
      </Tooltip>
    )

  // The visible label is hidden from screen readers when the spoken text says more, so it isn't
  // read twice. A closed group with unread items drops its chevron and shows the count in that
  // place; opening it brings the chevron back.
  return (
    <button
      {...state}
      className={cx('kivo-nav', sub && 'kivo-nav--sub', group && 'kivo-nav--group', active && 'kivo-nav--active')}
    >
      {icon && !sub && <span className="kivo-nav__icon">{icon}</span>}
      <span className="kivo-text-cut kivo-nav__label" aria-hidden={spoken !== label}>
        {label}
      </span>
      {spoken !== label && <span className="kivo-spoken">{spoken}</span>}
      {mark}
      <NavCount count={count} />
      {group && (expanded || !unread) && (
        <ChevronDownIcon size={14} className={cx('kivo-nav__chevron', !expanded && 'kivo-nav__chevron--closed')} />
      )}
    </button>
  )
}
