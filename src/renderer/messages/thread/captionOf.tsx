/*
 * Chooses what stands under a text's bubble and ties its buttons to the thread's actions. The
 * checks run from top to bottom and the first match wins, so a scheduled text never reaches the
 * opt-out, automatic or failure captions. The two notes that depend on the current time are
 * components of their own, because they call hooks, which `captionOf` couldn't do behind its
 * conditions.
 */
import type { ReactNode } from 'react'

import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { appointmentPath, navigateTo } from '#renderer/frame/shell/navigation.ts'
import { scheduledWhen } from '#renderer/messages/texting/sendLaterTimes.ts'
import type { DecryptedMessage, OptOutHint } from '#shared/messages/messages.ts'
import { AiGlyph } from '#ui/ai/AiGlyph.tsx'
import { composerIsNext } from '#ui/chat/focusComposer.ts'
import { AlertCircleIcon, ClockIcon, RetryIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useNow } from '#ui/useNow.ts'

import { failedText, isNotSent, kivoTextLabel, optOutCaption } from './threadWords.ts'
import type { ThreadActions } from './useThreadActions.ts'

/** What all rows of a thread have in common. */
export interface ThreadContext {
  name: string
  /** The client is a saved contact, or the practice has written to them. */
  known: boolean
  /** The number can't be texted at all. */
  refused: boolean
  /** A line that is only hidden from the person may still send what was scheduled from it. */
  lineGone: 'removed' | 'hidden' | null
  today: number
  actions: ThreadActions
}

/** What stands under a text's bubble; null for most. */
export function captionOf(message: DecryptedMessage, { refused, lineGone, actions }: ThreadContext): ReactNode {
  const { status, automatic, opt_out } = message
  if (status === 'scheduled' && lineGone === 'hidden')
    return <OutOfReachNote at={message.send_at ?? message.created_at} />
  // Only 'removed' gets this far, as 'hidden' has returned above. There is no Cancel button, since
  // the caption already says that the text wasn't sent.
  if (status === 'scheduled' && lineGone) {
    return (
      <span className="kivo-sms-thread__failure">
        <AlertCircleIcon size={14} />
        Not sent: its line was removed
      </span>
    )
  }
  if (status === 'scheduled') {
    return (
      <>
        <ClockIcon size={13} />
        <span>Scheduled · {scheduledWhen(message.send_at ?? message.created_at)} ·</span>
        <LinkButton onClick={() => void actions.cancelScheduled(message)}>Cancel</LinkButton>
      </>
    )
  }
  if (opt_out) return <OptOutNote hint={opt_out} actions={actions} />
  if (automatic) {
    // A reminder with status 'read' says "Delivered", because its tick is 'delivered'. One that
    // failed says "Not delivered" and returns here, so it gets no "Send again".
    const { label, detail, failed } = kivoTextLabel(automatic, status)
    return (
      <>
        <AiGlyph size={13} />
        <span className="kivo-sms-thread__automatic">{label}</span>
        <span className={failed ? 'kivo-sms-thread__failure' : undefined}>· {detail}</span>
      </>
    )
  }
  if (!isNotSent(status)) return null
  // A 'rejected' text offers only "Send again"; a 'failed' one can also be cancelled, because it
  // may still be retried under its own id. `refused` takes away "Send again" alone, so Cancel
  // stays.
  return (
    <>
      <span className="kivo-sms-thread__failure">
        <AlertCircleIcon size={14} />
        {failedText(status)}
      </span>
      {!refused && (
        <LinkButton icon={<RetryIcon size={13} />} ref={composerIsNext} onClick={() => actions.sendAgain(message)}>
          Send again
        </LinkButton>
      )}
      {status === 'failed' && (
        <>
          <span aria-hidden>·</span>
          <LinkButton onClick={() => void actions.cancelScheduled(message)}>Cancel</LinkButton>
        </>
      )}
    </>
  )
}

function OutOfReachNote({ at }: { at: number }) {
  // A time equal to now counts as past: the wording changes to "May have gone out" at that very
  // moment.
  const isAhead = at > useNow().getTime()
  return (
    <>
      <ClockIcon size={13} />
      <span>
        {isAhead
          ? `May still go out ${scheduledWhen(at)}. Only colleagues on this line can cancel it.`
          : `May have gone out ${scheduledWhen(at)}.`}
      </span>
    </>
  )
}

function OptOutNote({ hint, actions }: { hint: OptOutHint; actions: ThreadActions }) {
  // `caption.actions` is true only if there is a sentence about an appointment. If the hint has no
  // `appointment_id`, Call stands alone, without the separator.
  const caption = optOutCaption(hint, useNow().getTime(), usePracticeZone())
  const { appointment_id, starts_at } = hint
  return (
    <>
      <span>{caption.text}</span>
      {caption.actions && appointment_id && (
        <>
          <LinkButton onClick={() => navigateTo(appointmentPath(appointment_id, starts_at))}>
            Open appointment
          </LinkButton>
          <span aria-hidden>·</span>
        </>
      )}
      {caption.actions && <LinkButton onClick={() => actions.call()}>Call</LinkButton>}
    </>
  )
}
