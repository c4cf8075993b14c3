import { reloadQueries } from '#renderer/data/queryClient.ts'
import { useLoad } from '#renderer/data/useLoad.ts'
import { MINUTE_MS } from '#shared/day.ts'

const KEY = ['lines', 'all'] as const

/** The lines as the service has them, with their closures and 911 states. */
export const useServerLines = () =>
  useLoad({ key: KEY, load: () => window.kivo.lineControls.all(), live: { signals: ['line'], pollMs: 5 * MINUTE_MS } })

export const reloadServerLines = (): Promise<void> => reloadQueries(KEY)
