/*
 * Turns a line into the data of a list row, without the open handler, which is left for the caller
 * to add. The brief form mentions a closure or a move away, while the full form joins the present
 * status, who rings and the emergency state. Both take the name, number and owner from one helper
 * and end with an aria label built from the words for the state.
 */
import { e911State } from '#renderer/lines/emergency/e911State.ts'
import { nameOfLine, ownerListWords } from '#renderer/lines/lineWords.ts'
import { lineStatus, type StatusContext } from '#renderer/lines/routing/lineStatus.ts'
import { COMPUTER_LABEL, computerRing, peopleWhoRing, type ThisComputer } from '#renderer/lines/routing/whoRings.ts'
import { lineMoveWords } from '#renderer/porting/out/portOutWords.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { activeClosure, modeNow } from '#shared/lines/lineRouting.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { toLinePortOut } from '#shared/lines/portOut.ts'
import { kivoWords } from '#ui/spine/spineText.ts'

type Dot = 'urgent' | 'attention' | null

export interface LinesListItem {
  id: string
  name: string
  number: string
  owner?: string | null
  detail?: string | null
  flag?: string | null
  /** Shows "Rings for you". */
  mine?: boolean
  dot: Dot
  ariaLabel: string
  onOpen: () => void
  action?: { label: string; onClick: () => void; filled?: boolean; busy?: boolean } | null
}

/**
 * Urgent wins over everything else: a closed line whose e911Tone is 'urgent' gets 'urgent', and a
 * closed line without such a tone gets 'attention'. Tones other than these two count as none.
 */
function lineDot({ tone, e911Tone, closed }: { tone: string; e911Tone: string | null; closed: boolean }): Dot {
  if (tone === 'urgent' || e911Tone === 'urgent') return 'urgent'
  return closed || tone === 'attention' || e911Tone === 'attention' ? 'attention' : null
}

const identityOf = (line: ServerLine) => ({
  id: line.id,
  name: nameOfLine(line),
  number: formatPhone(line.telnyx_number),
  owner: ownerListWords(line),
})

/** A row of the column beside one line's page. */
export function briefItem(line: ServerLine, now: number): Omit<LinesListItem, 'onOpen'> {
  const row = identityOf(line)
  // Null without a closure. The ?? of the next line relies on that to go on to the words of a
  // move, so a closure hides them.
  const closed = activeClosure(line.closure, now) && 'Closed'
  const detail = closed ?? lineMoveWords(toLinePortOut(line.port_out), now)
  return {
    ...row,
    detail,
    dot: closed && 'attention',
    ariaLabel: `${row.name}, ${row.number}${detail ? `. ${detail}` : ''}`,
  }
}

/** A row of the lines page, which says what the line does right now. */
export function lineItem(
  line: ServerLine,
  context: Omit<StatusContext, 'computer'>,
  computer: ThisComputer,
): Omit<LinesListItem, 'onOpen'> {
  const { now, ringing } = context
  const row = identityOf(line)
  // Settled before the status, which is given this computer's label only if it rings.
  const ringsHere = computerRing(line, { ...context, computer }) === 'rings'
  const { text, tone } = lineStatus(line, { ...context, compact: true, computer: ringsHere ? COMPUTER_LABEL : null })
  // In the detail these words replace the status, but the label speaks both.
  const moving = lineMoveWords(toLinePortOut(line.port_out), now)
  const status = kivoWords(text)
  const rings = modeNow(line, context.hours, now).mode === 'ring'
  // Outside ring mode the people don't count, so only this computer can make it true.
  const mine = ringsHere || (rings && peopleWhoRing(ringing, now).some(({ me }) => me))
  const e911 = e911State(line, now)
  return {
    ...row,
    detail: moving ?? status,
    mine,
    flag: e911?.kind === 'via_local' ? e911.title : (e911?.flag ?? null),
    dot: lineDot({ tone, e911Tone: e911?.tone ?? null, closed: !!activeClosure(line.closure, now) }),
    ariaLabel: [`${row.name}, ${row.number}`, moving, status, e911?.flag, mine && 'Rings for you']
      .filter(Boolean)
      .join('. '),
  }
}
