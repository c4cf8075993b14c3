/*
 * Lists the time off that is still to come as runs of days, and lets a manager add a range or
 * remove a run. The dates belong to the parent: each edit hands `onChange` a complete new list
 * made from `dates`, past days included. Only whether the picker is showing is kept here.
 */
import { DatePicker } from 'antd'
import { useState } from 'react'

import { datesBetween, dayOf } from '#shared/time/day.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { CalendarOffIcon, PlusIcon, TrashIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useNow } from '#ui/useNow.ts'

import { rangeLabel, timeOffRanges } from './hoursRules.ts'

interface TimeOffProps {
  /** Past days stay in the record, though they aren't shown. */
  dates: readonly string[]
  canManage: boolean
  onChange: (dates: string[]) => void
}

export function TimeOff({ dates, canManage, onChange }: TimeOffProps) {
  const today = dayOf(useNow('day').getTime())
  // Goes back to false when a range is picked and also when the picker closes without one, which
  // brings the add button back.
  const [adding, setAdding] = useState(false)
  // A run is kept by its last day, so time off that began last week and ends tomorrow is still
  // listed, from its true start.
  const runs = timeOffRanges(dates).filter(({ to }) => to >= today)
  return (
    <div className="kivo-schedule__field">
      <div className="kivo-schedule__between">
        <h3 className="kivo-text-heading">Time off</h3>
        {canManage && !adding && (
          <LinkButton icon={<PlusIcon size={14} />} onClick={() => setAdding(true)}>
            Add time off
          </LinkButton>
        )}
      </div>
      {adding && (
        <DatePicker.RangePicker
          aria-label="Time off dates"
          format={['MMM D, YYYY', 'M/D/YYYY']}
          autoFocus
          defaultOpen
          disabledDate={(day) => dayOf(+day) < today}
          onOpenChange={(open) => open || setAdding(false)}
          onChange={(range) => {
            // A cleared or half-filled range changes nothing.
            if (!range?.[0] || !range[1]) return
            // The Set keeps one of each date, so a range picked over days that are already off
            // adds no duplicates. Sorting works on the new array and leaves the `dates` prop as it
            // was.
            onChange([...new Set([...dates, ...datesBetween({ from: dayOf(+range[0]), to: dayOf(+range[1]) })])].sort())
            setAdding(false)
          }}
        />
      )}
      {runs.length === 0 && !adding && <p className="kivo-schedule__hint">No time off coming up.</p>}
      {runs.map((run) => (
        <div key={run.from} className="kivo-schedule__between">
          <CalendarOffIcon size={18} />
          <p className="kivo-schedule__lines">
            {rangeLabel(run)}
            <small>Nobody can book</small>
          </p>
          {canManage && (
            <ActionButton
              look="icon"
              aria-label={`Remove time off ${rangeLabel(run)}`}
              onClick={() => onChange(dates.filter((date) => date < run.from || date > run.to))}
            >
              <TrashIcon size={16} />
            </ActionButton>
          )}
        </div>
      ))}
    </div>
  )
}
