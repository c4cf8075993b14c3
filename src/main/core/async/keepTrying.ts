import { setTimeout } from 'node:timers/promises'

const FIRST_MS = 1000
const LAST_MS = 60_000

/**
 * Retries with exponential back-off, capped at a minute, until the work returns true. False when it is no longer
 * wanted. `waits` receives a function that ends the pause, for when the connection is back.
 */
export async function keepTrying(
  work: () => Promise<boolean>,
  isWanted: () => boolean,
  waits: (goOn: () => void) => void = () => {},
): Promise<boolean> {
  let ms = FIRST_MS
  while (isWanted()) {
    if (await work().catch(() => false)) return isWanted()
    const wasEnded = new Promise<number>((resolve) => waits(() => resolve(FIRST_MS)))
    ms = await Promise.race([setTimeout(ms, Math.min(ms * 2, LAST_MS), { ref: false }), wasEnded])
  }
  return false
}
