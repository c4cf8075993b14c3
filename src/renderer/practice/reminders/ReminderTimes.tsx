/*
 * Shows the chosen reminder times as removable chips, with a menu for adding more. It keeps no
 * state: each change hands a whole new list to onChange. The last time can't be removed, and the
 * menu goes away at the maximum or when no preset is left.
 */
import { Chip, Chips } from '#ui/Chips.tsx'
import { RowMenu } from '#ui/RowMenu.tsx'

import { addTiming, MAX_REMINDER_TIMES, REMINDER_PRESETS, removeTiming, timingLabel } from './reminderWording.ts'

interface ReminderTimesProps {
  /** Hours before the appointment. */
  times: readonly number[]
  disabled: boolean
  onChange: (times: number[]) => void
}

/** One to three times at which a client is reminded. */
export function ReminderTimes({ times, disabled, onChange }: ReminderTimesProps) {
  // With times of 24 and 1, the menu offers 168, 48 and 2.
  const left = REMINDER_PRESETS.filter((hours) => !times.includes(hours))
  return (
    <Chips>
      {times.map((hours) => (
        <Chip
          key={hours}
          value={timingLabel(hours)}
          onRemove={!disabled && times.length > 1 && (() => onChange(removeTiming(times, hours)))}
        />
      ))}
      {!disabled && times.length < MAX_REMINDER_TIMES && left.length > 0 && (
        <li>
          <RowMenu
            look="link"
            label="Add a time"
            items={left.map((hours) => ({
              label: timingLabel(hours),
              onSelect: () => onChange(addTiming(times, hours)),
            }))}
          />
        </li>
      )}
    </Chips>
  )
}
