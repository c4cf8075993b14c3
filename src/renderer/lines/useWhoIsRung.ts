/*
 * Joins the practice hours, the ringing people and this computer's state into a function that
 * tells whom a line rings at `now`.
 */
import type { LineRecord, ServerLine } from '#shared/lines/lines.ts'

import type { WhoIsRung } from './routing/lineStatus.ts'
import { COMPUTER_LABEL, computerRing } from './routing/whoRings.ts'
import { usePracticeHours } from './usePracticeHours.ts'
import { useRingingOfAll } from './useRinging.ts'
import { useThisComputer } from './useThisComputer.ts'

/** Whom each of these lines rings now; null while that isn't known. */
export function useWhoIsRung(lines: readonly LineRecord[], now: number): (line: ServerLine) => WhoIsRung | null {
  const hours = usePracticeHours().data
  const ringing = useRingingOfAll(lines.map(({ id }) => id))
  const computer = useThisComputer()
  return (line) => {
    // Undefined means that no hours have been read. Null is an answer, from a service without
    // hours, and goes on as `hours: null`.
    if (hours === undefined) return null
    const facts = { hours: hours?.hours ?? null, ringing: ringing[line.id] ?? null }
    const ringsHere = computerRing(line, { ...facts, computer, now }) === 'rings'
    return { ...facts, computer: ringsHere ? COMPUTER_LABEL : null }
  }
}
