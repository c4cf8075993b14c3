/*
 * Shows the practice's weekly hours and closed days, and what a change to them leaves as it was.
 * Edits to either go as a whole record to the `edit` of the hook that owns the hours, and the
 * value shown comes back from there. The follow-up notes work from the stored record instead, so
 * they react to what was saved and not to typing. Until a time zone is chosen, a request for one
 * takes the place of the hours.
 */
import { useState } from 'react'

import { CardBody } from '#renderer/account/settings/SectionLayout.tsx'
import { AddedDaysOff } from '#renderer/data/needs/AddedDaysOff.tsx'
import { outsidePracticeHours } from '#renderer/lines/hours/bookedOutside.ts'
import { BookedOutsideLine } from '#renderer/lines/hours/BookedOutsideLine.tsx'
import { OnOtherHours } from '#renderer/lines/hours/OnOtherHours.tsx'
import { WeekHours } from '#renderer/lines/hours/WeekHours.tsx'
import { practiceToday } from '#shared/lines/lineRouting.ts'
import {
  areSound,
  removeClosedDay,
  TIME_OFF_STAYS,
  type ClosedDay,
  type PracticeHours,
} from '#shared/lines/practiceHours.ts'
import { formatDay } from '#shared/time/day.ts'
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
  // `value` is what the controls show and edit, `stored` is what has been saved. They differ while
  // hours are only suggested or can't be saved yet.
  const { from, value, stored, isSaved, isSaving, failure, edit } = hours
  // Called before the early return, because hooks must run on every render in the same order.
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
            <WeekHours hours={value} onChange={edit} />
            {!areSound(value) && <ErrorLine>A day’s times can’t be right yet, so they aren’t saved.</ErrorLine>}
            {!isSaved && (
              <div className="kivo-open-hours__suggested">
                <p>Suggested hours, not saved yet. Until you save, Kivo treats you as open all the time.</p>
                <ActionButton look="filled" disabled={isSaving} onClick={() => hours.acceptSuggested()}>
                  {isSaving ? 'Saving…' : 'Use these hours'}
                </ActionButton>
              </div>
            )}
            <ClosedDays hours={value} onChange={edit} />
            <AfterChange stored={stored ?? null} />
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

/**
 * Gives undefined, and not an empty list, when there are no hours to take dates from.
 */
const datesOf = (hours: PracticeHours | null) => hours?.closed_days.map(({ date }) => date)

/** What a change of the hours leaves as it was. Nothing is read before, nor after a change of the time zone alone. */
function AfterChange({ stored }: { stored: PracticeHours | null }) {
  // `useState` keeps the first value it gets, so this stays the record as it was when the card
  // showed its hours. Later saves are all measured against it, not against the save before.
  const [opened] = useState(stored)
  // Compares by identity, not by content. A save has to carry over the same `weekly` and
  // `closed_days` objects when it leaves them alone, or a change of the zone would count as a
  // change of the hours. If nothing was stored at first, the first stored record counts as a
  // change.
  if (!stored || (stored.weekly === opened?.weekly && stored.closed_days === opened.closed_days)) return null
  return (
    <>
      <BookedOutsideLine
        id={[opened, stored.weekly, stored.timezone]}
        read={() => outsidePracticeHours(opened, stored)}
      />
      <AddedDaysOff of={{ kind: 'closedDays' }} before={datesOf(opened)} days={datesOf(stored)} />
      <OnOtherHours />
    </>
  )
}

/** "Thu, Nov 27", with the year unless it is this one */
function closedDayLabel({ date }: ClosedDay, now: Date): string {
  // In 2025, `2025-11-27` starts with `2025-` and becomes "Thu, Nov 27", while a day in 2026 gets
  // its year. The dash makes the whole year match. A date that can't be formatted is shown as it
  // is.
  return formatDay(date, date.startsWith(`${now.getFullYear()}-`) ? 'weekdayMonthDay' : 'weekdayDate') || date
}

interface ClosedDaysProps {
  hours: PracticeHours
  /**
   * Gets the whole record with the closed days changed, not just the day.
   */
  onChange: (hours: PracticeHours) => void
}

function ClosedDays({ hours, onChange }: ClosedDaysProps) {
  const now = useNow()
  const [adding, setAdding] = useState(false)
  // Set by the first removal and not cleared again, so the hint stays for as long as this list is
  // mounted.
  const [opensAgain, setOpensAgain] = useState(false)
  // Dates are written as year, month and day with leading zeros, so comparing them as text puts
  // them in order. Today still counts as upcoming, so a day closed today can be removed.
  const today = practiceToday(hours, now.getTime())
  // Past days stay in the record.
  const upcoming = hours.closed_days.filter(({ date }) => date >= today)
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
              onRemove={() => {
                // Removes from the full record and not from `upcoming`, as passing on the filtered
                // list would delete the past days.
                onChange(removeClosedDay(hours, day.date))
                setOpensAgain(true)
              }}
            />
          ))}
        </Chips>
      )}
      {opensAgain && <Hint>{TIME_OFF_STAYS}</Hint>}
      {adding && <AddDayModal hours={hours} onAdd={onChange} onClose={() => setAdding(false)} />}
    </>
  )
}
