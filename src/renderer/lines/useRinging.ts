import { queryClient } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { RingingPeople } from '#shared/lines/lines.ts'

const LIVE = { signals: ['line', 'my-calls'], pollMs: false } as const

/** The people on a line with their devices; null from a service that doesn't tell. */
export const useRinging = (lineId: string) =>
  useLoad({ key: ['lines', 'ringing', lineId], load: () => window.kivo.lineControls.ringing(lineId), live: LIVE })

type ByLine = Record<string, RingingPeople | null>

/** A line whose read fails keeps its last answer, so that "Rings nobody" doesn't turn into "Open". */
export function useRingingOfAll(lineIds: readonly string[]): ByLine {
  const key = ['lines', 'ringingOfAll', lineIds] as const
  const last = (id: string) => queryClient.getQueryData<ByLine>(key)?.[id] ?? null
  const read = async (id: string) => [id, await window.kivo.lineControls.ringing(id).catch(() => last(id))] as const
  const { data = {} } = useLoad({
    key,
    load: async () => Object.fromEntries(await Promise.all(lineIds.map(read))),
    live: LIVE,
    keepPrevious: true,
  })
  return data
}
