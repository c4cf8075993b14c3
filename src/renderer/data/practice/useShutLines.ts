/*
 * Reads the lines whose key is missing here and turns each into a sentence on what is awaited and
 * from whom. The hook supplies the list, and the text functions take it as an argument, so they
 * work without React. A call without a caller gets its line's sentence if that line is shut, and
 * otherwise one that depends on whether the line is the person's own.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { CallHistoryRow } from '#shared/calls/callHistory.ts'
import type { KnownLine, ShutLine } from '#shared/lines/lines.ts'
import { lineLabel } from '#shared/values/placeText.ts'
import { andList, firstName, possessive } from '#shared/values/words.ts'

/**
 * One array for all renders, so that `lines` keeps its identity while there is no data.
 */
const NO_LINES: ShutLine[] = []

/** The person's lines whose new calls and texts can't be read here for want of a key. No list tells of those by itself. */
export function useShutLines() {
  const load = useLoad({
    key: ['lines', 'shut'],
    load: () => window.kivo.lines.listShut(),
    live: { signals: ['line', 'calls'] },
  })
  return { ...load, lines: load.data ?? NO_LINES }
}

/** What is awaited, and from whom; null when every line, or the given one, can be read. */
export function shutLinesText(shut: readonly ShutLine[], lineId: string | null = null): string | null {
  // A line that isn't among the shut ones leaves an empty list, and so null.
  const lines = lineId ? shut.filter(({ id }) => id === lineId) : shut
  return lines.length > 0 ? lines.map(textOf).join(' ') : null
}

type Wait = Pick<CallHistoryRow, 'waits' | 'followed_by'>

/**
 * Starts with a space because it is appended to a finished sentence. A crisis that somebody has
 * followed up gives " Ask them how it went, and to mark it handled."
 */
function whatToAsk({ waits, followed_by }: Wait): string {
  if (!waits) return ''
  if (!followed_by) return ' Ask them to call back.'
  return ` Ask them how it went, and to mark it ${waits === 'crisis' ? 'handled' : 'done'}.`
}

/** Why a call names no caller. Owners and admins hear of crises on lines whose callers they can't see. */
export function callerShutText(shut: readonly ShutLine[], line: KnownLine | undefined, call: Wait): string {
  // A missing key explains more than a missing right, so it is looked for first.
  const isAwaited = line && shutLinesText(shut, line.id)
  if (isAwaited) return isAwaited
  if (line && !line.gone && line.mine)
    return 'Who called is locked. If your password was reset since, “Older messages” in Settings can open it.'
  return `Only the people on ${(line && lineLabel(line)) || 'that line'} can see who called.${whatToAsk(call)}`
}

/**
 * The first cause that applies wins, so the order counts: a line with nobody on it is named before
 * any trouble with this computer, and whose computer has the key matters only once nothing here
 * stands in the way.
 */
function textOf({
  name,
  unattended,
  needsApproval,
  cannotReceive,
  waitsForKeys,
  onOwnDevice,
  colleagues,
}: ShutLine): string {
  if (unattended) {
    const page = kivoConfig.practiceScope ? 'Who answers' : 'Team Members'
    return `Nobody is on ${name}. Add yourself under “${page}” to read what comes in.`
  }
  const [first, ...others] = colleagues ?? []
  // One colleague is asked by first name, several as "them". Without any, the sentence ends before
  // this.
  const ask = first ? ` Until then, ask ${others.length > 0 ? 'them' : firstName(first)} what came in.` : ''
  if (cannotReceive) return `This computer can’t receive the key for ${name} until it’s set up like a new one.${ask}`
  if (needsApproval) return `A colleague has to approve this computer before it gets the key for ${name}.${ask}`
  if (waitsForKeys) return `The key for ${name} waits until you bring your keys back.${ask}`
  if (onOwnDevice)
    return `The key for ${name} is on your other computer or phone, which sends it here once Kivo is open there.${ask}`
  if (first && others.length === 0)
    return `The key for ${name} is on ${possessive(first)} computer, which sends it here once Kivo is open there.${ask}`
  if (first)
    return `${andList([first, ...others])} have the key for ${name}. It comes here once one of them opens Kivo.${ask}`
  // An empty list means that no colleague has the key. Without a list that isn't known, so the
  // text names nobody.
  return colleagues
    ? `No computer has the key for ${name} yet. It gets one when an owner or admin opens Kivo.`
    : `The key for ${name} comes from a colleague’s computer, once Kivo is open there.`
}
