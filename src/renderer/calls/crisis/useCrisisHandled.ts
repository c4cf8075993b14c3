import { markNeedYouStale } from '#renderer/data/kept/markNeedYouStale.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { CrisisReason, MarkResult } from '#shared/calls/callHistory.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { useToast } from '#ui/useToast.ts'

/** The service refuses an undo after ten minutes; a screen's clock may be up to a minute old. */
const CRISIS_UNDO_WINDOW_MS = 9 * MINUTE_MS

/** Until when the mark can be undone, by this computer's clock, which may be wrong; null once it is too late. */
export function useUndoUntil(handledAt: number, now: number): number | null {
  const load = () => window.kivo.computerHealth.clockOffset()
  const { data: offset = 0 } = useLoad({ key: ['calls', 'clockOffset'], load })
  const until = handledAt - offset + CRISIS_UNDO_WINDOW_MS
  return now < until ? until : null
}

interface CallOnLine {
  lineId: string
  callId: string
}

export interface CrisisCall extends CallOnLine {
  /** The same client's other crisis calls, which get the same mark. */
  earlier?: readonly CallOnLine[]
  /** Called after a successful mark or undo. */
  onChanged?: (() => unknown) | undefined
}

export const CRISIS_REASON_WORDS: Record<CrisisReason, string> = {
  called_back: 'called back',
  reached_other_way: 'reached another way',
  handled_by_on_call: 'handled by on-call',
}

async function eachOf({ earlier = [], ...call }: CrisisCall, change: (one: CallOnLine) => Promise<MarkResult>) {
  let onlyHere = false
  for (const one of [...earlier, call]) {
    const result = await change(one)
    if (!result.ok) return result
    onlyHere ||= result.onlyHere === true
  }
  return { ok: true as const, onlyHere }
}

function changed({ onChanged }: CrisisCall): void {
  markNeedYouStale()
  onChanged?.()
}

/** Marks a possible crisis handled for the whole practice. Failures are toasted. */
export function useCrisisHandled() {
  const toast = useToast()
  const keyOf = ({ callId }: CrisisCall) => callId

  const undo = useAction(
    (call: CrisisCall) => eachOf(call, ({ lineId, callId }) => window.kivo.calls.undoCrisisHandled(lineId, callId)),
    {
      check: ['calls'],
      failure: 'Couldn’t undo. Try again.',
      keyOf,
      onDone: (_result, call) => changed(call),
    },
  )

  const mark = useAction(
    (call: CrisisCall, reason: CrisisReason | null) =>
      eachOf(call, ({ lineId, callId }) => window.kivo.calls.markCrisisHandled(lineId, callId, reason)),
    {
      check: ['calls'],
      failure: 'Couldn’t mark it handled. Try again.',
      keyOf,
      onDone({ onlyHere }, call) {
        changed(call)
        const action = { label: 'Undo', onClick: () => undo.run(call) }
        const where = onlyHere ? 'on this computer' : 'for everyone'
        toast.success(`Marked as handled ${where}.`, { key: `crisis-handled-${call.callId}`, seconds: 6, action })
      },
    },
  )

  return { mark: mark.run, undo: undo.run }
}
