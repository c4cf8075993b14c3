import { useLoad } from '#renderer/data/useLoad.ts'
import type { RingingPeople } from '#shared/lines.ts'

const LIVE = { signals: ['line', 'my-calls'], pollMs: false } as const

/** The people on a line with their devices; null from a service that doesn't tell. */
export const useRinging = (lineId: string) =>
  useLoad({ key: ['lines', 'ringing', lineId], load: () => window.kivo.lineControls.ringing(lineId), live: LIVE })

/** By line id. A line whose read failed has null, and its status then names nobody. */
export function useRingingOfAll(lineIds: readonly string[]): Record<string, RingingPeople | null> {
  const read = async (id: string) => [id, await window.kivo.lineControls.ringing(id).catch(() => null)] as const
  const { data = {} } = useLoad({
    key: ['lines', 'ringingOfAll', lineIds],
    load: async () => Object.fromEntries(await Promise.all(lineIds.map(read))),
    live: LIVE,
    keepPrevious: true,
  })
  return data
}
