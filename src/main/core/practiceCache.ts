interface Kept<Value> {
  value: Value
  fetchedAt: string
}

export interface PracticeCacheDeps {
  epochGuard: () => () => boolean
  now: () => number
}

/**
 * The service's last good answer about a practice, for when it can't be reached. Whoever makes one clears it with the
 * practice's data, through `onFilePurged` or `onSessionEnd`.
 */
export function createPracticeCache<Value>({ epochGuard, now }: PracticeCacheDeps) {
  let kept: (Kept<Value> & { practiceId: string }) | null = null

  return {
    get: (practiceId: string): Kept<Value> | null => (kept?.practiceId === practiceId ? kept : null),
    /** Call before the request. The returned function keeps the answer, unless the session has changed meanwhile. */
    keeper: (practiceId: string) => {
      const isCurrent = epochGuard()
      return (value: Value) => {
        if (isCurrent()) kept = { practiceId, value, fetchedAt: new Date(now()).toISOString() }
      }
    },
    clear: () => {
      kept = null
    },
  }
}
