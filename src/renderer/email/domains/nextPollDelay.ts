import { MINUTE_MS } from '#shared/time/day.ts'

const POLL_FAST_MS = 5000
const POLL_SLOW_MS = 30_000
const POLL_MAX_MS = 5 * MINUTE_MS

/** How long DNS checks stay frequent; after that, people hear that it can take a while. */
export const POLL_FAST_FOR_MS = 2 * MINUTE_MS

/** The service refused the last check because there were too many. */
export interface Limited {
  retry_after?: number
}

/** The wait before the next check, by the time since the first. */
export function nextPollDelay(elapsedMs: number, limited: Limited | null): number {
  const base = elapsedMs < POLL_FAST_FOR_MS ? POLL_FAST_MS : POLL_SLOW_MS
  if (!limited) return base
  const hint = (limited.retry_after ?? 0) * 1000
  return Math.min(Math.max(POLL_SLOW_MS, 2 * base, hint), POLL_MAX_MS)
}
