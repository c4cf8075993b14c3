/*
 * Shows one crisis call at the top of a client's story in one of two forms, chosen by whether the
 * call has a handled time. An open crisis offers a call back, the recording if there is one, and a
 * button to mark it handled. A handled one shows when that happened and, while the undo window
 * lasts, a link that reverts it. Both ways of changing the state pass on `onChanged`, so the
 * parent can refresh the `call` that this block renders from.
 */
import { MarkHandledButton } from '#renderer/calls/crisis/MarkHandledButton.tsx'

import './crisisBlock.css'
import { useCrisisHandled, useUndoUntil } from '#renderer/calls/crisis/useCrisisHandled.ts'
import { useIsRecorded } from '#renderer/calls/detail/useCallRecording.ts'
import { useCallBack } from '#renderer/calls/place/useCallBack.ts'
import { CONTACTS_SPINE_COPY as COPY } from '#renderer/contacts/contactsCopy.ts'
import { navigateTo, playPath } from '#renderer/frame/shell/navigation.ts'
import type { CallHistoryRow } from '#shared/calls/callHistory.ts'
import { timeLabel } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { PhoneIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

import { crisisWords, handledHeading } from './contactCrisis.ts'
import { storyWhen } from './storyWords.ts'

export interface CrisisBlockProps {
  call: CallHistoryRow
  /** Where the client is reached now. */
  phone: string
  firstName: string
  lineName: string
  now: number
  onChanged: () => unknown
}

export function CrisisBlock({ call, phone, firstName, lineName, now, onChanged }: CrisisBlockProps) {
  const { id: callId, line_id: lineId, created_at: at, crisis_handled_at: handledAt, duration_s: seconds } = call
  // Calls go out on the line that the crisis came in on, but to `phone`, which can differ from the
  // number stored on the call.
  const callThem = useCallBack(lineId, phone)
  const { undo } = useCrisisHandled()
  // Hooks have to run in the same order on each render, so this one also runs for an open crisis,
  // with 0 in place of the missing time.
  const undoUntil = useUndoUntil(handledAt ?? 0, now)
  // Passing null asks about no call at all: a handled crisis offers no playback, and a deleted
  // recording has nothing to play.
  const recorded = useIsRecorded(handledAt || call.recording_deleted ? null : call)

  if (handledAt) {
    return (
      <section className="kivo-crisis-block" aria-label="Crisis handled">
        <p className="kivo-text-quiet kivo-crisis-block__meta">
          {dots('Crisis flag', timeLabel(at), `handled ${timeLabel(handledAt)}`)}
        </p>
        <h3 className="kivo-crisis-block__title">{handledHeading(call)}</h3>
        <p>{COPY.handledText}</p>
        {undoUntil !== null && (
          <div className="kivo-crisis-block__actions">
            <LinkButton onClick={() => undo({ lineId, callId, onChanged })}>Undo</LinkButton>
            <span className="kivo-text-quiet kivo-crisis-block__meta">Undo is open until {timeLabel(undoUntil)}</span>
          </div>
        )}
      </section>
    )
  }

  const { title, text } = crisisWords(call, firstName)
  // Rounded to whole minutes but never below one: 20 seconds give "1 min" and 150 give "3 min". A
  // missing or zero duration gives null instead of a made-up minute.
  const length = seconds ? `${Math.max(1, Math.round(seconds / 60))} min` : null
  return (
    <section className="kivo-crisis-block kivo-crisis-block--open" aria-label="Possible crisis">
      <p className="kivo-text-quiet kivo-crisis-block__meta">
        <StatusDot tone="urgent" label="Possible crisis" />
        {dots('Crisis flag', storyWhen(at, now), lineName, length)}
      </p>
      <h3 className="kivo-crisis-block__title">{title}</h3>
      <p>
        {text}
        {recorded && ' Listen, then call back.'}
      </p>
      <div className="kivo-crisis-block__actions">
        <ActionButton
          look="filled"
          className="kivo-crisis-block__call"
          disabled={!phone || callThem.busy}
          onClick={callThem.run}
        >
          <PhoneIcon size={16} />
          {firstName ? `Call ${firstName} back` : 'Call back'}
        </ActionButton>
        {recorded && <LinkButton onClick={() => navigateTo(playPath(callId))}>Play call</LinkButton>}
        <MarkHandledButton lineId={lineId} callId={callId} onChanged={onChanged} />
      </div>
    </section>
  )
}
