import type { BlockedNumberRow } from '#shared/calls/callHistory.ts'

/** Which of the practice's lines a number can't reach. */
export function blockedWhere({ lines }: Pick<BlockedNumberRow, 'lines'>, total: number): string {
  if (lines.length >= total) return total === 1 ? 'On your line' : 'On every line'
  const name = lines.length === 1 ? lines[0]?.line_name : null
  return name ? `On ${name}` : `On ${lines.length} of ${total} lines`
}
