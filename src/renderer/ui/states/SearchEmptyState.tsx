/*
 * Draws the empty state of a search that found no one, with a button that calls `onClear`. The
 * owner of the query has to empty it there, as nothing is kept here.
 */
import type { ReactNode } from 'react'

import { ActionButton } from '#ui/ActionButton.tsx'
import { TeamIcon } from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'

import { searchEmptyCopy } from './stateCopy.ts'

export interface SearchEmptyStateProps {
  query: string
  onClear: () => void
  icon?: ReactNode
}

export function SearchEmptyState({ query, onClear, icon = <TeamIcon size={22} /> }: SearchEmptyStateProps) {
  const { title, text, action } = searchEmptyCopy(query)
  return (
    <EmptyState
      icon={icon}
      title={title}
      text={text}
      action={<ActionButton onClick={onClear}>{action}</ActionButton>}
    />
  )
}
