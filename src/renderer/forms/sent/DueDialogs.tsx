import { Input } from 'antd'
import { useState, type ReactNode } from 'react'

import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { defaultDueDate, dueHint } from '#renderer/forms/send/invitation.ts'
import { minDueDate, SEND_PROBLEMS } from '#shared/forms/formsSending.ts'
import { isDay } from '#shared/time/day.ts'
import { labelInZone, momentOfText, momentText } from '#shared/time/wallClock.ts'
import { Dialog, type DialogProps } from '#ui/dialogs/Dialog.tsx'
import { Field } from '#ui/Field.tsx'

type DueDialogProps = Pick<DialogProps, 'busy' | 'error' | 'onClose'> & { onSave: (due: string) => void }

export function DueTimeDialog({ initial, onSave, ...dialog }: DueDialogProps & { initial: number }) {
  const zone = usePracticeZone()
  const [edited, setEdited] = useState<string | null>(null)
  const value = edited ?? momentText(initial, zone)
  const [refused, setRefused] = useState<string | null>(null)

  function save() {
    const due = momentOfText(value, zone, initial)
    if (due > Date.now()) onSave(new Date(due).toISOString())
    else setRefused(value)
  }

  return (
    <Dialog {...dialog} title="Change due date" width={400} action={{ label: 'Save', onClick: save }}>
      <Field
        label={labelInZone('Due', zone, initial)}
        hint="Reminders move with it."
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

export function ReactivateDialog({
  firstName,
  email,
  now,
  onSave,
  children,
  ...dialog
}: DueDialogProps & { firstName: string | undefined; email: string | undefined; now: number; children: ReactNode }) {
  const zone = usePracticeZone()
  const [picked, setDay] = useState<string | null>(null)
  const day = picked ?? defaultDueDate(now, zone)
  const [refused, setRefused] = useState<string | null>(null)
  const save = () => (isDay(day) && day >= minDueDate(now, zone) ? onSave(day) : setRefused(day))

  return (
    <Dialog
      {...dialog}
      title={`Send ${firstName ?? 'the client'} a new link?`}
      action={{ label: 'Reactivate', onClick: save }}
    >
      <p className="kivo-dialog__text">
        {firstName ?? 'The client'} gets a new email{email && ` at ${email}`} with a new link. The old link stays off.
        Forms already done stay done, and reminders start again for the new date.
      </p>
      {children}
      <Field label="Due date" hint={dueHint(day, zone)} error={refused === day && SEND_PROBLEMS.dayTooEarly} announce>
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
