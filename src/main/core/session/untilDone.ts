import { createRetries } from '#main/core/async/retries.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'

import { sessionEpoch } from './sessionEpoch.ts'

/**
 * Returns a function that starts the work in the background, for as long as the session lasts. The work resolves with
 * whether it is done, and is repeated until it is. `failed` is the log event for an attempt that throws.
 */
export function untilDone(failed: string, work: () => Promise<boolean>): () => void {
  const failedWith = warnOf(logger.warn, failed)
  return createRetries(async () => (await work().catch(failedWith)) === true, sessionEpoch.guard)
}
