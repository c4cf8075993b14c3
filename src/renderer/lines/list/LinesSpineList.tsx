import { memo, type ReactNode } from 'react'

import './linesList.css'
import { PracticeBadge } from '#renderer/frame/practice/PracticeBadge.tsx'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Banner } from '#ui/Banner.tsx'
import { PlusIcon } from '#ui/icons/icons.ts'
import { SearchField } from '#ui/SearchField.tsx'
import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

import type { LinesListItem } from './lineItems.ts'

const SEARCH_ABOVE = 5

export interface LinesSpineListProps {
  items: readonly LinesListItem[]
  selectedId?: string
  onAdd?: (() => void) | undefined
  query?: string
  onQuery?: (query: string) => void
  /** Replaces the rows. */
  body?: ReactNode
  error?: string | null
  /** Above the rows, such as a note that they may be out of date. */
  notice?: ReactNode
  footer?: ReactNode
  footerFirst?: boolean
  sectionLabel?: string | undefined
  extra?: ReactNode
}

export function LinesSpineList(props: LinesSpineListProps) {
  const { items, selectedId, onAdd, query = '', onQuery, body, error, footer, footerFirst, sectionLabel } = props
  return (
    <nav className="kivo-lines-list" aria-label="Lines">
      <div className="kivo-lines-list__head">
        <h1>Lines {items.length > 0 && <span className="kivo-lines-list__count">{items.length}</span>}</h1>
        {onQuery && (items.length > SEARCH_ABOVE || query) && (
          <SearchField label="Find a line" value={query} onChange={onQuery} />
        )}
        {error && <Banner tone="urgent">{error}</Banner>}
      </div>
      <div className="kivo-lines-list__scroll">
        {props.notice}
        {footerFirst && footer}
        {body || (
          <>
            {sectionLabel && <h2 className="kivo-text-caption kivo-lines-list__section">{sectionLabel}</h2>}
            <ul className="kivo-lines-list__rows">
              {items.map((item) => (
                <LineRow key={item.id} item={item} selected={item.id === selectedId} />
              ))}
            </ul>
            {props.extra}
          </>
        )}
        {!footerFirst && footer}
      </div>
      {onAdd && (
        <ActionButton className="kivo-lines-list__add" onClick={onAdd}>
          <PlusIcon size={16} />
          Add a line
        </ActionButton>
      )}
    </nav>
  )
}

// The page draws again as each of its reads answers, mostly with the same words.
const RowBadge = memo(PracticeBadge)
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
          {mine && <span data-tone="tint">Rings for you</span>}
        </span>
      )}
    </>
  )
})

function LineRow({ item, selected }: { item: LinesListItem; selected: boolean }) {
  const { name, ariaLabel, onOpen, action, ...facts } = item
  return (
    <li className="kivo-lines-list__row">
      <div className="kivo-text-quiet kivo-lines-list__words">
        <span className="kivo-lines-list__name">
          {item.dot && <StatusDot tone={item.dot} />}
          <RowBadge />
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
