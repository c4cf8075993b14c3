import { setTimeout } from 'node:timers/promises'

const FIRST_MS = 1000
const LAST_MS = 60_000

/**
 * Tries until the work tells that it is done, each time after twice as long, once a minute in the end. False when it is no
 * longer wanted.
 */
export async function keepTrying(work: () => Promise<boolean>, isWanted: () => boolean): Promise<boolean> {
  for (let ms = FIRST_MS; isWanted(); ms = Math.min(ms * 2, LAST_MS)) {
    if (await work().catch(() => false)) return isWanted()
    await setTimeout(ms, null, { ref: false })
  }
  return false
}
