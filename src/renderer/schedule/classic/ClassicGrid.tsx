/*
 * Lays out the classic schedule: a header with the controls, the day headings above an hour grid,
 * and the detail of the selected visit at the side. The state lives in the one `schedule` object,
 * which is passed down to each part; buttons call its methods and the parts read the result back
 * from it. What is specific to this layout is the look of a block, which `lookOf` hands to the
 * shared grid.
 */
import { isLive, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'

import './classicGrid.css'
import {
  CalendarFilter,
  LoadNote,
  NoCalendars,
  SelectBar,
  StepButtons,
  ViewSwitch,
} from '#renderer/schedule/grid/controls.tsx'
import { DayHeadings, HourGrid, type BlockLook } from '#renderer/schedule/grid/HourGrid.tsx'
import {
  dayNumber,
  dayShort,
  rangeTitle,
  visitSpan,
  visitTime,
  visitTitle,
} from '#renderer/schedule/model/scheduleWords.ts'
import { SCHEDULE_COPY } from '#renderer/schedule/scheduleCopy.ts'
import type { Schedule } from '#renderer/schedule/useSchedule.ts'
import { startOfDay } from '#shared/time/day.ts'
import { dots, plural } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { CheckIcon, HourglassIcon, MessageGroupIcon, PlusIcon, SettingsIcon, type KivoIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { StatusDot } from '#ui/spine/StatusDot.tsx'
import { PageEmptyState } from '#ui/states/PageEmptyState.tsx'

import { ClassicDetail } from './ClassicDetail.tsx'

/**
 * Sets the scale of the whole grid: a visit of 30 minutes gets about half of this, 28 pixels.
 */
const HOUR_PX = 56

interface Props {
  schedule: Schedule
}

export function ClassicGrid({ schedule }: Props) {
  // The detail is keyed by the visit, so pressing another one mounts it anew and no state of the
  // earlier visit carries over.
  const { selected } = schedule
  return (
    <div className="kivo-classic-grid">
      <Header schedule={schedule} />
      <div className="kivo-classic-grid__body">
        <div className="kivo-classic-grid__scroller" role="group" aria-label="Hours" tabIndex={0}>
          {schedule.noCalendars ? <NoCalendars schedule={schedule} /> : <Visits schedule={schedule} />}
        </div>
        {selected && <ClassicDetail key={selected.key} item={selected} schedule={schedule} />}
      </div>
    </div>
  )
}

/**
 * Callers can write a condition and a handler in one expression, such as `canManage &&
 * openSettings`. When the condition is false, `run` is false and the tool isn't shown.
 */
function Tool({ icon: Icon, label, run }: { icon: KivoIcon; label: string; run: (() => void) | false | null }) {
  if (!run) return null
  return (
    <LinkButton icon={<Icon size={15} />} onClick={run}>
      {label}
    </LinkButton>
  )
}

function Header({ schedule }: Props) {
  // `waiting` decides whether the waitlist button shows, and `freshWaiting` only changes its icon
  // and its spoken label. The quiet Waitlist link in the second row has its own condition.
  const { waiting, freshWaiting, groupTools } = schedule
  return (
    <header className="kivo-classic-grid__header">
      <div className="kivo-classic-grid__bar">
        <div className="kivo-schedule__row">
          <h1>Schedule</h1>
          <StepButtons schedule={schedule} />
          <LinkButton onClick={schedule.showToday}>Today</LinkButton>
          <strong aria-live="polite">{rangeTitle(schedule.days)}</strong>
        </div>
        <div className="kivo-schedule__row">
          <CalendarFilter schedule={schedule} />
          {waiting > 0 && (
            <ActionButton
              aria-label={`Waitlist, ${waiting} waiting${freshWaiting ? ', new' : ''}`}
              onClick={schedule.openWaitlist}
            >
              {freshWaiting ? <StatusDot tone="attention" /> : <HourglassIcon size={15} />}
              Waitlist · {waiting}
            </ActionButton>
          )}
          <ViewSwitch schedule={schedule} />
          <ActionButton look="filled" disabled={!schedule.canBook} onClick={() => schedule.book()}>
            <PlusIcon size={15} />
            New
          </ActionButton>
        </div>
      </div>
      <div className="kivo-classic-grid__bar">
        <ul className="kivo-schedule__row kivo-text-quiet kivo-classic-grid__legend" aria-label="Calendars">
          {schedule.calendars.map(({ id, name, colour }) => (
            <li key={id}>
              <span className="kivo-schedule__swatch" style={{ background: colour }} /> {name}
            </li>
          ))}
        </ul>
        <div className="kivo-schedule__row">
          {groupTools.out && <Tool icon={MessageGroupIcon} {...groupTools.out} />}
          <Tool icon={CheckIcon} label="Select" run={groupTools.startSelecting} />
          <Tool icon={HourglassIcon} label="Waitlist" run={schedule.showWaitlistLink && schedule.openWaitlist} />
          <Tool icon={SettingsIcon} label={SCHEDULE_COPY.settings} run={schedule.canManage && schedule.openSettings} />
        </div>
      </div>
      <LoadNote text={schedule.error} />
      <SelectBar schedule={schedule} />
    </header>
  )
}

function Visits({ schedule }: Props) {
  const { view, days, now } = schedule
  // While loading or after an error an empty list proves nothing, so the note that nothing is
  // booked waits for a finished read.
  const isEmpty = !schedule.loading && !schedule.error && schedule.items.length === 0

  // Turns a visit into the texts of its block. The subtitle is for the eye and stays short; the
  // spoken name adds the full time span and the calendar, which sighted users can tell from place
  // and colour.
  function lookOf(item: ScheduleItem): BlockLook {
    const [title, span, count] = [visitTitle(item), visitSpan(item, schedule.zone), schedule.waitingFor(item)]
    // Each is false when it doesn't apply, and the joins below leave false parts out. With two
    // people waiting, the first reads "2 waiting".
    const [waiting, cancelled] = [count > 0 && `${count} waiting`, !isLive(item.status) && 'Cancelled']
    const leaverNote = schedule.leaverNote(item)
    // A cancelled visit says so in the place where "Video" would stand, and a group never shows
    // "Video".
    return {
      title,
      subtitle: dots(
        visitTime(item, schedule.zone),
        cancelled || (!item.group && item.isVideo && 'Video'),
        waiting,
        leaverNote,
      ),
      name: [title, span, schedule.calendarOf(item).name, cancelled, waiting, leaverNote].filter(Boolean).join(', '),
      tooltip: dots(title, span),
    }
  }

  // The empty state depends on the view: a week gets the full page state, with a booking action
  // only if booking is possible, and a day gets one line. The headings and the grid follow in
  // either case, so the user can still see the hours.
  return (
    <>
      {isEmpty && view === 'week' && (
        <PageEmptyState kind="schedule" onAction={schedule.canBook ? () => schedule.book() : undefined} />
      )}
      {isEmpty && view === 'day' && (
        <p className="kivo-classic-grid__day kivo-schedule__hint">Nothing booked this day.</p>
      )}
      <DayHeadings>
        {days.map((day) => (
          <div key={day} className="kivo-classic-grid__day">
            {dayShort(day)}{' '}
            {day === startOfDay(now) ? (
              <strong className="kivo-classic-grid__today" role="img" aria-label={`${dayNumber(day)}, today`}>
                {dayNumber(day)}
              </strong>
            ) : (
              <strong>{dayNumber(day)}</strong>
            )}
            <Tool icon={MessageGroupIcon} label={SCHEDULE_COPY.messageDay} run={schedule.groupTools.messageDay} />
          </div>
        ))}
      </DayHeadings>
      <HourGrid
        schedule={schedule}
        label={`Appointments, ${rangeTitle(days)}`}
        hourPx={HOUR_PX}
        shortPx={40}
        columnLabel={(day, count) => `${dayShort(day)} ${dayNumber(day)}: ${plural(count, 'appointment')}`}
        lookOf={lookOf}
      />
    </>
  )
}
