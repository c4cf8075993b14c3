import type { LinesStore } from '#main/core/database/linesStore.ts'
import type { ApiRequest } from '#main/core/signedInRequest.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { callsReturn, forwardNumbers, type RoutedLine } from '#shared/lines/lineRouting.ts'
import { practiceHoursOf } from '#shared/lines/practiceHours.ts'
import { recordOf } from '#shared/values/read.ts'

import { isLineList, ruleOf, serverLines } from './lineRecords.ts'

interface CircleDeps {
  request: ApiRequest
  store: Pick<LinesStore, 'get'>
}

/**
 * A line that forwards to itself, or to a number that forwards back to it, lets no caller through. One that does so
 * already can be changed step by step: each step saves the whole rule.
 */
export async function refuseCircle({ request, store }: CircleDeps, lineId: string, change: RoutedLine): Promise<void> {
  const now = Date.now()
  const line = store.get(lineId)
  const reachesItself = (routed: RoutedLine) =>
    forwardNumbers(routed, now).some((to) => samePhone(to, line?.telnyx_number))
  const before = { forwarding_rule: ruleOf(line?.forwarding_rule) }
  if (reachesItself(change) && !reachesItself(before))
    throw new Error('Calls can’t be forwarded to the line’s own number. Enter another one.')
  if (!forwardNumbers(change, now).some(Boolean)) return

  const [lines, practice] = await Promise.all([request('/lines', { usable: isLineList }), request('/practice/hours')])
  // The save itself will tell of a service that can't be reached.
  if (lines.outcome !== 'done') return
  const all = serverLines(lines.data)
  const stored = all.find(({ id }) => id === lineId)
  const hours = practice.outcome === 'done' ? practiceHoursOf(recordOf(practice.data).hours) : null
  if (stored && callsReturn({ ...stored, ...change }, all, hours, now) && !callsReturn(stored, all, hours, now))
    throw new Error('Some calls would go in a circle: that number forwards them back to this line. Enter another one.')
}
