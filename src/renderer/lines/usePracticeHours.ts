import { useLoad } from '#renderer/data/useLoad.ts'
import { MINUTE_MS } from '#shared/day.ts'

/** The answer is null from a service that keeps no hours; its `hours` is null while none are saved. */
export const usePracticeHours = (enabled = true) =>
  useLoad({
    key: ['lines', 'hours'],
    load: () => window.kivo.lineControls.hours(),
    live: { signals: ['line'], pollMs: 5 * MINUTE_MS },
    enabled,
  })
