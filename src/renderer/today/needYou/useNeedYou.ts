import { createContext, use } from 'react'

import { needCounts } from './needYouRow.ts'
import type { useNeedYouSources } from './useNeedYouSources.ts'

/** Without the provider nobody knows who is waiting, which counts as a failure. */
export const NeedYouContext = createContext<ReturnType<typeof useNeedYouSources>>({
  rows: [],
  counts: needCounts([]),
  loading: false,
  failed: true,
  shut: false,
  filling: false,
  refresh: async () => {},
})

export const useNeedYou = () => use(NeedYouContext)
