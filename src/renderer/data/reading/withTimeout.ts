export const SOURCE_TIMEOUT_MS = 10_000

/** For a screen with several sources: a slow one counts as failed, and doesn't hold up the rest. */
export function withTimeout<T>(read: Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = window.setTimeout(() => reject(new Error('timeout')), SOURCE_TIMEOUT_MS)
    read.then(resolve, reject).finally(() => window.clearTimeout(timer))
  })
}
