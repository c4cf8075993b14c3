import { Input } from 'antd'
import { useState } from 'react'

import { isDay } from '#shared/day.ts'
import { addClosedDay, type PracticeHours } from '#shared/practiceHours.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field, Fields } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'

interface AddDayModalProps {
  hours: PracticeHours
  onAdd: (hours: PracticeHours) => void
  onClose: () => void
}

export function AddDayModal({ hours, onAdd, onClose }: AddDayModalProps) {
  const [date, setDate] = useState('')
  const [reason, setReason] = useState('')

  function add() {
    onAdd(addClosedDay(hours, date, reason))
    onClose()
  }

  return (
    <Dialog
      title="Add a day closed"
      width={400}
      action={{ label: 'Add', disabled: !isDay(date), onClick: add }}
      onClose={onClose}
    >
      <Fields>
        <Field label="Date">
          {(control) => (
            <Input {...control} type="date" autoFocus value={date} onChange={({ target }) => setDate(target.value)} />
          )}
        </Field>
        <Field label="Reason (optional)">
          {(control) => (
            <Input
              {...control}
              maxLength={80}
              placeholder="Thanksgiving"
              value={reason}
              onChange={({ target }) => setReason(target.value)}
            />
          )}
        </Field>
        <Hint>Lines, automatic texts and website chat treat it as closed all day.</Hint>
      </Fields>
    </Dialog>
  )
}
