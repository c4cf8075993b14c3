/*
 * Shows a run of days as chips and pages through it in both directions. The strip keeps its own
 * starting day, while the chosen date belongs to the parent, so paging leaves the choice alone and
 * can move it out of sight. The calendar's config goes to dayChoices, which says what days to show
 * and which are closed.
 */
import { useState } from 'react'

import type { SchedulingConfig } from '#shared/schedule/booking.ts'
import { addDays, formatDate } from '#shared/time/day.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ChevronLeftIcon, ChevronRightIcon } from '#ui/icons/icons.ts'

import { ChoiceChips } from './ChoiceChips.tsx'
import { dayChoices, previousStripStart } from './dayChoices.ts'

const STRIP_DAYS = 7

interface DayStripProps {
  config: SchedulingConfig | null | undefined
  today: number
  /** The strip begins here, and leads back to today. */
  firstDay: number
  /**
   * Compared with the date of each day choice, so it must be written in the same form; null means
   * no day is chosen.
   */
  date: string | null
  onChange: (date: string) => void
}

export function DayStrip({ config, today, firstDay, date, onChange }: DayStripProps) {
  // firstDay counts at mounting alone. A later change of it, or of the calendar, leaves the strip
  // where the user had paged to.
  const [start, setStart] = useState(firstDay)
  // A start before today is raised to today, so the strip doesn't begin in the past, even if the
  // day changes while it is open.
  const days = dayChoices(Math.max(start, today), STRIP_DAYS, config)
  // Undefined when there are no days, which shows the hint and stops the later button. Otherwise
  // the next strip starts one day after it: if the last is the 15th, on the 16th.
  const last = days.at(-1)
  // Names the month above the strip. When the chosen day isn't in view the fourth of seven stands
  // in, as it lies in the month with more of the days: from 29 January to 4 February that is 1
  // February. With fewer than four days, the start is used.
  const named = days.find((one) => one.date === date) ?? days[3]
  return (
    <div className="kivo-schedule__field">
      <div className="kivo-schedule__between">
        <p className="kivo-schedule__label">Day</p>
        <div className="kivo-schedule__row">
          <span className="kivo-schedule__hint">{formatDate(named?.at ?? start, 'longMonthYear')}</span>
          <span>
            <ActionButton
              look="icon"
              aria-label="Earlier days"
              disabled={start <= today}
              onClick={() => setStart(previousStripStart(start, STRIP_DAYS, config, today))}
            >
              <ChevronLeftIcon size={16} />
            </ActionButton>
            <ActionButton
              look="icon"
              aria-label="Later days"
              disabled={!last}
              onClick={() => last && setStart(addDays(last.at, 1))}
            >
              <ChevronRightIcon size={16} />
            </ActionButton>
          </span>
        </div>
      </div>
      {!last && <p className="kivo-schedule__hint">This calendar has no booking hours.</p>}
      <ChoiceChips
        label="Day"
        className="kivo-new-appointment__days"
        value={date}
        onChange={onChange}
        choices={days.map(({ date: value, day, num, closed }) => ({
          value,
          name: `${day} ${num}${closed ? ', closed' : ''}`,
          disabled: closed,
          content: (
            <>
              {day} <strong>{num}</strong>
            </>
          ),
        }))}
      />
    </div>
  )
}
