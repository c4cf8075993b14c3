import { useQueries, type UseQueryResult } from '@tanstack/react-query'

import { queryClient } from '#renderer/data/queryClient.ts'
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
  data: sources.reduce<SearchData>((all, { data }) => ({ ...all, ...data }), NOTHING),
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
  return useQueries({ queries, combine }, queryClient)
}
