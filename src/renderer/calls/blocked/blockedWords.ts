/*
 * Builds the short phrases about blocked calls and numbers: when they came, on which lines, and
 * who blocked them. Where a phrase depends on the day, the current time is passed in. Missing
 * parts are dropped before joining, so a phrase can come out empty and callers can leave it out.
 */
import type { BlockedNumberRow, BlockSource } from '#shared/calls/callHistory.ts'
import { dayLabel, dayOffset, formatDate, shortDate, timeLabel } from '#shared/time/day.ts'
import { andList, dots, plural } from '#shared/values/words.ts'

import type { BlockedContext, BlockedEvent } from './blockedModel.ts'

type LineName = BlockedContext['lineName']

const FROM: Record<BlockSource, string> = {
  settings: 'from Settings',
  call: 'from a call',
  message: 'from a text',
  contact: 'from a contact',
  line: 'from the line’s settings',
}

const joined = (separator: string, parts: (string | null | undefined)[]) => parts.filter(Boolean).join(separator)

/** "today", "yesterday", "on Monday", "on Mar 4" */
export function dayWords(at: number, now: number): string {
  const label = dayLabel(at, now)
  // The offset is 0 for today and -1 for yesterday. Those labels are lowercased to stand inside a
  // sentence; older ones keep their capital.
  return dayOffset(at, now) >= -1 ? label.toLowerCase() : `on ${label}`
}

export const blockedDayLine = (count: number, dayStart: number, now: number): string =>
  `${plural(count, 'call')} blocked ${dayWords(dayStart, now)}`

const whenShort = (at: number, now: number) =>
  dayOffset(at, now) >= -1 ? `${dayWords(at, now)} ${timeLabel(at)}` : formatDate(at, 'monthDay')

/** `times` come newest first. */
export function callsInWindowText(times: readonly number[], now: number): string {
  if (times.length === 0) return 'None'
  // A single call from an earlier day switches the whole phrase to the 30-day form.
  if (times.every((at) => dayOffset(at, now) >= 0))
    return dots(`${times.length} today`, andList(times.toReversed().map((at) => timeLabel(at))))
  // Five times show the newest three, then "and 2 more".
  const newest = times.slice(0, 3).map((at) => whenShort(at, now))
  const more = times.length > 3 ? ` and ${times.length - 3} more` : ''
  return dots(`${times.length} in the last 30 days`, newest.join(', ') + more)
}

/**
 * A Set keeps the order of first sight, so with events newest first, the line called last is named
 * first.
 */
export const linesText = (events: readonly BlockedEvent[], lineName: LineName): string =>
  joined(', ', [...new Set(events.map(({ lineId }) => lineId))].map(lineName))

const blockedDate = (iso: string | null, now: number) => shortDate(Date.parse(iso ?? ''), now)

const byWords = ({ blocked_by: by }: BlockedNumberRow) => by && `by ${by.name?.trim() || 'a team member'}`
const fromWords = ({ source }: BlockedNumberRow) => source && FROM[source]

/** "Mar 4 by Dana Reyes, from a call" */
export function blockedByText(row: BlockedNumberRow | null, now: number): string {
  // The source alone isn't enough to say anything: without a date and a person the phrase is
  // empty.
  if (!row?.blocked_at && !row?.blocked_by) return ''
  return joined(', ', [joined(' ', [blockedDate(row.blocked_at, now), byWords(row)]), fromWords(row)])
}

/** "Blocked by Dana Reyes from a call · Mar 4" */
export function blockedWho(row: BlockedNumberRow, now: number): string {
  if (!row.blocked_at && !row.blocked_by) return ''
  return dots(joined(' ', ['Blocked', byWords(row), fromWords(row)]), blockedDate(row.blocked_at, now))
}

export function blockedLinesText(row: BlockedNumberRow | null, lineCount: number, lineName: LineName): string {
  if (!row) return ''
  // A single line, or a count of 0 while the list is loading, goes on to the names below.
  if (lineCount > 1 && row.lines.length >= lineCount) return 'Every line'
  return joined(
    ', ',
    row.lines.map((line) => line.line_name || lineName(line.line_id)),
  )
}
