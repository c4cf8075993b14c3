/*
 * Edits the week's working hours, one row per day with any number of ranges. It holds no state:
 * rows are filtered out of `hours`, and each change rebuilds the whole list and passes it to
 * `onChange`. Ranges that break the rules are still passed on, and are marked with an error here.
 */
import { Select, Switch } from 'antd'

import {
  BOOKING_DAY_NAMES,
  BOOKING_WEEK,
  clockLabel,
  QUARTER_HOURS,
  type HoursRange,
} from '#shared/schedule/booking.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { PlusIcon, XIcon } from '#ui/icons/icons.ts'

import { badRanges, nextRange } from './hoursRules.ts'

const TIMES = QUARTER_HOURS.map((value) => ({ value, label: clockLabel(value) }))

/**
 * Drops “:00”, spaces and colons, so “2:00 PM” becomes “2pm” and “2:30 PM” becomes “230pm”. Typed
 * text and labels go through the same steps before they are compared.
 */
const compact = (text = '') => text.toLowerCase().replace(/:00|[\s:]/g, '')

/** "230", "2:30" and "2 pm" all find their time. */
const matches = (typed: string, label = '') =>
  label.startsWith(typed.toLowerCase()) || compact(label).startsWith(compact(typed))

interface WeeklyHoursProps {
  hours: HoursRange[]
  disabled: boolean
  onChange: (hours: HoursRange[]) => void
}

export function WeeklyHours({ hours, disabled, onChange }: WeeklyHoursProps) {
  // Holds the very objects from `hours`, not copies. The `bad.includes(range)` checks below
  // compare by identity, so cloning the ranges on the way would lose the error marks.
  const bad = badRanges(hours)
  return (
    <ul className="kivo-schedule__list">
      {BOOKING_WEEK.map((day) => {
        const name = BOOKING_DAY_NAMES[day]
        // In stored order, so that a row doesn't move while its start is being changed.
        const ranges = hours.filter((range) => range.day === day)
        // Replaces one day and keeps the others. The edited day moves to the end of the list, so
        // changing Monday in Monday, Tuesday gives Tuesday, Monday; the rows don't shift, because
        // they follow `BOOKING_WEEK`.
        const setRanges = (next: HoursRange[]) => onChange([...hours.filter((range) => range.day !== day), ...next])
        // Serves both the switch and the plus button: `nextRange` gives an empty day its default
        // hours and any other day a later range.
        const add = () => setRanges([...ranges, nextRange({ weekly_hours: hours }, day)])

        // `index` counts within this day's `ranges`, not within `hours`. The label is made from
        // the stored time itself, so a time that isn't among the quarter-hour options still reads
        // as a clock time.
        const time = (index: number, range: HoursRange, field: 'start_time' | 'end_time') => (
          <Select
            aria-label={`${name} ${field === 'start_time' ? 'start' : 'end'}`}
            className="kivo-booking-settings__time"
            showSearch={{ filterOption: (typed, option) => matches(typed, option?.label) }}
            disabled={disabled}
            status={bad.includes(range) ? 'error' : ''}
            options={TIMES}
            value={range[field]}
            labelRender={() => clockLabel(range[field])}
            onChange={(value) => setRanges(ranges.with(index, { ...range, [field]: value }))}
          />
        )

        // The switch has no value of its own: it is on while the day has ranges. Removing the last
        // range turns it off, and turning it off discards all of the day's ranges. Range rows are
        // keyed by position, since a key made from the times would remount a select in the middle
        // of an edit.
        return (
          <li key={day} className="kivo-booking-settings__day">
            <span>
              <Switch
                size="small"
                aria-label={`${name} working`}
                disabled={disabled}
                checked={ranges.length > 0}
                onChange={(on) => (on ? add() : setRanges([]))}
              />
              {name}
            </span>
            <div className="kivo-schedule__field">
              {ranges.length === 0 && <p className="kivo-booking-settings__range kivo-schedule__hint">Not working</p>}
              {ranges.map((range, index) => (
                <div key={index}>
                  <div className="kivo-booking-settings__range">
                    {time(index, range, 'start_time')} to {time(index, range, 'end_time')}
                    <ActionButton
                      look="icon"
                      aria-label={`Remove ${clockLabel(range.start_time)} to ${clockLabel(range.end_time)} on ${name}`}
                      disabled={disabled}
                      onClick={() => setRanges(ranges.toSpliced(index, 1))}
                    >
                      <XIcon size={14} />
                    </ActionButton>
                  </div>
                  {bad.includes(range) && <ErrorLine>Ends before it starts or overlaps.</ErrorLine>}
                </div>
              ))}
            </div>
            {ranges.length > 0 && (
              <ActionButton look="icon" aria-label={`Add hours on ${name}`} disabled={disabled} onClick={add}>
                <PlusIcon size={15} />
              </ActionButton>
            )}
          </li>
        )
      })}
    </ul>
  )
}
