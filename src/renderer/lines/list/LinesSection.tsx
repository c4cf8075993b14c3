/*
 * Draws one section of numbers: a heading with an optional add link, then either a replacement
 * body or one row per item. The practice badge is read once for the section and handed down to the
 * rows. A row splits its item in two: it keeps the name, the label, the open handler and the
 * action for itself and spreads the remaining facts into a memoized child, so a redraw with equal
 * facts skips that child.
 */
import './linesList.css'
import { memo, type ReactNode } from 'react'

import { PracticeMark } from '#renderer/frame/practice/PracticeBadge.tsx'
import { usePracticeBadge, type Badge } from '#renderer/frame/practice/usePractice.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { cx } from '#ui/cx.ts'
import { PlusIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

import type { LinesListItem } from './lineItems.ts'

export interface LinesSectionProps {
  /** Without one, the rows stand alone. */
  title?: string | undefined
  items: readonly LinesListItem[]
  selectedId?: string | undefined
  /**
   * Needs a title to show up, since the link is drawn inside the heading's block.
   */
  add?: { label: string; onClick: () => void } | undefined
  /** Replaces the rows. */
  body?: ReactNode
}

/** The phone lines, or the fax numbers, in the column of all numbers. */
export function LinesSection({ title, items, selectedId, add, body }: LinesSectionProps) {
  const badge = usePracticeBadge()
  return (
    <section aria-label={title}>
      {title && (
        <div className="kivo-lines-list__section">
          <h2 className="kivo-text-caption kivo-text-strong">{title}</h2>
          {add && (
            <LinkButton icon={<PlusIcon size={14} />} onClick={add.onClick}>
              {add.label}
            </LinkButton>
          )}
        </div>
      )}
      {body || (
        <ul className="kivo-lines-list__rows">
          {items.map((item) => (
            <LineRow key={item.id} item={item} selected={item.id === selectedId} badge={badge} />
          ))}
        </ul>
      )}
    </section>
  )
}

// The page draws again as each of its reads answers, mostly with the same words.
const RowBadge = memo(PracticeMark)
/**
 * React's memo compares the props one by one with Object.is. That works here because the facts
 * arrive spread out as strings, booleans and null, not as one fresh object. The handlers and the
 * action are kept out of the type, because a closure built anew on each draw would defeat the
 * comparison.
 */
const RowFacts = memo(function RowFacts(facts: Omit<LinesListItem, 'name' | 'ariaLabel' | 'onOpen' | 'action'>) {
  const { number, owner, detail, flag, mine, dot } = facts
  return (
    <>
      <span>
        <PhoneDigits>{number}</PhoneDigits>
        {owner && ` · ${owner}`}
      </span>
      {detail && <span>{detail}</span>}
      {(flag || mine) && (
        <span className="kivo-lines-list__tags">
          {flag && <span data-tone={dot}>{flag}</span>}
          {mine && <span>Rings for you</span>}
        </span>
      )}
    </>
  )
})

interface LineRowProps {
  item: LinesListItem
  selected: boolean
  badge: Badge | null
}

function LineRow({ item, selected, badge }: LineRowProps) {
  // Whatever isn't named here ends up in RowFacts. A new field of LinesListItem that holds a
  // function or an object must be picked out on this line, or it can make that child draw every
  // time.
  const { name, ariaLabel, onOpen, action, ...facts } = item
  return (
    <li className={cx('kivo-lines-list__row', selected && 'kivo-lines-list__row--current')}>
      <div className="kivo-text-quiet kivo-lines-list__words">
        <span className="kivo-lines-list__name">
          {item.dot && <StatusDot tone={item.dot} />}
          {badge && <RowBadge {...badge} />}
          <button
            type="button"
            className="kivo-lines-list__open"
            aria-label={ariaLabel}
            aria-current={selected ? 'page' : undefined}
            onClick={onOpen}
          >
            {name}
          </button>
        </span>
        <RowFacts {...facts} />
      </div>
      {action && (
        <ActionButton
          look={action.filled ? 'filled' : 'tinted'}
          className="kivo-lines-list__action"
          aria-label={`${action.label}: ${name}`}
          busy={action.busy}
          onClick={action.onClick}
        >
          {action.label}
        </ActionButton>
      )}
    </li>
  )
}
