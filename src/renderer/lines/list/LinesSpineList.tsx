/*
 * Lays out the column of numbers: a head with the count, the search and an error, then the notice,
 * the phone rows, the extra content and the fax section. It holds no state of its own: the query
 * and the selection come in as props, and changes go out through callbacks.
 */
import './linesList.css'
import type { ReactNode } from 'react'

import { Banner } from '#ui/Banner.tsx'
import { SearchField } from '#ui/SearchField.tsx'

import type { LinesListItem } from './lineItems.ts'
import { LinesSection } from './LinesSection.tsx'

/**
 * Five items show no search field, six do.
 */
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
  fax?: ReactNode
  faxFirst?: boolean
  /**
   * Left out while a body replaces the rows.
   */
  extra?: ReactNode
}

export function LinesSpineList(props: LinesSpineListProps) {
  // A query that isn't empty keeps the search field up, even when few items are left.
  const { items, selectedId, onAdd, query = '', onQuery, body, error, fax, faxFirst } = props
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
        {faxFirst && fax}
        <LinesSection
          title={fax || onAdd ? 'Phone lines' : undefined}
          items={items}
          selectedId={selectedId}
          add={onAdd && { label: 'Add a line', onClick: onAdd }}
          body={body}
        />
        {!body && props.extra}
        {!faxFirst && fax}
      </div>
    </nav>
  )
}
