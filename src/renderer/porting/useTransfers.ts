import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'

const KEY = ['porting', 'transfers'] as const

/** The requests to bring numbers in. Only owners and admins may read them. */
export const useTransfers = (enabled: boolean) =>
  useLoad({ key: KEY, load: () => window.kivo.porting.list(), live: { signals: ['line'] }, enabled })

export const reloadTransfers = (): Promise<void> => reloadQueries(KEY)
