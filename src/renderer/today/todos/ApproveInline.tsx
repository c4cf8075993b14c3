/*
 * Loads one pending link request by its id, shows its verification code with a countdown, and
 * sends the approval or refusal. The countdown drives the reading: when it reaches zero, approving
 * is blocked and the request is read again until a later expiry time arrives. An answer goes
 * through one shared action, which reports to the parent when done, and the parent then closes the
 * row. Load and action errors both appear in the row's error slot.
 */
import { useEffect, useEffectEvent } from 'react'

import './approveInline.css'
import { approveLinkRequest } from '#renderer/account/devices/approveLinkRequest.ts'
import { VerificationCode } from '#renderer/account/devices/VerificationCode.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { TaskRow } from '#renderer/today/TaskRow.tsx'
import type { PendingLinkRequest } from '#shared/account/deviceLinks.ts'
import type { PracticeTodo } from '#shared/practice/practiceTodos.ts'
import { textOrNull } from '#shared/values/read.ts'
import { fmtClock } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { errText } from '#ui/errText.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useNow } from '#ui/useNow.ts'
import { usePolling } from '#ui/usePolling.ts'

import { todoIcon } from './todoIcon.ts'
import { approveCopy } from './todoRules.ts'

const GONE = 'This computer can’t see that request any more. It may have been approved, refused or expired.'
const NO_KEYS = 'This computer doesn’t hold the keys this request needs. Approve it from a device that does.'
const NEW_CODE_POLL_MS = 3000

interface ApproveInlineProps {
  todo: PracticeTodo
  onCancel: () => void
  onAnswered: (answer: 'approve' | 'deny') => void
}

/** A link request, opened in its row: both people compare the code before the keys are handed over. */
export function ApproveInline({ todo, onCancel, onAnswered }: ApproveInlineProps) {
  const requestId = textOrNull(todo.data.request_id) ?? todo.action?.target ?? ''
  const pending = useLoad({
    key: ['today', 'linkRequest', requestId],
    // The bridge lists all pending requests, so this one is picked out by id. Null means that the
    // list came without it, which body() tells apart from loading and from failure.
    load: async () =>
      (await window.kivo.deviceLinks.listPending()).find(({ request_id }) => request_id === requestId) ?? null,
  })
  const request = pending.data

  const now = useNow('second').getTime()
  // Rounds up, so 1500 ms left shows as 2 seconds and zero is reached only at the expiry itself.
  // An unreadable time gives NaN, and NaN <= 0 is false: such a request doesn't count as expired,
  // isn't polled and shows no countdown.
  const secondsLeft = Math.ceil((Date.parse(request?.code_expires_at ?? '') - now) / 1000)
  const expired = secondsLeft <= 0
  // The effect event calls the current reload without making it a dependency. The effect thus runs
  // when expired changes, not whenever a render brings a new reload function.
  const fetchNewCode = useEffectEvent(pending.reload)
  useEffect(() => {
    if (expired) void fetchNewCode()
  }, [expired])
  // That read may have failed, or come before the new code was made.
  usePolling(pending.reload, NEW_CODE_POLL_MS, expired)

  // The request is passed in from the click, so the answer concerns the one whose code was on
  // screen. Keying by choice lets the button say "Approving…" for an approval but not for a
  // refusal, while busy covers both.
  const answer = useAction(
    (choice: 'approve' | 'deny', asked: PendingLinkRequest) =>
      choice === 'approve' ? approveLinkRequest(asked) : window.kivo.deviceLinks.deny(asked.request_id),
    { check: ['today'], inline: true, keyOf: (choice) => choice, onDone: (_result, choice) => onAnswered(choice) },
  )
  const copy = approveCopy(todo)

  function body() {
    // The order matters: a missing request means "gone" only once loading and failure are ruled
    // out. A failure returns nothing here because the row's error slot already tells of it.
    if (pending.loading) return <p>Loading the code…</p>
    if (pending.failed) return null
    if (!request) return <p>{GONE}</p>
    // Only an explicit false blocks the approval. A request without this field goes on to the
    // code.
    if (request.can_approve === false) return <p>{NO_KEYS}</p>
    return (
      <>
        <p>{copy.ask}</p>
        <div className="kivo-approve-inline__line">
          <VerificationCode code={request.verification_code} />
          {!Number.isNaN(secondsLeft) && (
            <span>{expired ? 'Getting a new code…' : `New code in ${fmtClock(secondsLeft)}`}</span>
          )}
        </div>
        <div className="kivo-approve-inline__line">
          <ActionButton look="filled" disabled={answer.busy || expired} onClick={() => answer.run('approve', request)}>
            {answer.isBusy('approve') ? 'Approving…' : 'Approve'}
          </ActionButton>
          <ActionButton busy={answer.busy} onClick={() => answer.run('deny', request)}>
            {copy.refuse}
          </ActionButton>
        </div>
      </>
    )
  }

  return (
    <TaskRow
      icon={todoIcon(todo)}
      title={todo.title}
      detail={copy.detail}
      error={answer.error ?? (pending.error && errText(pending.error, 'Something went wrong. Try again.'))}
      actions={
        <LinkButton autoFocus disabled={answer.busy} onClick={onCancel}>
          Cancel
        </LinkButton>
      }
    >
      <div className="kivo-approve-inline">{body()}</div>
    </TaskRow>
  )
}
