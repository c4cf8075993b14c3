import { Select, Switch } from 'antd'
import { useState } from 'react'

import { CardBody } from '#renderer/account/settings/SectionLayout.tsx'
import { StillUsed } from '#renderer/data/NeededBy.tsx'
import { formatDay } from '#shared/day.ts'
import { practiceToday } from '#shared/lineRouting.ts'
import {
  DAY_KEYS,
  daysClosedFrom,
  OPENING_TIMES,
  openingTimeLabel,
  removeClosedDay,
  setDayTime,
  toggleDay,
  type ClosedDay,
  type DayKey,
  type HoursRange,
  type PracticeHours,
} from '#shared/practiceHours.ts'
import { capitalize } from '#shared/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Chip, Chips } from '#ui/Chips.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Hint } from '#ui/Hint.tsx'
import { PlusIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { useNow } from '#ui/useNow.ts'

import './openHours.css'
import { AddDayModal } from './AddDayModal.tsx'
import type { OpenHours } from './useOpenHours.ts'
import { useScrollTo } from './useScrollTo.ts'

const HEAD = { title: 'Open hours', description: 'Your lines, automatic texts and website chat follow these.' }

export function OpenHoursCard({ hours, focus }: { hours: OpenHours; focus: boolean }) {
  const { from, value, isSaved, isSaving, failure, edit } = hours
  const place = useScrollTo<HTMLDivElement>(focus, !from.loading)
  // The service keeps no practice hours.
  if (from.data === null) return null

  return (
    <div ref={place} className="kivo-open-hours" tabIndex={-1} aria-busy={from.loading}>
      <SettingsSection {...HEAD}>
        {from.failed && <LoadError what="opening hours" onRetry={from.reload} />}
        {value && hours.needsZone && (
          <CardBody>
            <p>Choose your practice’s time zone first. Your open hours are times on its clock.</p>
          </CardBody>
        )}
        {value && !hours.needsZone && (
          <CardBody>
            <div>
              {DAY_KEYS.map((day) => (
                <DayRow key={day} day={day} hours={value} onChange={edit} />
              ))}
            </div>
            {!isSaved && (
              <div className="kivo-open-hours__suggested">
                <p>Suggested hours, not saved yet. Until you save, Kivo treats you as open all the time.</p>
                <ActionButton look="filled" disabled={isSaving} onClick={() => hours.acceptSuggested()}>
                  {isSaving ? 'Saving…' : 'Use these hours'}
                </ActionButton>
              </div>
            )}
            <ClosedDays hours={value} onChange={edit} />
            {failure && (
              <ErrorLine>
                {failure.text} <LinkButton onClick={hours.retry}>Try again</LinkButton>
              </ErrorLine>
            )}
          </CardBody>
        )}
      </SettingsSection>
    </div>
  )
}

interface EditorProps {
  hours: PracticeHours
  onChange: (hours: PracticeHours) => void
}

/** Edits the day's first range; others, such as an afternoon after a lunch break, stay as they are. */
function DayRow({ day, hours, onChange }: EditorProps & { day: DayKey }) {
  const label = capitalize(day)
  const [range, ...more] = hours.weekly[day] ?? []
  const timeSelect = (edge: keyof HoursRange, { [edge]: time }: HoursRange, name: string) => (
    <Select
      className="kivo-open-hours__time"
      aria-label={`${label} ${name}`}
      options={OPENING_TIMES[edge].map((value) => ({ value, label: openingTimeLabel(value) }))}
      labelRender={() => openingTimeLabel(time)}
      value={time}
      onChange={(value) => onChange(setDayTime(hours, day, edge, value))}
    />
  )
  return (
    <div className="kivo-open-hours__day">
      <Switch
        size="small"
        aria-label={`Open on ${label}`}
        checked={range !== undefined}
        onChange={(on) => onChange(toggleDay(hours, day, on))}
      />
      <span className="kivo-open-hours__label">{label}</span>
      {range ? (
        <>
          {timeSelect('start', range, 'opens')} – {timeSelect('end', range, 'closes')}
          {more.length > 0 && <Hint>+ more</Hint>}
        </>
      ) : (
        <Hint>Closed</Hint>
      )}
    </div>
  )
}

/** "Thu, Nov 27", with the year unless it is this one */
function closedDayLabel({ date }: ClosedDay, now: Date): string {
  return formatDay(date, date.startsWith(`${now.getFullYear()}-`) ? 'weekdayMonthDay' : 'weekdayDate') || date
}

function ClosedDays({ hours, onChange }: EditorProps) {
  const now = useNow()
  const [adding, setAdding] = useState(false)
  const today = practiceToday(hours, now.getTime())
  // Past days stay in the record.
  const upcoming = hours.closed_days.filter(({ date }) => date >= today)
  const closing = daysClosedFrom(hours, today).join()
  return (
    <>
      <div className="kivo-open-hours__closed-head">
        <strong>Days closed</strong>
        <LinkButton icon={<PlusIcon size={14} />} onClick={() => setAdding(true)}>
          Add a day
        </LinkButton>
      </div>
      {upcoming.length > 0 && (
        <Chips label="Days closed">
          {upcoming.map((day) => (
            <Chip
              key={day.date}
              value={closedDayLabel(day, now)}
              title={day.reason}
              onRemove={() => onChange(removeClosedDay(hours, day.date))}
            />
          ))}
        </Chips>
      )}
      {closing && <StillUsed thing={{ kind: 'closedDays', id: closing }} />}
      {adding && <AddDayModal hours={hours} onAdd={onChange} onClose={() => setAdding(false)} />}
    </>
  )
}
