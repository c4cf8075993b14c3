import { randomUUID } from 'node:crypto'

import { DAY_MS, MINUTE_MS } from '#shared/day.ts'

/** Longer than a text with pictures takes to go out. */
const PROMPT_MS = 2 * MINUTE_MS
/** Longer than a text waits. In an id made elsewhere, the first digits hardly ever name a time in that span. */
const LONGEST_WAIT_MS = 7 * DAY_MS

/**
 * A random UUID whose first 12 digits are the time at which the text was written. From the service, the practice's other
 * computers only learn when it went out.
 */
export function newTextId(writtenAt: number): string {
  const time = writtenAt.toString(16).padStart(12, '0')
  return `${time.slice(0, 8)}-${time.slice(8)}${randomUUID().slice(13)}`
}

/** Whether a row of `messages`, "sms_out_" and such an id, had to wait before it went out, as for a connection. */
export const hadToWait = (text: string) => `(substr(${text}.id, 9, 8) || substr(${text}.id, 18, 4)
  BETWEEN printf('%012x', ${text}.created_at - ${LONGEST_WAIT_MS}) AND printf('%012x', ${text}.created_at - ${PROMPT_MS}))`
