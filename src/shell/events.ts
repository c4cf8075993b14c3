import type { Off } from './api.ts'

/** A typed list of listeners for each event; one that fails stops none of the others. */
export function createEvents<Events extends { [E in keyof Events]: unknown[] }>() {
  const listeners = new Map<keyof Events, Set<{ hear: (...details: never) => void }>>()

  return {
    on: <E extends keyof Events>(event: E, hear: (...details: Events[E]) => void): Off => {
      const added = { hear }
      const heard = listeners.get(event) ?? new Set()
      listeners.set(event, heard.add(added))
      return () => void heard.delete(added)
    },
    emit: <E extends keyof Events>(event: E, ...details: Events[E]): void => {
      for (const { hear } of listeners.get(event) ?? []) {
        try {
          hear(...(details as never))
        } catch (error) {
          console.error(error)
        }
      }
    },
  }
}
