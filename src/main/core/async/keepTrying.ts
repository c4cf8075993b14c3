import { setTimeout } from 'node:timers/promises'

const FIRST_MS = 1000
const LAST_MS = 60_000

/**
 * Retries with exponential back-off, capped at a minute, until the work returns true. False when it is no longer
 * wanted.
 */
export async function keepTrying(work: () => Promise<boolean>, isWanted: () => boolean): Promise<boolean> {
  for (let ms = FIRST_MS; isWanted(); ms = Math.min(ms * 2, LAST_MS)) {
    if (await work().catch(() => false)) return isWanted()
    await setTimeout(ms, null, { ref: false })
  }
  return false
}
