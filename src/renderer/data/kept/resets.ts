type Reset = (samePractice: boolean) => void

const resets = new Set<Reset>()
let epoch = 0
let replacing = false

/** Registers what must be forgotten about one person and practice. A module that was never loaded holds nothing. */
export function onReset(reset: Reset): () => void {
  resets.add(reset)
  return () => void resets.delete(reset)
}

/**
 * Runs at sign-out, at a practice switch, and when another person signs in. With `samePractice` the same person goes on
 * in the same practice, and only what was read with the keys must go.
 */
export function resetPage({ samePractice = false } = {}): void {
  epoch += 1
  replacing = false
  for (const reset of resets) {
    try {
      reset(samePractice)
    } catch (error) {
      reportError(error)
    }
  }
}

/** Call before a wait; the returned check says whether its result still belongs to the current person and practice. */
export function sameSession(): () => boolean {
  const started = epoch
  return () => started === epoch && !replacing
}

/**
 * Runs what puts another session in place of the current one; `resetPage` follows its success. The main process changes
 * over before it answers, so a save that was waiting for something must not go on meanwhile.
 */
export async function replaceSession(replace: () => Promise<unknown>): Promise<void> {
  replacing = true
  try {
    await replace()
  } catch (error) {
    replacing = false
    throw error
  }
}
