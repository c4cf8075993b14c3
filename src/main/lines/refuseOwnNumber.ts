import { samePhone } from '#shared/clients/phone.ts'
import { forwardNumbers, type RoutedLine } from '#shared/lines/lineRouting.ts'
import type { LineRecord } from '#shared/lines/lines.ts'

import { ruleOf } from './lineRecords.ts'

/**
 * A line that forwards to itself lets no caller through. One that does so already can be changed step by step: each step
 * saves the whole rule.
 */
export function refuseOwnNumber(line: LineRecord | null, change: RoutedLine): void {
  const reachesItself = (routed: RoutedLine) =>
    forwardNumbers(routed, Date.now()).some((to) => samePhone(to, line?.telnyx_number))
  if (reachesItself(change) && !reachesItself({ forwarding_rule: ruleOf(line?.forwarding_rule) }))
    throw new Error('Calls can’t be forwarded to the line’s own number. Enter another one.')
}
