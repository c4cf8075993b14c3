/*
 * Shows that a crisis call was handled, with whatever is known of who, when and why, and offers an
 * undo while there is time for one.
 */
import './handledNote.css'
import type { CrisisReason } from '#shared/calls/callHistory.ts'
import { dayAndTimeLabel } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import { CheckCircleIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { CRISIS_REASON_WORDS, useUndoUntil } from './useCrisisHandled.ts'

export interface HandledNoteProps {
  at: number
  by: string | null
  reason: CrisisReason | null
  now: number
  onUndo?: (() => void) | undefined
}

export function HandledNote({ at, by, reason, now, onUndo }: HandledNoteProps) {
  // Worked out anew from now on each render: with clocks that agree, a mark made at 10:00 loses
  // its Undo at 10:09.
  const canUndo = useUndoUntil(at, now) !== null
  return (
    <p className="kivo-text-quiet kivo-handled-note" role="status">
      <CheckCircleIcon size={16} />
      <span>
        {dots(
          `${by ? `Handled by ${by}` : 'Handled'}, ${dayAndTimeLabel(at, now)}`,
          reason && CRISIS_REASON_WORDS[reason],
        )}
      </span>
      {onUndo && canUndo && <LinkButton onClick={onUndo}>Undo</LinkButton>}
    </p>
  )
}
