import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { recordOf } from '#shared/values/read.ts'

const KEY = ['lines', 'aiOff'] as const

const isAiOff = async (lineId: string) => recordOf(await window.kivo.lines.getAiAssistant(lineId)).enabled === false

export const reloadAiOff = () => reloadQueries(KEY)

interface AiOff {
  loading: boolean
  /** Null if the read failed. */
  isOff: (lineId: string) => boolean | null
}

/** Tells whether a line's AI receptionist is turned off, so that its calls go to voicemail. */
export function useAiOff(lineIds: readonly string[]): AiOff {
  const { data, loading, failed, stale } = useLoad({
    key: [...KEY, ...lineIds],
    load: async () => {
      const off = await Promise.all(lineIds.map(isAiOff))
      return lineIds.filter((_id, at) => off[at])
    },
    enabled: lineIds.length > 0,
    live: { signals: ['line'] },
  })
  return { loading, isOff: (lineId) => (failed || stale ? null : !!data?.includes(lineId)) }
}
