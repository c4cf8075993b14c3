/*
 * Keeps the filter of the contact list and derives from it and the directory what the page shows.
 * The shown entries follow the filter directly, while counts and known tags come from a deferred
 * copy of the contacts. The list's state depends on both the directory and the number of shown
 * entries.
 */
import { useDeferredValue, useMemo, useState } from 'react'

import type { Directory } from '#renderer/data/clients/useDirectory.ts'
import type { Load } from '#renderer/data/reading/useLoad.ts'

import { allTags, contactFilter, NO_FILTER, statusCounts, type ContactFilter } from './contactRules.ts'

export type ListState = 'loading' | 'error' | 'locked' | 'waiting' | 'empty' | 'nomatch' | 'list'

/**
 * One shared array, so the memos below don't see a new one on each render while there is no data.
 */
const NONE: never[] = []

function listState({ data, failed, stale }: Load<Directory>, shownCount: number): ListState {
  // A stale directory without entries doesn't prove that there are no contacts, so it has to be
  // caught before 'empty'. With entries, a stale one is still listed.
  if (failed || (stale && data?.entries.length === 0)) return 'error'
  if (!data) return 'loading'
  if (data.state !== 'ready') return data.state === 'locked' ? 'locked' : 'waiting'
  if (data.entries.length === 0) return 'empty'
  return shownCount === 0 ? 'nomatch' : 'list'
}

export type ContactListModel = ReturnType<typeof useContactList>

/** The filters and what passes them. */
export function useContactList(directory: Load<Directory>) {
  const [filter, setFilter] = useState(NO_FILTER)
  const entries = directory.data?.entries ?? NONE

  const contacts = useMemo(() => entries.map(({ contact }) => contact), [entries])
  // The list is drawn first: each of these looks at every contact.
  const counted = useDeferredValue(contacts, NONE)
  const counts = useMemo(() => statusCounts(counted), [counted])
  const knownTags = useMemo(() => allTags(counted), [counted])
  const shown = useMemo(() => {
    if (filter === NO_FILTER) return entries
    const passes = contactFilter(filter)
    return entries.filter(({ contact }) => passes(contact))
  }, [entries, filter])

  return {
    state: listState(directory, shown.length),
    contacts,
    shown,
    counts,
    knownTags,
    filter,
    // Merges into the current filter, so two changes in a row both hold.
    changeFilter: (change: Partial<ContactFilter>) => setFilter((current) => ({ ...current, ...change })),
    showEveryone: () => setFilter(NO_FILTER),
    // Starts from NO_FILTER, so a status or tag chosen earlier can't hide the match.
    showOnly: (query: string) => setFilter({ ...NO_FILTER, query }),
  }
}
