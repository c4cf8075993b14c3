/**
 * Single flight with a trailing run: a caller during a run gets the next one, since its change may have come too late
 * for the current one.
 */
export function oneMoreRun<T>(work: () => Promise<T>): () => Promise<T> {
  let running: Promise<T> | null = null
  let next: Promise<T> | null = null

  function start(): Promise<T> {
    const run = work().finally(() => {
      running = null
    })
    running = run
    return run
  }

  return () => {
    if (next) return next
    if (!running) return start()
    next = running
      .catch(() => {})
      .then(() => {
        next = null
        return start()
      })
    return next
  }
}
