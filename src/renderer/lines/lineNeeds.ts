import { needsOfEach, type Leaver, type Need, type NeedSource } from '#renderer/data/neededBy.ts'
import { everRings, forwardNumbers } from '#shared/lineRouting.ts'
import type { ServerLine } from '#shared/lines.ts'
import { samePhone } from '#shared/phone.ts'
import { listOf, recordOf } from '#shared/read.ts'
import { firstName } from '#shared/words.ts'

import { nameOfLine } from './lineWords.ts'

const pathOf = ({ id }: ServerLine) => `/lines/${encodeURIComponent(id)}`

/** Lines whose texts and voicemails nobody could open without the devices of the one who leaves. */
async function linesLostWith({ id: userId, name }: Leaver): Promise<Need[]> {
  const first = firstName(name) ?? name
  const lines = await window.kivo.lineControls.all()
  const theirs = lines.filter(({ members }) => listOf(members).some((one) => recordOf(one).user_id === userId))
  return needsOfEach(theirs, async (line) => {
    const links = (await window.kivo.deviceLinks.list(line.id)).filter(({ status }) => status === 'active')
    if (links.length === 0 || links.some(({ sub }) => sub !== userId)) return null
    return {
      text: `Only ${first} can open the texts and voicemails that came in on “${nameOfLine(line)}”. To keep them, choose who answers it before you remove ${first}, while Kivo is open on ${first}’s computer.`,
      path: pathOf(line),
    }
  })
}

/**
 * Lines whose callers would reach a number that is no longer the practice's, and for days on which the practice is closed
 * those that ring all the same.
 */
export const lineNeeds: NeedSource = async (thing) => {
  if (thing.kind === 'colleague') return linesLostWith(thing)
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
    line.id !== thing.id && forwardNumbers(line, Date.now()).some((one) => samePhone(one, number))
      ? { text: `${nameOfLine(line)} forwards calls to it.`, path: pathOf(line) }
      : null,
  )
}
