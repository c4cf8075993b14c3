/*
 * Fills the side panel while no visit is selected, with the waitlist, open times, the week's
 * counts and further actions, each shown only when it applies. `ScheduleTools` takes nearly
 * everything from the shared `schedule`. `OpenTimes` is the exception: it loads the anchored day's
 * times for each bookable calendar, merges them into one list and hands the chosen one to
 * `schedule.book`, along with the calendar it came from.
 */
import { gather } from '#renderer/data/reading/gather.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { Calendar } from '#renderer/schedule/calendars.ts'
import { LoadNote } from '#renderer/schedule/grid/controls.tsx'
import { whyNoTimes } from '#renderer/schedule/model/noTimes.ts'
import { openAhead, slotTime } from '#renderer/schedule/model/openTimes.ts'
import { SCHEDULE_COPY, SCHEDULE_SPINE_COPY as COPY } from '#renderer/schedule/scheduleCopy.ts'
import type { Schedule } from '#renderer/schedule/useSchedule.ts'
import { SCHEDULE_LIVE } from '#renderer/schedule/useWeek.ts'
import { dayOf, formatDate, startOfDay } from '#shared/time/day.ts'
import { CheckIcon, HourglassIcon, MessageGroupIcon, SettingsIcon, type KivoIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SectionMarker } from '#ui/spine/SectionMarker.tsx'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

import { weekNumbers, weekOffset } from './spineWords.ts'

/**
 * Longer lists are cut here and the rest is given as a number: of 9 open times, 6 are listed and
 * the note says "3 more open later."
 */
const TIMES_SHOWN = 6

export function ScheduleTools({ schedule }: { schedule: Schedule }) {
  const { view, anchor, now, filter, waiting, freshWaiting, groupTools } = schedule
  // The items are already filtered, so these counts follow the chosen calendar.
  const { visits, byKivo } = weekNumbers(schedule.items, anchor)
  // `lineCalendars` leaves out the calendar of form bookings. When that one is chosen in the
  // filter, nothing matches and the open times are not shown.
  const bookable = schedule.lineCalendars.filter(({ id }) => filter === 'all' || id === filter)
  // Icon, label and action of each entry. A missing action, be it false, null or undefined,
  // removes the entry, so permissions and conditions can be written as `&&`. The empty label
  // fallback never shows, because without `groupTools.out` there is no action either.
  const tools: [KivoIcon, string, (() => void) | false | null | undefined][] = [
    [MessageGroupIcon, groupTools.out?.label ?? '', groupTools.out?.run],
    [MessageGroupIcon, SCHEDULE_COPY.messageDay, groupTools.messageDay],
    [CheckIcon, 'Select visits to text', groupTools.startSelecting],
    [HourglassIcon, 'Waitlist', schedule.showWaitlistLink && schedule.openWaitlist],
    [SettingsIcon, SCHEDULE_COPY.settings, schedule.canManage && schedule.openSettings],
  ]
  // `flatMap` drops entries and narrows `run` to a function in one go. The label later serves as
  // the React key, so no two entries may share one.
  const more = tools.flatMap(([Icon, label, run]) => (run ? { Icon, label, run } : []))

  // Open times appear only in the day view and from today on, as a past day has none to offer. The
  // counts show a dash while another week loads, because the items at hand then still belong to
  // the previous one.
  return (
    <>
      {waiting > 0 && (
        <section className="kivo-schedule__field">
          <SectionMarker variant="eyebrow">Waitlist</SectionMarker>
          <button
            type="button"
            className="kivo-schedule__entry kivo-spine-view__waiting"
            data-fresh={freshWaiting || undefined}
            onClick={schedule.openWaitlist}
          >
            {freshWaiting && <StatusDot tone="attention" />}
            <span>
              <strong>{waiting}</strong> waiting{freshWaiting && ' · new'}
            </span>
            <span>Open</span>
          </button>
        </section>
      )}
      {view === 'day' && anchor >= startOfDay(now) && bookable.length > 0 && (
        <OpenTimes schedule={schedule} calendars={bookable} />
      )}
      {!schedule.firstLoad && !schedule.nothingLoaded && (
        <section className="kivo-schedule__field">
          <SectionMarker variant="eyebrow">{weekOffset(anchor, now) === 0 ? 'This week' : 'That week'}</SectionMarker>
          <div className="kivo-spine-view__numbers">
            <p className="kivo-schedule__lines">
              <strong>{schedule.loading ? '–' : visits}</strong> <small>{visits === 1 ? 'visit' : 'visits'}</small>
            </p>
            <p className="kivo-schedule__lines">
              <strong>{schedule.loading ? '–' : byKivo}</strong> <small>booked by Kivo</small>
            </p>
          </div>
        </section>
      )}
      {more.length > 0 && (
        <ul className="kivo-spine-view__more" aria-label="More">
          {more.map(({ Icon, label, run }) => (
            <li key={label}>
              <button type="button" className="kivo-schedule__entry" onClick={run}>
                <Icon size={16} />
                {label}
              </button>
            </li>
          ))}
        </ul>
      )}
    </>
  )
}

