/** For what must not keep anything else from happening. Null when it fails. */
export function quietly<T>(work: () => T): T | null {
  try {
    return work()
  } catch {
    return null
  }
}
