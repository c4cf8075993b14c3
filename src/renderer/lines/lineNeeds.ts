import { needsOfEach, type NeedSource } from '#renderer/data/neededBy.ts'
import { activeClosure, everRings, routeOf, sidesOf } from '#shared/lineRouting.ts'
import type { ServerLine } from '#shared/lines.ts'
import { samePhone } from '#shared/phone.ts'
import { recordOf, textOf } from '#shared/read.ts'

import { nameOfLine } from './lineWords.ts'

const pathOf = ({ id }: ServerLine) => `/lines/${encodeURIComponent(id)}`

/** Where a line sends calls at any time of the week, or while it is closed. */
function forwardNumbers({ forwarding_rule: rule, closure }: ServerLine): (string | null)[] {
  const now = Date.now()
  const { open, closed } = sidesOf(rule)
  const closedNow = activeClosure(closure, now)
  const away = recordOf(rule?.temporary_forward)
  return [
    open.forwardTo,
    closed.forwardTo,
    ...(rule?.hours === 'practice' ? [] : (rule?.schedule ?? [])).map(
      (slot) => routeOf(slot.mode, slot.forward_to).forwardTo,
    ),
    closedNow && routeOf(closedNow.mode, closedNow.forward_to).forwardTo,
    Date.parse(textOf(away.ends_at)) > now ? textOf(away.forward_to) : null,
  ]
}

/**
 * Lines whose callers would reach a number that is no longer the practice's, and for days on which the practice is closed
 * those that ring all the same.
 */
export const lineNeeds: NeedSource = async (thing) => {
  if (thing.kind !== 'line' && thing.kind !== 'closedDays') return []
  const lines = await window.kivo.lineControls.all()
  if (thing.kind === 'closedDays')
    return needsOfEach(lines, async (line) =>
      line.forwarding_rule?.hours !== 'practice' && everRings(line.forwarding_rule ?? {})
        ? { text: `${nameOfLine(line)} still rings then: it doesn’t follow these hours.`, path: pathOf(line) }
        : null,
    )
  const number = lines.find(({ id }) => id === thing.id)?.telnyx_number
  return needsOfEach(lines, async (line) =>
    line.id !== thing.id && forwardNumbers(line).some((one) => samePhone(one, number))
      ? { text: `${nameOfLine(line)} forwards calls to it.`, path: pathOf(line) }
      : null,
  )
}
