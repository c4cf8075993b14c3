// Steps that features add to every sync of the line feeds.
import { untilDone } from '#main/core/session/untilDone.ts'
import { noteRegistration } from '#main/core/wiring.ts'

/**
 * "before": keys come before the items that need them; each is awaited, in the order in which it was added.
 * "beside": the practice's own stores, at most once in two minutes, not awaited.
 * "after": runs for each line that was read.
 * "last": once all lines have been read, not awaited.
 *
 * Work that isn't awaited resolves with whether it is done, and is repeated until it is: the next sync may be hours away.
 */
type Moment = 'before' | 'beside' | 'after' | 'last'

interface Step {
  /** The log event for its failure. */
  failed: string
  run: (lineId?: string) => unknown
}

const steps: Record<Moment, Step[]> = { before: [], beside: [], after: [], last: [] }

export function onLineSync(moment: 'before' | 'after', failed: string, run: Step['run']): void
export function onLineSync(moment: 'beside' | 'last', failed: string, run: () => Promise<boolean>): void
export function onLineSync(moment: Moment, failed: string, run: (lineId?: string) => unknown): void {
  noteRegistration(`line sync ${moment}: ${failed}`)
  const isAwaited = moment === 'before' || moment === 'after'
  steps[moment].push({ failed, run: isAwaited ? run : untilDone(failed, async () => (await run()) === true) })
}

export const stepsAt = (moment: Moment): readonly Step[] => steps[moment]
