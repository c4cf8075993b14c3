/*
 * Puts a blocked number into words for display: on which lines it is blocked, and by whom, from
 * where and when.
 */
import type { BlockedNumberRow, BlockSource } from '#shared/callHistory.ts'
import { shortDate } from '#shared/day.ts'
import { dots } from '#shared/words.ts'

export function blockedWhere({ lines }: Pick<BlockedNumberRow, 'lines'>, total: number): string {
  if (lines.length >= total) return total === 1 ? 'On your line' : 'On every line'
  // The name is used only for a single line. Two of three lines, or one without a name, give a
  // count such as "On 2 of 3 lines".
  const name = lines.length === 1 ? lines[0]?.line_name : null
  return name ? `On ${name}` : `On ${lines.length} of ${total} lines`
}

const SOURCES: Readonly<Record<BlockSource, string>> = {
  settings: 'from Settings',
  call: 'from a call',
  message: 'from a text',
  contact: 'from a contact',
  line: 'from the line’s settings',
}

/** Empty when neither the person nor the time is known. */
export function blockedWho({ blocked_by: by, blocked_at, source }: BlockedNumberRow, now: number): string {
  // A missing time becomes an empty string, which parses to NaN; the checks below treat that as
  // unknown.
  const at = Date.parse(blocked_at ?? '')
  if (!by && Number.isNaN(at)) return ''
  const who = by ? `Blocked by ${by.name?.trim() || 'a team member'}` : 'Blocked'
  return dots(source ? `${who} ${SOURCES[source]}` : who, !Number.isNaN(at) && shortDate(at, now))
}
