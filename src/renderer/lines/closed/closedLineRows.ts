/*
 * Picks the lines that are still closed without an end time, words them for the screen and chooses
 * the one to remind about. Practice hours come first: while the practice is known to be shut,
 * there are no rows. Rows are sorted oldest first, and the reminder depends on that order, because
 * it takes the last match as the most recent closure.
 */
import { closedCalls } from '#renderer/lines/routing/lineStatus.ts'
import { formatLineNumber } from '#shared/clients/phone.ts'
import { knownZone, practiceOpen, rangesOnDay } from '#shared/lines/lineRouting.ts'
import type { LineClosure, ServerLine } from '#shared/lines/lines.ts'
import type { PracticeHours } from '#shared/lines/practiceHours.ts'
import { addDay, dayOf, MINUTE_MS, timeInZone, timeLabel } from '#shared/time/day.ts'
import { instantOf } from '#shared/time/wallClock.ts'
import { textOf } from '#shared/values/read.ts'
import { firstName } from '#shared/values/words.ts'

const STILL_CLOSED_AFTER_MS = 60 * MINUTE_MS

export interface ClosedLineRow {
  /** A new closure of the same line has a new key. */
  key: string
  lineId: string
  lineName: string
  title: string
  detail: string
  /** When the practice closes today. */
  closesAt: string | null
  closure: LineClosure
  /** The signed-in person closed the line. */
  mine: boolean
}

interface Context {
  me: string | null
  nameOf: (userId: string | null) => string
  isAiOff: (lineId: string) => boolean | null
}

/** `open` is null when the hours aren't known. */
function practiceDay(hours: PracticeHours | null, now: number) {
  // The last range of the day decides the closing time, so a lunch break between two ranges
  // doesn't count as the end.
  const last = hours && rangesOnDay(hours, now).at(-1)
  if (!last) return { open: hours && practiceOpen(hours, now), closesAt: null }
  const zone = knownZone(hours.timezone)
  // The end of the day is written 24:00, which becomes 00:00 on the next date: a Wednesday range
  // up to 24:00 closes on Thursday at 00:00, shown as 12:00 am.
  const isMidnight = last.end === '24:00'
  const date = addDay(dayOf(now, zone), isMidnight ? 1 : 0)
  const closing = instantOf({ date, time: isMidnight ? '00:00' : last.end }, zone)
  return { open: practiceOpen(hours, now), closesAt: timeInZone(closing, zone) }
}

/** The lines that were closed without an end time at least an hour ago, oldest first. None outside practice hours. */
export function closedLineRows(
  lines: readonly ServerLine[],
  hours: PracticeHours | null,
  now: number,
  { me, nameOf, isAiOff }: Context,
): ClosedLineRow[] {
  const { open, closesAt } = practiceDay(hours, now)
  // Only a clear false hides the rows; null means unknown hours, and then the lines are still
  // listed.
  if (open === false) return []
  return lines
    .flatMap((line) => {
      const { closure } = line
      // A closing time that can't be parsed gives NaN, which fails the one-hour comparison below,
      // so such a line drops out.
      return closure && !closure.until ? { line, closure, closedAt: Date.parse(closure.closed_at) } : []
    })
    .filter(({ closedAt }) => now - closedAt >= STILL_CLOSED_AFTER_MS)
    .toSorted((one, other) => one.closedAt - other.closedAt)
    .map(({ line, closure, closedAt }) => {
      // Without the null check, an unknown user would match a closure that names nobody.
      const mine = me !== null && me === closure.closed_by
      const who = mine ? 'you' : (firstName(nameOf(closure.closed_by)) ?? 'someone')
      // Stays empty when no reason was given, which leaves out the "for …" part; " Lunch " becomes
      // "for lunch".
      const reason = textOf(closure.reason).trim().toLowerCase()
      const lineName = line.display_name.trim() || formatLineNumber(line.telnyx_number) || 'A line'
      return {
        key: `${line.id}:${closure.closed_at}`,
        lineId: line.id,
        lineName,
        title: `${lineName} is still closed`,
        detail: `Closed by ${who} at ${timeLabel(closedAt)}${reason && ` for ${reason}`} · no end time · ${closedCalls(closure, line, isAiOff(line.id))}`,
        closesAt,
        closure,
        mine,
      }
    })
}

/** Only whoever closed a line is reminded, of the most recent one first. */
export const reminderToShow = (rows: readonly ClosedLineRow[], dismissed: readonly string[]): ClosedLineRow | null =>
  rows.findLast(({ mine, key }) => mine && !dismissed.includes(key)) ?? null

export const reminderBody = ({ closesAt }: ClosedLineRow): string =>
  closesAt
    ? `Your practice hours end at ${closesAt}. Open it, or keep it closed.`
    : 'Calls don’t ring anyone while it’s closed. Open it, or keep it closed.'
