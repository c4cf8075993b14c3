import { shortError } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'

/** A set of listeners. One that throws is logged, and the others still run. */
export function createListeners<Details extends unknown[] = []>() {
  const all = new Set<(...details: Details) => void>()
  return {
    add: (listener: (...details: Details) => void) => {
      all.add(listener)
      return () => void all.delete(listener)
    },
    tell: (...details: Details) => {
      const hearing = [...all]
      for (const listener of hearing) {
        try {
          listener(...details)
        } catch (error) {
          logger.warn('listener_failed', { error: shortError(error) })
        }
      }
    },
    clear: () => all.clear(),
  }
}
