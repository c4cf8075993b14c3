/*
 * Draws the composer's status, its error and a single button whose meaning follows the phase of
 * sending. buttonOf turns the phase into a label and an action, and a missing action means that a
 * press does nothing. The phases are kept by sending; the code here reads its state and calls
 * send, undo, check and clearError.
 */
import './groupComposer.css'
import { useEffect, useState, type MouseEvent, type ReactNode } from 'react'

import { GroupAlert } from '#renderer/messages/group/GroupPane.tsx'
import { at, reachedCount } from '#renderer/messages/group/groupTextWords.ts'
import { dayNames } from '#shared/time/day.ts'
import { peopleCount, plural } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import type { GroupComposer } from './useGroupComposer.ts'

/**
 * Four ticks a second keep the shown second from lagging by much more than a quarter of a second.
 */
const TICK_MS = 250

function Countdown({ people, deadline }: { people: number; deadline: number }) {
  const [now, setNow] = useState(Date.now)
  // The timer reads nothing from the props, so one interval serves until unmount, and the cleanup
  // stops it there.
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), TICK_MS)
    return () => clearInterval(timer)
  }, [])
  // Rounds up and stops at zero: 4200 ms left shows 5s, and a deadline that has passed shows 0s.
  return `Sending to ${peopleCount(people)} in ${Math.max(0, Math.ceil((deadline - now) / 1000))}s`
}

/**
 * press is left out while a step is under way. When composing it stays undefined until the
 * composer has a request to send.
 */
function buttonOf({ sending, count, request }: GroupComposer): { label: string; press?: (() => unknown) | undefined } {
  const { state } = sending
  switch (state.phase) {
    case 'sending':
      return { label: 'Starting…' }
    case 'undo':
      return state.busy ? { label: 'Undoing…' } : { label: 'Undo', press: sending.undo }
    case 'unknown':
      return state.busy ? { label: 'Checking…' } : { label: 'Check', press: sending.check }
    case 'composing':
      // A running count hides the number just while there is no preview.
      if (count.counting && !count.preview) return { label: 'Counting…' }
      return {
        label: `Send to ${peopleCount(count.preview?.sendable ?? 0)}`,
        press: request ? () => sending.send(request) : undefined,
      }
  }
}

/** What else the button does, since the choice may be out of sight. */
function alsoWords({ draft: { visits }, count: { preview }, request }: GroupComposer): string | null {
  // The days to close are read from the request, so nothing is said before there is one. A
  // would_cancel of 0 or no preview gives "their appointments" in place of a number.
  if (visits !== 'cancel' || !request) return null
  const cancelled = preview?.would_cancel ? plural(preview.would_cancel, 'appointment') : 'their appointments'
  return `Also cancels ${cancelled}${request.closing ? ` and closes ${dayNames(request.closing.days)}` : ''}.`
}

export function SendFooter(composer: GroupComposer) {
  const { sending, change, count, isUndecided } = composer
  const { state } = sending
  const { label, press } = buttonOf(composer)

  // An undecided choice comes first, then a note from sending, then what else the button does.
  let status: ReactNode =
    state.phase === 'composing' &&
    (isUndecided ? 'First choose what happens to their appointments.' : (state.note ?? alsoWords(composer)))
  // A reached count of 0 also falls back to the preview's number, hence || and not ??.
  if (state.phase === 'undo')
    status = <Countdown people={reachedCount(state.item) || (count.preview?.sendable ?? 0)} deadline={state.deadline} />
  const allowedAt = state.phase === 'composing' ? state.nextAllowedAt : undefined

  // Takes the offered time as a schedule and clears the error that offered it. sendAt is in
  // milliseconds, so the string is parsed.
  function scheduleFor(time: string) {
    change({ when: 'later', sendAt: Date.parse(time) })
    sending.clearError()
  }

  // Send and Undo share one button, so the second half of a double click must not press it again.
  const onClick = ({ detail }: MouseEvent) => detail <= 1 && press?.()
  // Without a press the button is truly disabled when composing, but in the other phases it is
  // merely marked as busy.
  const busy = state.phase !== 'composing' && !press

  // A click made by the keyboard has detail 0 and passes the double click test, so repeats of a
  // held key are stopped in onKeyDown; otherwise holding Enter could run on from Send into Undo.
  return (
    <>
      <div className="kivo-group-composer__status">
        <p aria-live="polite">{status}</p>
        {'error' in state && state.error && (
          <GroupAlert>
            {state.error}{' '}
            {allowedAt && at(allowedAt) && (
              <LinkButton onClick={() => scheduleFor(allowedAt)}>Use {at(allowedAt)}</LinkButton>
            )}
          </GroupAlert>
        )}
      </div>
      {/* While busy it isn't disabled, which would drop the keyboard's focus just before Undo is needed. */}
      <ActionButton
        look={state.phase === 'undo' ? 'tinted' : 'filled'}
        disabled={!press && !busy}
        aria-disabled={!press}
        aria-busy={busy}
        onClick={onClick}
        onKeyDown={(event) => event.repeat && event.preventDefault()}
      >
        {label}
      </ActionButton>
    </>
  )
}
