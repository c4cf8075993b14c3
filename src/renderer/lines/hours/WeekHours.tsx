/*
 * Renders one row per day of the practice's week, with a switch for open or closed and a pair of
 * time pickers for each range. It keeps no state: each edit builds new hours from the `hours` prop
 * and hands them to `onChange`, and shows only once the parent passes them back. Ranges with a
 * problem are marked but still handed on, so the parent has to check before it saves.
 */
import { Select, Switch } from 'antd'

import './weekHours.css'
import {
  addDayRange,
  DAY_KEYS,
  OPENING_TIMES,
  openingTimeLabel,
  removeDayRange,
  setDayTime,
  toggleDay,
  type DayKey,
  type HoursRange,
  type PracticeHours,
} from '#shared/lines/practiceHours.ts'
import { rangesProblem } from '#shared/schedule/booking.ts'
import { capitalize } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Hint } from '#ui/Hint.tsx'
import { PlusIcon, XIcon } from '#ui/icons/icons.ts'

interface WeekHoursProps {
  hours: PracticeHours
  disabled?: boolean
  /** The ranges may overlap; `areSound` tells. */
  onChange: (hours: PracticeHours) => void
}

/** The practice's week, with a row for each range of a day. */
export const WeekHours = (props: WeekHoursProps) => (
  <div>
    {DAY_KEYS.map((day) => (
      <Day key={day} day={day} {...props} />
    ))}
  </div>
)

function Day({ day, hours, disabled = false, onChange }: WeekHoursProps & { day: DayKey }) {
  const label = capitalize(day)
  // A day that is missing from `weekly` is closed, just like one with an empty list.
  const ranges = hours.weekly[day] ?? []
  const problem = rangesProblem(ranges)
  // Worked out while rendering, because getting the same object back tells that no range can be
  // added, which disables the plus button.
  const longer = addDayRange(hours, day)

  // `labelRender` words the stored time itself, so one that isn't among the options still reads
  // like the others. The second range of a day “opens again”, which tells its pickers apart for
  // screen readers.
  const time = (range: HoursRange, index: number, edge: keyof HoursRange) => (
    <Select
      className="kivo-week-hours__time"
      aria-label={`${label} ${edge === 'start' ? 'opens' : 'closes'}${index > 0 ? ' again' : ''}`}
      disabled={disabled}
      status={problem ? 'error' : ''}
      options={OPENING_TIMES[edge].map((value) => ({ value, label: openingTimeLabel(value) }))}
      labelRender={() => openingTimeLabel(range[edge])}
      value={range[edge]}
      onChange={(value) => onChange(setDayTime(hours, day, index, edge, value))}
    />
  )

  // A sole range has no remove button: the switch closes the day.
  return (
    <div className="kivo-week-hours__day">
      <div className="kivo-week-hours__label">
        <Switch
          size="small"
          aria-label={`Open on ${label}`}
          disabled={disabled}
          checked={ranges.length > 0}
          onChange={(on) => onChange(toggleDay(hours, day, on))}
        />
        {label}
      </div>
      <div className="kivo-week-hours__ranges">
        {ranges.length === 0 && <Hint>Closed</Hint>}
        {ranges.map((range, index) => (
          <div key={index} className="kivo-week-hours__range">
            {time(range, index, 'start')}–{time(range, index, 'end')}
            {!disabled && ranges.length > 1 && (
              <ActionButton
                look="icon"
                aria-label={`Remove ${label} ${openingTimeLabel(range.start)} to ${openingTimeLabel(range.end)}`}
                onClick={() => onChange(removeDayRange(hours, day, index))}
              >
                <XIcon size={14} />
              </ActionButton>
            )}
          </div>
        ))}
        <ErrorLine>{problem}</ErrorLine>
      </div>
      {!disabled && ranges.length > 0 && (
        <ActionButton
          look="icon"
          aria-label={`Add hours on ${label}`}
          title="Add hours, such as after a lunch break"
          disabled={longer === hours}
          onClick={() => onChange(longer)}
        >
          <PlusIcon size={15} />
        </ActionButton>
      )}
    </div>
  )
}
