/*
 * Lists the coming days off of a booking step and adds or removes them. The picked day is local
 * until it is added; then a new config made by setBlockedDates goes to onChange and the picker is
 * cleared.
 */
import { Button, DatePicker } from 'antd'
import { useState } from 'react'

import { dayOf, formatDay } from '#shared/time/day.ts'
import { Chip, Chips } from '#ui/Chips.tsx'
import { Labelled } from '#ui/Field.tsx'
import { useNow } from '#ui/useNow.ts'

import { setBlockedDates, type BookingFieldsProps } from './bookingProperties.ts'

type PickedDay = Parameters<NonNullable<React.ComponentProps<typeof DatePicker>['onChange']>>[0]

export function DaysOff({ config, onChange }: BookingFieldsProps) {
  const today = dayOf(useNow('day').getTime())
  const [picked, setPicked] = useState<PickedDay>(null)
  // Past days are hidden, and since adding and removing both start from this filtered list, the
  // next edit drops them from the config too. Days are compared as text, which relies on their
  // sorting in date order.
  const dates = (config.blocked_dates ?? []).filter((date) => date >= today)
  // With nothing picked this is an empty string, which sorts before today, so the button is
  // disabled and add returns early.
  const day = picked && !Array.isArray(picked) ? dayOf(+picked) : ''

  function add() {
    if (day < today) return
    onChange(setBlockedDates(config, [...dates, day]))
    setPicked(null)
  }

  return (
    <Labelled label="Days off" hint="No times are offered on these days.">
      {dates.length > 0 && (
        <Chips>
          {dates.map((date) => (
            <Chip
              key={date}
              value={formatDay(date, 'weekdayDate')}
              onRemove={() =>
                onChange(
                  setBlockedDates(
                    config,
                    dates.filter((one) => one !== date),
                  ),
                )
              }
            />
          ))}
        </Chips>
      )}
      <div className="kivo-inspector__range">
        <DatePicker
          aria-label="Day off"
          format={['MMM D, YYYY', 'M/D/YYYY']}
          disabledDate={(date) => dayOf(+date) < today}
          value={picked}
          onChange={setPicked}
        />
        <Button disabled={day < today} onClick={add}>
          Add day
        </Button>
      </div>
    </Labelled>
  )
}
