/*
 * Draws the hour grid: hour rows behind, a column for each day, and in it a button for each visit,
 * placed by its start, its length and its lane among overlapping visits. The caller decides
 * through `lookOf` what a block says, while the position, colour and pressed state come from the
 * schedule. Arrow keys first go to the row stops hook and then to the step across days.
 */
import './hourGrid.css'
import { useRef, type CSSProperties, type KeyboardEvent, type ReactNode } from 'react'

import { isLive, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { lanes, nowOffset, placeItem, startingOn } from '#renderer/schedule/model/gridGeometry.ts'
import { hourLabel } from '#renderer/schedule/model/scheduleWords.ts'
import type { Schedule } from '#renderer/schedule/useSchedule.ts'
import { startOfDay, timeLabel } from '#shared/time/day.ts'
import { CheckIcon } from '#ui/icons/icons.ts'
import { useRowStops } from '#ui/list/useRowStops.ts'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

export interface BlockLook {
  title: string
  subtitle: string
  /** For screen readers. */
  name: string
  tooltip: string
  dot?: string | undefined
  past?: boolean
}

interface HourGridProps {
  schedule: Schedule
  label: string
  hourPx: number
  /** A lower block shows its two lines side by side. */
  shortPx: number
  withNowLabel?: boolean
  columnLabel: (day: number, count: number) => string
  lookOf: (item: ScheduleItem) => BlockLook
}

/** With more visits side by side, a week's block has room for a part of the name alone. */
const MOST_WITH_TIMES = 3
const PADDING_PX = 3
const LINE_PX = 16

const BLOCK = '.kivo-hour-grid__block'

/** Left and right lead to the visit of another day that stands nearest. */
function moveAcrossDays({ key, target }: KeyboardEvent): void {
  // Other keys find no entry here, so they leave the function at the check below.
  const step = { ArrowLeft: -1, ArrowRight: 1 }[key]
  const day = target instanceof Element && target.closest('.kivo-hour-grid__day')
  if (!step || !day) return
  const days = [...(day.parentElement?.querySelectorAll('.kivo-hour-grid__day') ?? [])]
  // Days to the left are reversed, so that in both directions the nearest day comes first and days
  // without visits are skipped.
  const others = step > 0 ? days.slice(days.indexOf(day) + 1) : days.slice(0, days.indexOf(day)).toReversed()
  const blocks = others.map((other) => [...other.querySelectorAll<HTMLElement>(BLOCK)]).find(({ length }) => length > 0)
  const top = target.getBoundingClientRect().top
  // Compares tops on screen, so from a 10:00 visit the focus goes to one at 10:30 before one at
  // 14:00. Equal distances keep the order of the page.
  const distance = (block: Element) => Math.abs(block.getBoundingClientRect().top - top)
  blocks?.toSorted((one, other) => distance(one) - distance(other))[0]?.focus()
}

/** Whole lines fill the block, so none shows by half. */
const lineHeightIn = (room: number) => room / Math.max(1, Math.floor(room / LINE_PX))

/** Hour rows, a column for each day and a block for each visit. */
export function HourGrid({ schedule, label, hourPx, shortPx, withNowLabel, columnLabel, lookOf }: HourGridProps) {
  const { now, days, hours, items, groupTools } = schedule
  const grid = useRef<HTMLElement>(null)
  const stops = useRowStops(grid, BLOCK)
  // The end hour gets no row of its own: from 8 to 18 there are ten rows, 8 to 17.
  const rows = Array.from({ length: hours.to - hours.from }, (_, row) => hours.from + row)
  const nowTop = nowOffset(now, days, hours, hourPx)
  // An hour's label gives way to the label of the current time when they are less than 16 pixels
  // apart. At 56 pixels an hour, row 10 sits at 560, so it is hidden with the time at 570.
  const isUnderNowLabel = (row: number) => withNowLabel && nowTop !== null && Math.abs(row * hourPx - nowTop) < 16

  // The default covers a visit without an assigned lane, which then takes the full width of its
  // day.
  function block(item: ScheduleItem, { lane, of } = { lane: 0, of: 1 }) {
    const { title, subtitle, name, tooltip, dot, past } = lookOf(item)
    const { top, height } = placeItem(item, hours.from, hourPx)
    const pressed = schedule.isPressed(item)
    // Three visits side by side in a week still show their times and four don't. A day view has
    // the room and is never narrow.
    const isNarrow = schedule.view === 'week' && of > MOST_WITH_TIMES
    // Blocks start 1 pixel lower and are 3 shorter, which leaves a gap between visits that follow
    // each other. Lane 1 of 3 gets 33.3% on both sides and so fills the middle third. In a narrow
    // block 56 high, 50 pixels remain for text, which makes three lines of about 16.7.
    const style: CSSProperties & Record<'--kivo-block-colour', string> = {
      top: top + 1,
      height: height - 3,
      lineHeight: isNarrow ? `${lineHeightIn(height - 3 - PADDING_PX)}px` : undefined,
      left: `${(100 * lane) / of}%`,
      right: `${(100 * (of - lane - 1)) / of}%`,
      '--kivo-block-colour': schedule.calendarOf(item).colour,
    }
    const words = (
      <>
        {groupTools.selecting && <span className="kivo-hour-grid__check">{pressed && <CheckIcon size={11} />}</span>}
        {dot && <StatusDot tone="attention" />}
        {title}
      </>
    )
    return (
      <button
        key={item.key}
        type="button"
        className="kivo-hour-grid__block"
        style={style}
        title={tooltip}
        aria-label={name}
        aria-pressed={pressed}
        data-dot={dot}
        data-past={past || undefined}
        data-short={height < shortPx || undefined}
        data-narrow={isNarrow || undefined}
        data-cancelled={!isLive(item.status) || undefined}
        onClick={() => schedule.press(item)}
      >
        {isNarrow ? (
          words
        ) : (
          <>
            <strong>{words}</strong>
            <small>{` ${subtitle}`}</small>
          </>
        )}
      </button>
    )
  }

  return (
    <section
      ref={grid}
      className="kivo-hour-grid"
      aria-label={label}
      aria-busy={schedule.loading}
      data-view={schedule.view}
      style={{ height: rows.length * hourPx }}
      {...stops}
      onKeyDown={(event) => {
        // This handler replaces the one spread in with `stops`, so that one has to be called by
        // hand or its keys would stop working.
        stops.onKeyDown(event)
        moveAcrossDays(event)
      }}
    >
      {rows.map((hour, row) => (
        <div key={hour} className="kivo-hour-grid__hour" style={{ top: row * hourPx }} aria-hidden>
          {!isUnderNowLabel(row) && <span>{hourLabel(hour)}</span>}
        </div>
      ))}
      {withNowLabel && nowTop !== null && (
        <span
          className="kivo-hour-grid__now-label"
          role="note"
          aria-label={`Now, ${timeLabel(now)}`}
          style={{ top: nowTop }}
        >
          {timeLabel(now).slice(0, -3)}
        </span>
      )}
      {days.map((day) => {
        const visits = startingOn(items, day)
        // Lanes are worked out for each day alone, so a crowded day doesn't narrow the blocks of
        // another.
        const placed = lanes(visits)
        return (
          <div key={day} className="kivo-hour-grid__day" role="group" aria-label={columnLabel(day, visits.length)}>
            {visits.map((item) => block(item, placed.get(item.key)))}
            {nowTop !== null && day === startOfDay(now) && (
              <div className="kivo-hour-grid__now" style={{ top: nowTop }} />
            )}
          </div>
        )
      })}
    </section>
  )
}

/** The row of day headings, which stays above the grid while it scrolls. */
export function DayHeadings({ children }: { children: ReactNode }) {
  return <div className="kivo-hour-grid__headings">{children}</div>
}
