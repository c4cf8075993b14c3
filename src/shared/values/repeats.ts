import { MINUTE_MS } from '#shared/time/day.ts'

/** So long after a lost answer, an equal request counts as a repeat. Later it could take effect twice. */
export const REPEAT_MS = 10 * MINUTE_MS
