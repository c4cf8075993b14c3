import { reloadQueries, setQuery } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { MINUTE_MS } from '#shared/time/day.ts'

const KEY = ['lines', 'all'] as const

/** The lines as the service has them, with their closures and 911 states. */
export const useServerLines = () =>
  useLoad({ key: KEY, load: () => window.kivo.lineControls.all(), live: { signals: ['line'], pollMs: 5 * MINUTE_MS } })

export const reloadServerLines = (): Promise<void> => reloadQueries(KEY)

/** Shows a saved change at once, then reads what the service made of it. */
export function showLineChange(lineId: string, fields: Partial<ServerLine>): void {
  setQuery<ServerLine[]>(KEY, (lines) => lines.map((line) => (line.id === lineId ? { ...line, ...fields } : line)))
  void reloadServerLines()
}
