// Steps that features add to every sync of the line feeds.
import { noteRegistration } from '#main/core/wiring.ts'

/**
 * "before": keys come before the items that need them; each is awaited, in the order in which it was added.
 * "beside": the practice's own stores, at most once in two minutes, not awaited.
 * "after": runs for each line that was read.
 * "last": once all lines have been read, not awaited.
 */
type Moment = 'before' | 'beside' | 'after' | 'last'

interface Step {
  /** The log event for its failure. */
  failed: string
  run: (lineId?: string) => unknown
}

const steps: Record<Moment, Step[]> = { before: [], beside: [], after: [], last: [] }

export function onLineSync(moment: Moment, failed: string, run: Step['run']): void {
  noteRegistration(`line sync ${moment}: ${failed}`)
  steps[moment].push({ failed, run })
}

export const stepsAt = (moment: Moment): readonly Step[] => steps[moment]