function OpenTimes({ schedule, calendars }: { schedule: Schedule; calendars: readonly Calendar[] }) {
  const { anchor, now } = schedule
  const day = dayOf(anchor)
  // The day and the calendar ids are part of the key, so stepping to another day or changing the
  // filter asks for a different answer instead of reusing this one.
  const { data, failed, stale, reload } = useLoad({
    key: ['schedule', 'openAhead', day, calendars.map(({ id }) => id)],
    load: () =>
      gather(calendars, async ({ id, name, config }) => {
        // One request for each calendar. An empty answer or a closed day counts as no slots and
        // not as a failure.
        const times = await window.kivo.schedule.openTimes(id, day)
        const slots = times && !times.closed ? times.slots : []
        // Once merged, the slots no longer show where they came from, so each takes its calendar's
        // name for display and its id for booking. The time is worded in the calendar's own time
        // zone.
        return slots.map((slot) => ({
          ...slot,
          time: slotTime(slot, day, config?.timezone),
          calendar: name,
          calendarId: id,
        }))
      }),
    live: SCHEDULE_LIVE,
  })
  // Worked out at each render from the current `now` and not inside the load, so the list can
  // follow the clock without another request.
  const times = openAhead(data?.rows ?? [], now)
  // Counts all calendars, not just those the filter leaves, so the name still shows when one of
  // several is chosen.
  const named = schedule.calendars.length > 1
  // If something could not be read, an empty list proves nothing. The note with its retry then
  // stands in for the "no open times" line.
  const isIncomplete = failed || stale || data?.incomplete
  // The set keeps distinct reasons only. Two calendars with the same reason leave `others` empty,
  // and that reason is shown; if they differ, or one has no reason, the general sentence is used,
  // since a single reason would be wrong for some of them.
  const [reason, ...others] = new Set(calendars.map(({ config }) => whyNoTimes(config, day, now)))
  const without = data ? (others.length === 0 && reason) || 'No open times left.' : 'Checking open times…'

  // The list key joins start and calendar name because two calendars may offer the same start.
  return (
    <section className="kivo-schedule__field">
      <SectionMarker variant="eyebrow">
        {anchor === startOfDay(now) ? 'Open today' : `Open ${formatDate(anchor, 'weekday')}`}
      </SectionMarker>
      <LoadNote text={isIncomplete ? 'Some open times couldn’t be read.' : null} onRetry={() => void reload()} />
      {times.length === 0 ? (
        !isIncomplete && <p className="kivo-schedule__hint">{without}</p>
      ) : (
        <>
          <ul className="kivo-schedule__list kivo-spine-view__times">
            {times.slice(0, TIMES_SHOWN).map(({ start, time, calendar, calendarId }) => (
              <li key={start + calendar} className="kivo-schedule__between">
                <span>
                  {time} {named && <span className="kivo-schedule__hint">{calendar}</span>}
                </span>
                <LinkButton
                  label={`Book ${time}${named ? ` with ${calendar}` : ''}`}
                  onClick={() => schedule.book({ calendarId, date: day, start })}
                >
                  Book
                </LinkButton>
              </li>
            ))}
          </ul>
          <p className="kivo-schedule__hint">
            {times.length > TIMES_SHOWN && `${times.length - TIMES_SHOWN} more open later. `}
            {COPY.openNote}
          </p>
        </>
      )}
    </section>
  )
}
