/*
 * Two dialogs that set when forms are due: one moves the due time of a send, the other picks a day
 * for a send that is reactivated. Both work in the practice's zone, show a default until the user
 * edits it, and tell under the field whether reminders will go out. A value that is too early is
 * refused here, before the caller's onSave runs.
 */
import { Input } from 'antd'
import { useState, type ReactNode } from 'react'

import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { defaultDueDate, dueHint, SEND_LINK_YOURSELF } from '#renderer/forms/send/invitation.ts'
import { dueAt, minDueDate, SEND_PROBLEMS } from '#shared/forms/formsSending.ts'
import { isDay } from '#shared/time/day.ts'
import { labelInZone, momentOfText, momentText } from '#shared/time/wallClock.ts'
import { Dialog, type DialogProps } from '#ui/dialogs/Dialog.tsx'
import { Field } from '#ui/Field.tsx'

interface DueDialogProps extends Pick<DialogProps, 'busy' | 'error' | 'onClose'> {
  /** Why no reminder goes out for that due time; null when one does. */
  unreminded: (due: number) => string | null
  /**
   * The format depends on the dialog: DueTimeDialog gives an ISO moment, ReactivateDialog a plain
   * day such as 2026-03-09.
   */
  onSave: (due: string) => void
}

export function DueTimeDialog({ initial, unreminded, onSave, ...dialog }: DueDialogProps & { initial: number }) {
  const zone = usePracticeZone()
  // Null until the first edit, so that the text still follows the zone if that changes after the
  // dialog opens.
  const [edited, setEdited] = useState<string | null>(null)
  const value = edited ?? momentText(initial, zone)
  const due = momentOfText(value, zone, initial)
  // Keeps the refused text instead of a flag: the error shows only while the field still holds
  // that text, so an edit clears it without a reset.
  const [refused, setRefused] = useState<string | null>(null)

  function save() {
    // The clock is read on saving, as the dialog may have been open for a while. A due time that
    // is NaN fails this comparison too, and is refused.
    if (due > Date.now()) onSave(new Date(due).toISOString())
    else setRefused(value)
  }

  return (
    <Dialog {...dialog} title="Change due date" width={400} action={{ label: 'Save', onClick: save }}>
      <Field
        label={labelInZone('Due', zone, initial)}
        hint={(due > 0 && unreminded(due)) || 'Reminders move with it.'}
        error={refused === value && SEND_PROBLEMS.timePassed}
        announce
      >
        {(control) => (
          <Input
            {...control}
            autoFocus
            type="datetime-local"
            value={value}
            onChange={({ target }) => setEdited(target.value)}
          />
        )}
      </Field>
    </Dialog>
  )
}

interface ReactivateDialogProps extends DueDialogProps {
  firstName: string | undefined
  email: string | undefined
  /**
   * The default day and the earliest day are both worked out from this one moment, so they can't
   * fall on different sides of midnight.
   */
  now: number
  emailPaused: boolean
  children: ReactNode
}

export function ReactivateDialog({
  firstName,
  email,
  now,
  emailPaused,
  unreminded,
  onSave,
  children,
  ...dialog
}: ReactivateDialogProps) {
  const zone = usePracticeZone()
  const [picked, setDay] = useState<string | null>(null)
  const day = picked ?? defaultDueDate(now, zone)
  const [refused, setRefused] = useState<string | null>(null)
  // The day is checked first because the field can be emptied, and an empty text has no due time.
  const none = isDay(day) && unreminded(dueAt(day, zone))
  // Days are compared as text, which works because year, month and day come in that order with
  // leading zeros: 2026-03-09 sorts before 2026-03-10.
  const save = () => (isDay(day) && day >= minDueDate(now, zone) ? onSave(day) : setRefused(day))

  return (
    <Dialog
      {...dialog}
      title={emailPaused ? 'Make a new link?' : `Send ${firstName ?? 'the client'} a new link?`}
      action={{ label: 'Reactivate', onClick: save }}
    >
      <p className="kivo-dialog__text">
        {emailPaused
          ? `This makes a new link. ${SEND_LINK_YOURSELF}`
          : `${firstName ?? 'The client'} gets a new email${email ? ` at ${email}` : ''} with a new link.`}{' '}
        The old link stays off. Forms already done stay done{!none && ', and reminders start again for the new date'}.
      </p>
      {children}
      <Field
        label="Due date"
        hint={none ? `${dueHint(day, zone)} ${none}` : dueHint(day, zone)}
        error={refused === day && SEND_PROBLEMS.dayTooEarly}
        announce
      >
        {(control) => (
          <Input
            {...control}
            autoFocus
            type="date"
            min={minDueDate(now, zone)}
            value={day}
            onChange={({ target }) => setDay(target.value)}
          />
        )}
      </Field>
    </Dialog>
  )
}
