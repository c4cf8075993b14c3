import { Input } from 'antd'
import { useState } from 'react'

import { defaultDueDate, dueHint } from '#renderer/forms/send/invitation.ts'
import { dayOf, formatDate, isDay } from '#shared/day.ts'
import { minDueDate, SEND_PROBLEMS } from '#shared/formsSending.ts'
import { Dialog, type DialogProps } from '#ui/dialogs/Dialog.tsx'
import { Field } from '#ui/Field.tsx'

type DueDialogProps = Pick<DialogProps, 'busy' | 'error' | 'onClose'> & { onSave: (due: string) => void }

const localInput = (at: number) => (Number.isNaN(at) ? '' : `${dayOf(at)}T${formatDate(at, 'clock24')}`)

export function DueTimeDialog({ initial, onSave, ...dialog }: DueDialogProps & { initial: number }) {
  const [value, setValue] = useState(localInput(initial))
  const [refused, setRefused] = useState<string | null>(null)

  function save() {
    const due = new Date(value)
    if (due.getTime() > Date.now()) onSave(due.toISOString())
    else setRefused(value)
  }

  return (
    <Dialog {...dialog} title="Change due date" width={400} action={{ label: 'Save', onClick: save }}>
      <Field label="Due" hint="Reminders move with it." error={refused === value && SEND_PROBLEMS.timePassed} announce>
        {(control) => (
          <Input
            {...control}
            autoFocus
            type="datetime-local"
            value={value}
            onChange={({ target }) => setValue(target.value)}
          />
        )}
      </Field>
    </Dialog>
  )
}

export function ReactivateDialog({
  firstName,
  now,
  onSave,
  ...dialog
}: DueDialogProps & { firstName: string | undefined; now: number }) {
  const [day, setDay] = useState(defaultDueDate(now))
  const [refused, setRefused] = useState<string | null>(null)
  const save = () => (isDay(day) && day >= minDueDate(now) ? onSave(day) : setRefused(day))

  return (
    <Dialog
      {...dialog}
      title={`Send ${firstName ?? 'the client'} a new link?`}
      action={{ label: 'Reactivate', onClick: save }}
    >
      <p className="kivo-dialog__text">
        {firstName ?? 'The client'} gets a new email with a new link. The old link stays off. Forms already done stay
        done, and reminders start again for the new date.
      </p>
      <Field label="Due date" hint={dueHint(day)} error={refused === day && SEND_PROBLEMS.dayTooEarly} announce>
        {(control) => (
          <Input
            {...control}
            autoFocus
            type="date"
            min={minDueDate(now)}
            value={day}
            onChange={({ target }) => setDay(target.value)}
          />
        )}
      </Field>
    </Dialog>
  )
}
