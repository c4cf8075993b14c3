/** Returns null instead of throwing. For work whose failure must not stop anything else. */
export function quietly<T>(work: () => T): T | null {
  try {
    return work()
  } catch {
    return null
  }
}
