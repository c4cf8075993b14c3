/*
 * Draws the schedule as a header, an hour grid and a side panel, all from the one `schedule`
 * object that the caller passes in; clicks go back through that object's functions, so hardly any
 * state lives here. `Body` decides between skeleton, load error, missing calendars and the visits
 * themselves. `Visits` tells the grid how each block looks and owns the scroll position, which it
 * sets again when the view, the anchor or the first visit's start changes. `DayButton` serves both
 * as the day view's strip and as the week view's column headings.
 */
import './spineView.css'
import { useEffect, useEffectEvent, useRef } from 'react'

import type { ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import {
  CalendarFilter,
  LoadNote,
  NoCalendars,
  SelectBar,
  StepButtons,
  ViewSwitch,
} from '#renderer/schedule/grid/controls.tsx'
import { DayHeadings, HourGrid, type BlockLook } from '#renderer/schedule/grid/HourGrid.tsx'
import { daysOfWeek, nowOffset, placeItem, startingOn } from '#renderer/schedule/model/gridGeometry.ts'
import { dayNumber, dayShort, visitTitle } from '#renderer/schedule/model/scheduleWords.ts'
import { SCHEDULE_SPINE_COPY as COPY } from '#renderer/schedule/scheduleCopy.ts'
import { reloadSchedule, type Schedule } from '#renderer/schedule/useSchedule.ts'
import { formatDate, startOfDay, startOfWeek } from '#shared/time/day.ts'
import { dots, plural } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { CalendarPlusIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'

import { ScheduleSpineDetail } from './ScheduleSpineDetail.tsx'
import { ScheduleTools } from './ScheduleTools.tsx'
import { emptyLine, repliedCancel, spineTitle, visitDot, visitSubtitle, visitWeekSubtitle } from './spineWords.ts'

/**
 * The grid and the scroll sums below must share this height per hour, or scrolling would stop at
 * the wrong row.
 */
const SPINE_HOUR_PX = 64

const longDate = (day: number) => formatDate(day, 'longWeekdayMonthDay')

interface Props {
  schedule: Schedule
}

/** The time-ordered layout: a day or week of visits, beside the tools or the selected visit. */
export function ScheduleSpineView({ schedule }: Props) {
  const { view, anchor, now, selected } = schedule
  const { title, sub } = spineTitle(view, anchor, now)
  // The detail is keyed by the visit, so choosing another one mounts it afresh and carries no
  // local state over. `book` is called through an arrow because it takes an optional open time,
  // and a click event passed straight in would be taken for one.
  return (
    <div className="kivo-spine-view">
      <div className="kivo-spine-view__main">
        <header className="kivo-spine-view__header">
          <div>
            <h1>{title}</h1>
            <p aria-live="polite">{sub}</p>
          </div>
          <div className="kivo-schedule__row">
            <CalendarFilter schedule={schedule} borderless />
            <ViewSwitch schedule={schedule} />
            <LinkButton onClick={schedule.showToday}>Today</LinkButton>
            <StepButtons schedule={schedule} />
          </div>
        </header>
        {view === 'day' && (
          <div className="kivo-spine-view__strip" role="group" aria-label="This week">
            {daysOfWeek(startOfWeek(anchor)).map((day) => (
              <DayButton key={day} day={day} schedule={schedule} />
            ))}
          </div>
        )}
        <Body schedule={schedule} label={`Visits, ${title} ${sub}`} />
      </div>
      <aside className="kivo-spine-view__panel" aria-label={selected ? 'Visit' : 'Schedule tools'}>
        <ActionButton look="filled" disabled={!schedule.canBook} onClick={() => schedule.book()}>
          <CalendarPlusIcon size={16} />
          {COPY.book}
        </ActionButton>
        {selected ? (
          <ScheduleSpineDetail key={selected.key} item={selected} schedule={schedule} />
        ) : (
          <ScheduleTools schedule={schedule} />
        )}
      </aside>
    </div>
  )
}

/**
 * In the day view this is one of a set of toggles, with a pressed state and a dot for booked days.
 * In the week view it heads a column and opens that day, so it has neither, and its label begins
 * with "Open".
 */
function DayButton({ day, schedule: { view, anchor, now, items, pickDay } }: Props & { day: number }) {
  const isToday = day === startOfDay(now)
  // `items` holds the loaded week and not just the open day, so the strip can mark the other days
  // too. They are filtered already: a day whose visits are all on another calendar stays unmarked.
  const booked = view === 'day' && startingOn(items, day).length > 0
  return (
    <button
      type="button"
      className="kivo-spine-view__day"
      aria-label={`${view === 'week' ? 'Open ' : ''}${longDate(day)}${isToday ? ', today' : ''}${booked ? ', visits booked' : ''}`}
      aria-pressed={view === 'day' ? day === anchor : undefined}
      aria-current={isToday ? 'date' : undefined}
      onClick={() => pickDay(day)}
    >
      <small>{dayShort(day).toUpperCase()}</small>
      <strong>{dayNumber(day)}</strong>
      {view === 'day' && <span data-lit={booked || undefined} />}
    </button>
  )
}

/**
 * During the first load `nothingLoaded` and `noCalendars` are both false, since each needs a
 * finished load. Without the first check an empty grid would be drawn in the meantime.
 */
function Body({ schedule, label }: Props & { label: string }) {
  if (schedule.firstLoad) return <SkeletonList label={COPY.loading} />
  // This needs an incomplete load that gave no visits at all. If some sources answered with
  // visits, the grid is drawn and `LoadNote` tells of the gap.
  if (schedule.nothingLoaded)
    return <LoadError what="visits" title={COPY.errorTitle} text={COPY.errorText} onRetry={reloadSchedule} />
  return schedule.noCalendars ? <NoCalendars schedule={schedule} /> : <Visits schedule={schedule} label={label} />
}

function Visits({ schedule, label }: Props & { label: string }) {
  const { view, anchor, now, days, hours, items, calendars, loading, selected, filter } = schedule
  // The loaded items reach a day beyond the week on both sides, so they are narrowed to the days
  // on screen, in the order of those days.
  const shown = days.flatMap((day) => startingOn(items, day))
  const scroller = useRef<HTMLDivElement>(null)

  // Brings the linked visit, else the visit under way or the present, else the first visit near the top.
  const scrollToVisits = useEffectEvent(() => {
    // Gives undefined without an item, so that the `??` chains below move on to the next choice. A
    // top of 0 is a real position and does not fall through.
    const topOf = (item: ScheduleItem | undefined) => item && placeItem(item, hours.from, SPINE_HOUR_PX).top
    // In the week view this is null, which leaves the selected visit or the highest one as the
    // target.
    const nowTop = view === 'day' ? nowOffset(now, days, hours, SPINE_HOUR_PX) : null
    const tops = shown.map((item) => topOf(item) ?? 0)
    // The last visit that has begun counts, even if it is over. With visits at 9:00 and 11:00, at
    // 10:30 the target is the 9:00 one; at 8:00 none has begun, so it is the present moment
    // itself. This relies on `shown` being in order of start.
    const present = nowTop === null ? null : (topOf(shown.findLast(({ start }) => start <= now)) ?? nowTop)
    // Without visits the scroller stays where it is, which also keeps `Math.min` from getting an
    // empty list and returning Infinity.
    if (scroller.current && tops.length > 0)
      scroller.current.scrollTop = topOf(selected) ?? present ?? Math.min(...tops)
  })
  // A plain number as the effect's dependency: a poll that brings the same first visit leaves the
  // user's scroll position alone, while the arrival of the first visits moves it. Selecting a
  // block does not scroll either, as `selected` is read only inside the effect event.
  const firstStart = shown[0]?.start
  useEffect(() => {
    // With the next frame, whose layout is needed anyway: right away it would be one more, before anything shows.
    const frame = requestAnimationFrame(() => scrollToVisits())
    // Drops a frame that is still waiting when the view or day changes again or the component goes
    // away, so only the latest one scrolls.
    return () => cancelAnimationFrame(frame)
  }, [view, anchor, firstStart])

  function lookOf(item: ScheduleItem): BlockLook {
    const flagged = repliedCancel(item, schedule.cancelReplies)
    // The name is left out where there is just one calendar, as it would tell nothing apart.
    const calendarName = calendars.length > 1 ? schedule.calendarOf(item).name : ''
    const [title, past] = [visitTitle(item), item.end <= now]
    const details = visitSubtitle(item, schedule.zone, {
      flagged,
      calendarName,
      waiting: schedule.waitingFor(item),
      leaverNote: schedule.leaverNote(item),
    })
    // The week's narrow columns get a shorter line. The full details still reach the user there
    // through the name and the tooltip.
    const subtitle = view === 'week' ? visitWeekSubtitle(item, schedule.zone, flagged) : details
    // Speech control finds a block by its visible words, so its name begins with them.
    const name = dots(title, view === 'week' && subtitle, details, past && 'over')
    const tooltip = dots(title, details, past && 'over')
    return { title, subtitle, name, tooltip, dot: visitDot(item, flagged), past }
  }

  // The empty line waits for a finished load without an error, because until then a lack of visits
  // does not prove that none are booked. The grid is drawn below it in either case.
  return (
    <>
      <LoadNote text={schedule.error} />
      <SelectBar schedule={schedule} />
      {shown.length === 0 && !loading && !schedule.error && (
        <p className="kivo-spine-view__empty">
          {emptyLine(view, anchor, now, schedule.canManage || filter !== 'all')}{' '}
          {schedule.canBook && <LinkButton onClick={() => schedule.book()}>{COPY.book}</LinkButton>}
        </p>
      )}
      <div ref={scroller} className="kivo-spine-view__scroller" role="group" aria-label="Hours" tabIndex={0}>
        {view === 'week' && (
          <DayHeadings>
            {days.map((day) => (
              <DayButton key={day} day={day} schedule={schedule} />
            ))}
          </DayHeadings>
        )}
        <HourGrid
          schedule={schedule}
          label={label}
          hourPx={SPINE_HOUR_PX}
          shortPx={44}
          withNowLabel
          columnLabel={(day, count) => `${longDate(day)}: ${plural(count, 'visit')}`}
          lookOf={lookOf}
        />
      </div>
    </>
  )
}
