/** Those who want to hear of something. One that fails doesn't keep it from the others. */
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
        } catch {
          // Each listener logs its own failures.
        }
      }
    },
    clear: () => all.clear(),
  }
}
