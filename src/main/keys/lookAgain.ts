import { setTimeout } from 'node:timers/promises'

import { attempt } from '#main/core/async/attempt.ts'

const AFTER_MS = [5000, 30_000, 120_000]

export type LookAgain = typeof lookAgain

/**
 * Repeats after a rotation what brings the new version to devices that lack it. A hand-over replaces the one before it,
 * so another computer that began one before the rotation and ends it afterwards takes the new version away again.
 */
export async function lookAgain(
  work: () => Promise<unknown>,
  isWanted: () => boolean,
  failed: (error: unknown) => void,
): Promise<void> {
  for (const ms of AFTER_MS) {
    await setTimeout(ms, null, { ref: false })
    if (!isWanted()) return
    await attempt(work, failed)
  }
}
