import { useQueries, type UseQueryResult } from '@tanstack/react-query'
import { useMemo } from 'react'

import { queryClient } from '#renderer/data/reading/queryClient.ts'
import type { SearchData, SearchSource, ShellProps } from '#renderer/frame/shell/feature.ts'

import { SEARCH_KEY } from './searchKey.ts'

const NOTHING: SearchData = {
  contacts: [],
  conversations: [],
  forms: [],
  settings: [],
  newNewsletterPath: null,
  fax: null,
}

const combine = (sources: UseQueryResult<Partial<SearchData>>[]) => ({
  // A function, because the library would compare thousands of people with those of the last opening.
  merge: () => sources.reduce<SearchData>((all, { data }) => ({ ...all, ...data }), NOTHING),
  loading: sources.some(({ isPending }) => isPending),
  incomplete: sources.some(({ isError, data }) => isError && !data),
})

/** Reads every feature's lists at each opening. The lists of the last opening serve meanwhile, and if a read fails. */
export function useSearchData(sources: readonly SearchSource[], shell: ShellProps) {
  const queries = sources.map((load, index) => ({
    queryKey: [...SEARCH_KEY, index, shell.admin],
    queryFn: () => load(shell),
    retry: false,
    structuralSharing: false,
    gcTime: Infinity,
  }))
  const { merge, ...state } = useQueries({ queries, combine }, queryClient)
  return { ...state, data: useMemo(() => merge(), [merge]) }
}
