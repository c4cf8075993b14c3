import { useState } from 'react'

import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { useOpenLink } from '#renderer/data/kept/useOpenLink.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { RecoveryCodeEntryModal } from '#renderer/frame/recovery/RecoveryCodeEntryModal.tsx'
import { TaskRow, TaskStatus } from '#renderer/today/TaskRow.tsx'
import { LEGAL_DOCUMENTS } from '#shared/account/legal.ts'
import type { PracticeTodo, PracticeTodoAction } from '#shared/practice/practiceTodos.ts'
import { textsIn } from '#shared/values/read.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import { todoIcon } from './todoIcon.ts'
import { actionStyle, remindedRecently, todoRoute, type InlineAction } from './todoRules.ts'
import { refreshTodos } from './usePracticeTodos.ts'

export interface TodoRowProps {
  todo: PracticeTodo
  onNavigate: (path: string) => void
  reopenLine: (lineId: string) => Promise<void>
  onApprove: () => void
}

function firstDoneText(todo: PracticeTodo): string | null {
  if (!remindedRecently(todo, Date.now())) return null
  // When the reminder was the row's main action, its own label becomes the status text. In other
  // cases a fixed text stands in.
  return todo.action?.kind === 'send_two_step_reminder' ? todo.action.label : 'Reminder sent'
}

export function TodoRow({ todo, onNavigate, reopenLine, onApprove }: TodoRowProps) {
  // The initializer runs only on mount. A later refresh of the same row doesn't change the text,
  // so what a click has set stays.
  const [doneText, setDoneText] = useState(() => firstDoneText(todo))
  const [confirmingCode, setConfirmingCode] = useState(false)
  const openLink = useOpenLink()
  const { action, secondary } = todo

  async function remind(userId: string) {
    const result = await window.kivo.practiceTodos.sendTwoStepReminder(userId)
    // A rate limit means that a reminder has already gone out, so it counts as done and shows
    // "Sent today". Other refusals are thrown for useAction to show.
    if (!result.ok && result.code !== 'rate_limited') throw new Error(result.message)
    setDoneText(result.ok ? 'Reminder sent' : 'Sent today')
  }

  // The Record type demands a handler for each InlineAction, so a new value in INLINE won't
  // type-check until it is handled here. Handlers return their promise where there is one, which
  // lets the action follow the work to its end.
  const inline: Record<InlineAction, (target: string) => unknown> = {
    approve: onApprove,
    // Filtering the known documents, not the to-do's list, keeps their fixed order and drops names
    // this app doesn't know.
    legal: () =>
      tellPages(
        'kivo:legal-review',
        LEGAL_DOCUMENTS.filter((name) => textsIn(todo.data.documents).includes(name)),
      ),
    // Only opens the dialog. The list is refreshed later, by codeConfirmed, and closing without
    // confirming changes nothing.
    confirm_code: () => setConfirmingCode(true),
    remind,
    resend: (id) =>
      window.kivo.team
        .resendInvite(id)
        .then(() => setDoneText('Invite sent'))
        .then(refreshTodos),
    revoke: (id) => window.kivo.team.cancelInvite(id).then(refreshTodos),
    reopen: (id) => reopenLine(id).then(refreshTodos),
    deny: (id) => window.kivo.deviceLinks.deny(id).then(refreshTodos),
  }

  const { run, busy, error } = useAction(
    (chosen: PracticeTodoAction) => {
      const route = todoRoute(chosen)
      if (route.kind === 'navigate') return onNavigate(route.path)
      return route.kind === 'external' ? openLink(route.url) : inline[route.action](chosen.target ?? '')
    },
    { check: ['today', 'todos'], inline: true },
  )

  // A request this computer can't approve gets no button. Only an explicit false counts, so a
  // to-do without the field keeps its action.
  const canAct = action && !(action.kind === 'approve_link_request' && todo.data.can_approve === false)
  // The secondary action of a link request is left out here, because refusing is offered next to
  // the code in ApproveInline.
  const actions = doneText ? (
    <TaskStatus>{doneText}</TaskStatus>
  ) : (
    <>
      {secondary && todo.kind !== 'link_request' && (
        <LinkButton disabled={busy} onClick={() => run(secondary)}>
          {secondary.label}
        </LinkButton>
      )}
      {canAct &&
        (actionStyle(todo) === 'soft' ? (
          <ActionButton busy={busy} onClick={() => run(action)}>
            {action.label}
          </ActionButton>
        ) : (
          <LinkButton disabled={busy} onClick={() => run(action)}>
            {action.label}
          </LinkButton>
        ))}
    </>
  )

  function codeConfirmed() {
    setConfirmingCode(false)
    void refreshTodos()
  }

  return (
    <TaskRow
      icon={todoIcon(todo)}
      tone={todo.severity === 'urgent' ? 'urgent' : undefined}
      title={todo.title}
      detail={todo.detail}
      error={error}
      actions={actions}
    >
      {confirmingCode && (
        <RecoveryCodeEntryModal mode="confirm" onClose={() => setConfirmingCode(false)} onDone={codeConfirmed} />
      )}
    </TaskRow>
  )
}
