/*
 * Edits when appointment reminders go and whether confirmations go by email. Each control sends
 * only its own field through `onChange`, and the values shown come from `builtin`, with no draft
 * kept here. After a change of times, the keyboard focus is put back into the group.
 */
import { Switch } from 'antd'
import { useId, useLayoutEffect, useRef } from 'react'

import { ReminderTimes } from '#renderer/practice/reminders/ReminderTimes.tsx'

import { timesOf, type BuiltinPartProps } from './builtinParts.ts'

const KEY = 'appointment_emails'

/**
 * Confirmations count as on unless the setting is exactly false, so one that was never set shows
 * as on.
 */
export function AppointmentTimes({ builtin, disabled, onChange }: BuiltinPartProps) {
  const [timesId, switchId] = [useId(), useId()]
  const times = timesOf(builtin)
  const group = useRef<HTMLDivElement>(null)
  // Marks a save that began in this group, so that one from another part of the page doesn’t pull
  // the focus here.
  const isSaving = useRef(false)

  // The buttons are gone during a save, and the focus with them.
  useLayoutEffect(() => {
    if (disabled || !isSaving.current) return
    isSaving.current = false
    // The body is active only when the focus was lost. Somebody who has moved to another control
    // keeps their place.
    if (document.activeElement === document.body) [...(group.current?.querySelectorAll('button') ?? [])].at(-1)?.focus()
  }, [disabled])

  function save(hours_before: number[]) {
    isSaving.current = true
    void onChange({ key: KEY, hours_before })
  }
  return (
    <>
      <div ref={group} role="group" aria-labelledby={timesId}>
        <h3 id={timesId}>Reminder times</h3>
        <ReminderTimes times={times} disabled={disabled} onChange={save} />
      </div>
      <p className="kivo-text-quiet">
        Up to 3. Texts keep your quiet hours; a reminder due in quiet hours goes the evening before. Emails go when due.
      </p>
      <div className="kivo-builtin-editor__switch">
        <label htmlFor={switchId}>
          Confirmations by email
          <small>
            {builtin.channels.email
              ? 'When a visit is booked, moved or canceled. They go while reminders are on by email.'
              : 'Reminders go without email now, so no confirmation does either. Tick Email below to send them.'}
          </small>
        </label>
        <Switch
          id={switchId}
          checked={builtin.settings.confirmations !== false}
          disabled={disabled}
          onChange={(confirmations) => void onChange({ key: KEY, confirmations })}
        />
      </div>
    </>
  )
}
