const resets = new Set<() => void>()
let epoch = 0

/** Registers what must be forgotten about one person and practice. A module that was never loaded holds nothing. */
export function onReset(reset: () => void): () => void {
  resets.add(reset)
  return () => void resets.delete(reset)
}

/** Runs at sign-out, at a practice switch, and when another person signs in. */
export function resetPage(): void {
  epoch += 1
  for (const reset of resets) {
    try {
      reset()
    } catch (error) {
      reportError(error)
    }
  }
}

/** Call before a wait; the returned check says whether its result still belongs to the current person and practice. */
export function sameSession(): () => boolean {
  const started = epoch
  return () => started === epoch
}
