import './handledNote.css'
import type { CrisisReason } from '#shared/callHistory.ts'
import { dayOffset, dayLabel, MINUTE_MS, timeLabel } from '#shared/day.ts'
import { dots } from '#shared/words.ts'
import { CheckCircleIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { CRISIS_REASON_WORDS } from './useCrisisHandled.ts'

/** The service refuses an undo after ten minutes; `now` may be up to a minute old. */
const UNDO_OFFERED_MS = 9 * MINUTE_MS

export interface HandledNoteProps {
  at: number
  by: string | null
  reason: CrisisReason | null
  now: number
  onUndo?: (() => void) | undefined
}

export function HandledNote({ at, by, reason, now, onUndo }: HandledNoteProps) {
  const when = dayOffset(at, now) >= 0 ? timeLabel(at) : `${dayLabel(at, now)} ${timeLabel(at)}`
  return (
    <p className="kivo-handled-note" role="status">
      <CheckCircleIcon size={16} />
      <span>{dots(`${by ? `Handled by ${by}` : 'Handled'}, ${when}`, reason && CRISIS_REASON_WORDS[reason])}</span>
      {onUndo && now - at < UNDO_OFFERED_MS && <LinkButton onClick={onUndo}>Undo</LinkButton>}
    </p>
  )
}
