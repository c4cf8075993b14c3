// The practice's other computers learn from the service only when a text went out. Up to when its writer had read what the
// client wrote is in its id: a random UUID whose first 12 digits are that time, in milliseconds. Three texts that were
// written on March 2, 2026, at 9 p.m. UTC:
//
//   019cb059-c880-481a-b6f7-9162db49388b  in the conversation: 9 p.m.
//   019cb022-da00-4180-a16f-97925a84766c  outside it, such as news of a visit: an hour before, 8 p.m.
//   f76cef4e-5e2b-4398-a5e8-12c3a37726fb  an offer that waits for the morning: no time, as nobody had read anything for it
import { randomUUID } from 'node:crypto'

import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/time/day.ts'

/** Longer than a text with pictures takes to go out. */
const PROMPT_MS = 2 * MINUTE_MS
/** Longer than a text waits. In an id made elsewhere, the first digits hardly ever name a time in that span. */
const LONGEST_WAIT_MS = 7 * DAY_MS

export function newTextId(writtenAt: number, isReply = true, isScheduled = false): string {
  if (isScheduled && !isReply) return randomUUID()
  const time = (isReply ? writtenAt : writtenAt - HOUR_MS).toString(16).padStart(12, '0')
  return `${time.slice(0, 8)}-${time.slice(8)}${randomUUID().slice(13)}`
}

/** Whether a row of `messages`, "sms_out_" and such an id, went out well after that time. */
export const wentOutLater = (text: string) =>
  `(substr(${text}.id, 9, 8) || substr(${text}.id, 18, 4)
  BETWEEN printf('%012x', ${text}.created_at - ${LONGEST_WAIT_MS}) AND printf('%012x', ${text}.created_at - ${PROMPT_MS}))`

const timeIn = (id: string): number => Number.parseInt(id.slice(8, 16) + id.slice(17, 21), 16)

/** Whether the id of a row of `messages`, which went out at that time, tells when it was written. */
export function tellsWhenWritten({ id, at }: { id: string; at: number }): boolean {
  const time = timeIn(id)
  return time >= at - LONGEST_WAIT_MS && time <= at + PROMPT_MS
}

/** Up to when the writer of a row of `messages`, which went out at that time, had read what the client wrote. */
export function readUpTo({ id, at }: { id: string; at: number }): number {
  const time = timeIn(id)
  return time >= at - LONGEST_WAIT_MS && time <= at - PROMPT_MS ? time : at
}
