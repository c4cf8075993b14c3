import { useLoad } from '#renderer/data/reading/useLoad.ts'

/** How a line screens new callers. Null for a line without call screening. */
export const useScreening = (lineId: string) =>
  useLoad({
    key: ['lines', 'screening', lineId],
    load: () => window.kivo.callScreening.get(lineId),
    live: { signals: ['line'], pollMs: false },
  })
