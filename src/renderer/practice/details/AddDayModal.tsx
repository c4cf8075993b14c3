/*
 * A dialog that adds a day on which the practice is closed. It holds the date and the reason while
 * they are typed, then passes the parent a complete set of hours that includes the new day. It
 * stores nothing itself.
 */
import { Input } from 'antd'
import { useState } from 'react'

import { practiceToday } from '#shared/lines/lineRouting.ts'
import { addClosedDay, CLOSED_ALL_DAY, PAST_CLOSED_DAY, type PracticeHours } from '#shared/lines/practiceHours.ts'
import { isDay } from '#shared/time/day.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field, Fields } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { useNow } from '#ui/useNow.ts'

interface AddDayModalProps {
  hours: PracticeHours
  onAdd: (hours: PracticeHours) => void
  onClose: () => void
}

export function AddDayModal({ hours, onAdd, onClose }: AddDayModalProps) {
  const [date, setDate] = useState('')
  const [reason, setReason] = useState('')
  // Today as `practiceToday` works it out from the practice's hours and the current time. It is
  // both the earliest date on offer and the limit for `isPast`.
  const today = practiceToday(hours, useNow().getTime())
  // Days are compared as text, which works for year-month-day strings. `isDay` has to come first:
  // an empty field sorts before any date and would otherwise show the error at once.
  const isPast = isDay(date) && date < today

  // Reached only with a valid day that isn't past, as the button is disabled otherwise. The dialog
  // closes without waiting for anything `onAdd` may start.
  function add() {
    onAdd(addClosedDay(hours, date, reason))
    onClose()
  }

  return (
    <Dialog
      title="Add a day closed"
      width={400}
      action={{ label: 'Add', disabled: !isDay(date) || isPast, onClick: add }}
      onClose={onClose}
    >
      <Fields>
        <Field label="Date" error={isPast && PAST_CLOSED_DAY} announce>
          {(control) => (
            <Input
              {...control}
              type="date"
              autoFocus
              min={today}
              value={date}
              onChange={({ target }) => setDate(target.value)}
            />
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
        <Hint>{CLOSED_ALL_DAY}</Hint>
      </Fields>
    </Dialog>
  )
}
