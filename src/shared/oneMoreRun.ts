/**
 * Work that brings something up to date, one run at a time. Whoever asks during a run gets the one after it: what they
 * heard of may have come too late for the first.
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
