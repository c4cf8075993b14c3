/*
 * Shows the practice's weekly hours and closed days, and lets an admin change and save them. The
 * record it loads keeps the hours as first read next to the edited ones, so that a save can merge
 * the edits into whatever is newest by then. Without saved hours it offers suggested ones, or asks
 * for a time zone if there is none to suggest them in. HoursSheet owns the record and the date
 * being typed, while Week draws them and reports changes back.
 */
import { Button, Input } from 'antd'

import './hoursSheet.css'
import { useState } from 'react'

import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { AddedDaysOff } from '#renderer/data/needs/AddedDaysOff.tsx'
import { readPracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { Row } from '#renderer/lineDialogs/FormParts.tsx'
import { useLineRecord } from '#renderer/lineDialogs/useLineRecord.ts'
import { outsidePracticeHours } from '#renderer/lines/hours/bookedOutside.ts'
import { useTellBookedOutside } from '#renderer/lines/hours/BookedOutsideLine.tsx'
import { OnOtherHours } from '#renderer/lines/hours/OnOtherHours.tsx'
import { WeekHours } from '#renderer/lines/hours/WeekHours.tsx'
import { savePracticeHours, usePracticeHours } from '#renderer/lines/usePracticeHours.ts'
import { knownZone, practiceToday } from '#shared/lines/lineRouting.ts'
import {
  addClosedDay,
  areSound,
  mergeHours,
  PAST_CLOSED_DAY,
  suggestedHours,
  TIME_OFF_STAYS,
  type PracticeHours,
} from '#shared/lines/practiceHours.ts'
import { timezoneName } from '#shared/schedule/booking.ts'
import { formatDay, isDay } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import { Banner } from '#ui/Banner.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { useNow } from '#ui/useNow.ts'

import { Sheet } from './Sheet.tsx'

/**
 * Falls back to suggested hours in the practice's zone when none are stored. Such hours can be
 * shown and edited, but `notSaved` marks that no line follows them yet.
 */
async function readHours() {
  const stored = (await window.kivo.lineControls.hours())?.hours
  const hours = stored ?? suggestedHours((await readPracticeZone()) ?? '')
  // `base` and `hours` start as the same object. The sheet later compares the two by identity to
  // tell whether anything was edited, so edits must replace `hours` and not change it in place.
  return { hours, base: hours, notSaved: !stored, needsZone: !stored && !hours.timezone }
}

/**
 * Passes a merge function instead of just the edited hours: it sets base, edited and newest side
 * by side, so a change that someone else saved in the meantime can be taken into account.
 */
const saveEdited = (base: PracticeHours, edited: PracticeHours) =>
  savePracticeHours(edited, (newest) => mergeHours(base, edited, newest))

const datesOf = ({ closed_days }: PracticeHours) => closed_days.map(({ date }) => date)

/**
 * An empty or half-typed date isn't a day and so isn't past. ISO dates compare correctly as text.
 */
const isPastDay = (date: string, today: string) => isDay(date) && date < today

/**
 * Returns the same object when the date is empty, invalid or already closed, so callers can pass
 * whatever is in the field without checking it first.
 */
const withClosedDay = (hours: PracticeHours, date: string): PracticeHours =>
  isDay(date) && hours.closed_days.every((day) => day.date !== date) ? addClosedDay(hours, date) : hours

export function HoursSheet({ admin, onClose }: { admin: boolean; onClose: () => void }) {
  const now = useNow().getTime()
  const shared = usePracticeHours()
  const { value, change, failed, reload } = useLineRecord(readHours)
  // The date in the field for another closed day. It is kept here and not in Week because the save
  // button needs it too.
  const [date, setDate] = useState('')
  const tellBookedOutside = useTellBookedOutside()
  const save = useAction(saveEdited, {
    failure: 'Couldn’t save',
    check: ['lines'],
    inline: true,
    onDone(hours, base) {
      // Gives the other users of the shared hours the saved version without another load.
      shared.set({ hours })
      // Suggested hours were never in force, so on a first save null is passed instead of them as
      // the earlier hours.
      void tellBookedOutside(outsidePracticeHours(value?.notSaved ? null : base, hours))
      tellPages('kivo:practice-hours-saved', null)
      onClose()
    },
  })
  // Today by the practice's clock. It is empty until the record has loaded, when there is nothing
  // to compare with it yet.
  const today = value ? practiceToday(value.hours, now) : ''
  // A past date left in the field blocks saving, because the save would add it as a closed day. An
  // empty field doesn't.
  const valid = value && !value.needsZone && areSound(value.hours) && !isPastDay(date, today)

  return (
    <Sheet
      title="Practice hours"
      onClose={onClose}
      error={save.error}
      footerNote={value?.notSaved && 'Nothing saved yet'}
      footerActions={
        <>
          <Button onClick={onClose}>{admin ? 'Cancel' : 'Close'}</Button>
          {admin && (
            // A date that was entered but not yet added is meant to be saved too.
            <Button
              type="primary"
              loading={save.busy}
              disabled={!valid}
              onClick={() => value && save.run(value.base, withClosedDay(value.hours, date))}
            >
              Save hours
            </Button>
          )}
        </>
      }
    >
      {value?.needsZone ? (
        <Banner title="No time zone yet">
          {admin ? 'Choose' : 'An owner or admin chooses'} your practice’s time zone in Settings › Practice details
          first. Until you have hours, your lines treat every hour as open.
        </Banner>
      ) : value ? (
        <Week
          hours={value.hours}
          notSaved={value.notSaved}
          edited={value.hours !== value.base || date !== ''}
          admin={admin}
          date={date}
          today={today}
          onDate={setDate}
          onChange={(hours) => change({ hours })}
        />
      ) : failed ? (
        <LoadError what="practice hours" onRetry={reload} />
      ) : (
        <SkeletonList label="Loading practice hours" />
      )}
    </Sheet>
  )
}

interface WeekProps {
  hours: PracticeHours
  notSaved: boolean
  edited: boolean
  admin: boolean
  /** In the field for another closed day. */
  date: string
  today: string
  onDate: (date: string) => void
  onChange: (hours: PracticeHours) => void
}

function Week({ hours, notSaved, edited, admin, date, today, onDate, onChange }: WeekProps) {
  // The hours from when the week was first drawn. The initial value of a state is used once, so
  // later edits don't move this point of comparison.
  const [opened] = useState(hours)
  // Set once a closed day has been removed, and it stays set, to keep the note about time off on
  // screen.
  const [opensAgain, setOpensAgain] = useState(false)
  const isPast = isPastDay(date, today)
  // Can differ from the stored zone if this computer doesn't know that one; a banner then says
  // which zone is used.
  const zone = knownZone(hours.timezone)
  const zoneWords = timezoneName(zone)
  // The hours as a save would leave them, with the date still in the field counted in. Leaving out
  // a past date matches the button, which can't save it.
  const following = isPast ? hours : withClosedDay(hours, date)
  return (
    <>
      <p>
        Set once for the practice. Lines, automatic texts, the AI receptionist and website chat follow them. Times are
        in {zoneWords}.
      </p>
      {hours.timezone && zone !== hours.timezone && (
        <Banner>
          This computer doesn’t know the time zone “{hours.timezone}”, so it uses {zoneWords}.
        </Banner>
      )}
      {notSaved && (
        <Banner title="Not saved yet">
          {admin ? 'These are suggested hours. Until you save' : 'Until an owner or admin saves them'}, your lines treat
          every hour as open, so “When you’re closed” never runs.
        </Banner>
      )}
      <WeekHours hours={hours} disabled={!admin} onChange={onChange} />
      <Labelled label="Days closed">
        {hours.closed_days.length === 0 && <Hint>None set</Hint>}
        {hours.closed_days.map((day) => (
          <div key={day.date} className="kivo-hours-sheet__closed">
            {dots(formatDay(day.date, 'weekdayDate'), day.reason)}
            {admin && (
              <LinkButton
                onClick={() => {
                  // Removes by identity, so exactly the clicked entry goes. The spread makes a new
                  // object, which marks the hours as edited.
                  onChange({ ...hours, closed_days: hours.closed_days.filter((one) => one !== day) })
                  setOpensAgain(true)
                }}
              >
                Remove
              </LinkButton>
            )}
          </div>
        ))}
        {opensAgain && <Hint>{TIME_OFF_STAYS}</Hint>}
        {admin && (
          <Row>
            <Input
              type="date"
              className="kivo-hours-sheet__date"
              aria-label="Add a day closed"
              min={today}
              value={date}
              onChange={({ target }) => onDate(target.value)}
            />
            <Button
              disabled={!isDay(date) || isPast}
              onClick={() => {
                // Adding a day that is already closed changes nothing, yet the field is still
                // cleared below.
                onChange(withClosedDay(hours, date))
                onDate('')
              }}
            >
              Add
            </Button>
          </Row>
        )}
        <ErrorLine>{isPast && PAST_CLOSED_DAY}</ErrorLine>
      </Labelled>
      {edited && (
        <>
          <AddedDaysOff unsaved of={{ kind: 'closedDays' }} before={datesOf(opened)} days={datesOf(following)} />
          <OnOtherHours />
        </>
      )}
    </>
  )
}
