/*
 * Joins the loaded data and the local state of the schedule page into the one object that its
 * layouts draw from. The chosen day gives the anchor, the anchor gives the week, and `useWeek`
 * loads that week's visits, which are then filtered, grouped and measured for the grid. Waitlist,
 * cancel replies and group tools are read beside it. State is also set during render in two
 * places, for a changed `visit` and for a focused appointment, each behind a condition that its
 * own update turns false.
 */
import { useMemo, useState } from 'react'

import { markNeedYouStale } from '#renderer/data/kept/markNeedYouStale.ts'
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { FORMS_CALENDAR, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { useLeaverNote } from '#renderer/data/visits/useLeaverNote.ts'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { ownerIdOf } from '#renderer/lines/lineWords.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'
import { lineToTextFrom, type ServerLine } from '#shared/lines/lines.ts'
import { addDays, startOfDay, startOfWeek } from '#shared/time/day.ts'
import { useNow } from '#ui/useNow.ts'

import type { OpenTime } from './booking/useNewAppointment.ts'
import { calendarOfVisit, PAGES_CALENDAR } from './calendars.ts'
import { useGroupTools } from './grid/useGroupTools.ts'
import { focusKeyFor, gridHours, groupItems, weekDays } from './model/gridGeometry.ts'
import { SCHEDULE_COPY, scheduleEmptyCopy } from './scheduleCopy.ts'
import { useWeek } from './useWeek.ts'
import { useWaitlist } from './waitlist/useWaitlist.ts'
import { openingPending, useWaitlistMarks } from './waitlist/waitlistAttention.ts'
import { newWaitingCount, waitingAt, waitlistCounts } from './waitlist/waitlistRules.ts'

export type View = 'day' | 'week'

export type ScheduleProps = Pick<PageProps<'SchedulePage'>, 'lines' | 'canManage'> &
  Partial<Pick<PageProps<'SchedulePage'>, 'visit' | 'openSettings' | 'settingsCalendar' | 'openWaitlist' | 'focus'>> & {
    spine?: boolean
  }

/** The values and actions that both layouts draw from. */
export type Schedule = ReturnType<typeof useSchedule>

export const reloadSchedule = (): void => void reloadQueries(['schedule'])

/** When each appointment's client replied "Cancel" to a reminder. */
function useCancelReplies(): ReadonlyMap<string | null, number> {
  const { data } = useLoad({
    key: ['schedule', 'cancelReplies'],
    load: () => window.kivo.messages.optOutHints(),
    live: { signals: ['sms'], pageEvents: ['kivo:need-you-stale'], pollMs: false },
  })
  // The map keeps its identity until new data comes and is empty before the first answer. If an
  // appointment has several replies, the last one in the list stays.
  return useMemo(() => new Map(data?.map((reply) => [reply.appointment_id, reply.created_at])), [data])
}

/** What the client replied about this visit is dealt with. The same conversation may hold a "Cancel" for a relative's. */
async function settleReplies({ id }: ScheduleItem): Promise<void> {
  // Read afresh because the map from `useCancelReplies` keeps only times, while marking needs the
  // message ids.
  const replies = (await window.kivo.messages.optOutHints()).filter(({ appointment_id }) => appointment_id === id)
  const ids = replies.map(({ message_id }) => message_id)
  // Nothing is sent for an empty list, and nothing is marked stale unless the service reports that
  // at least one reply changed.
  if (ids.length > 0 && (await window.kivo.messages.markOptOutHandled(ids)) > 0) markNeedYouStale()
}

/** The direct lines of this person, and those of colleagues. */
async function readDirectLines() {
  const { lineControls, users, auth } = window.kivo
  const [lines, staff, session] = await Promise.all([lineControls.all(), users.list(), auth.getSession()])
  // If no colleague has the session's address, this is undefined and matches no owner, so all
  // direct lines end up under `others`.
  const me = staff.find(({ email }) => sameEmail(email, session?.user_email ?? ''))?.user_id
  const direct = lines.filter((line) => ownerIdOf(line) !== null)
  const idsOf = (some: ServerLine[]) => some.map(({ id }) => id)
  const isMine = (line: ServerLine) => ownerIdOf(line) === me
  return { own: idsOf(direct.filter(isMine)), others: idsOf(direct.filter((line) => !isMine(line))) }
}

export function useSchedule({ lines, canManage, visit, openSettings, openWaitlist, focus, spine }: ScheduleProps) {
  const now = useNow().getTime()
  const today = startOfDay(now)
  // Settings win if both are asked for. This sets the first screen, and the screen again whenever
  // `visit` changes.
  const asked = openSettings ? 'settings' : openWaitlist ? 'waitlist' : 'schedule'
  const [screen, setScreen] = useState(asked)
  const [shownVisit, setShownVisit] = useState(visit)
  const [view, setView] = useState<View>(spine ? 'day' : 'week')
  // Null is today, whichever day that is: the page may stay open overnight.
  const [chosenDay, setChosenDay] = useState(() => {
    // A missing or unreadable focus time gives NaN, which `|| null` turns into null. A focus time
    // of today gives null too, so the page keeps following the current day.
    const day = startOfDay(Date.parse(focus?.at ?? ''))
    return day === today ? null : day || null
  })
  const [filter, setFilter] = useState('all')
  // Holds the key and not the visit, so a reload can replace the item without losing the
  // selection. The error belongs to this key and goes when another visit is selected.
  const [selection, setSelection] = useState<{ key: string; error?: string | null } | null>(null)
  const [focusApplied, setFocusApplied] = useState(false)
  const [booking, setBooking] = useState<{ openTime?: OpenTime } | null>(null)
  const [cancelling, setCancelling] = useState<ScheduleItem | null>(null)

  // The sidebar's "Schedule" also leads back from the waitlist and the booking settings.
  if (shownVisit !== visit) {
    // Setting state during render makes React start over before it draws, so the old screen does
    // not flash up. Storing `visit` is what ends the repetition.
    setShownVisit(visit)
    setScreen(asked)
  }

  // Without a chosen day the anchor moves on by itself when `now` passes midnight.
  const anchor = chosenDay ?? today
  const weekStart = startOfWeek(anchor)
  const { calendars, items, loading, firstLoad, incomplete, markCancelled } = useWeek(lines, weekStart)
  const zone = usePracticeZone()
  const leaverNote = useLeaverNote(items)
  const waitlist = useWaitlist()
  const marks = useWaitlistMarks()
  const cancelReplies = useCancelReplies()
  const { data: directLines } = useLoad({ key: ['lines', 'direct'], load: readDirectLines })

  // Stays unset until the loaded items contain the focused appointment. The flag then makes this
  // happen once, so a later reload does not select it again after the user has moved on.
  const focusKey = focus && !focusApplied && focusKeyFor(items, focus.appointmentId, focus.at)
  if (focusKey) {
    setFocusApplied(true)
    setSelection({ key: focusKey })
  }

  const shown = useMemo(() => {
    const visible = items.filter(({ calendarId }) => filter === 'all' || calendarId === filter)
    // The chosen calendar stays in the select, also in a week without its bookings.
    const withPages = filter === FORMS_CALENDAR || items.some(({ calendarId }) => calendarId === FORMS_CALENDAR)
    // Items, days and hours follow the filter, but the list of calendars does not, or the select
    // would lose its other options.
    return {
      items: groupItems(visible, calendars),
      calendars: withPages ? [...calendars, PAGES_CALENDAR] : calendars,
      week: weekDays(weekStart, calendars, visible),
      hours: gridHours(calendars, visible),
    }
  }, [items, calendars, filter, weekStart])
  const days = view === 'day' ? [anchor] : shown.week

  const select = (key: string | null) => setSelection(key === null ? null : { key })
  // With nothing selected the comparison is with undefined, so no item matches.
  const hasKey = ({ key }: ScheduleItem) => key === selection?.key
  const groupTools = useGroupTools({
    view,
    days,
    today,
    items: shown.items,
    allItems: items,
    zone,
    calendar: calendars.find(({ id }) => id === filter),
    // Picking several visits and having one open exclude each other, so the open one is closed
    // first.
    onStartSelecting: () => select(null),
  })

  /** The calendar that a new visit goes to unless another is chosen. */
  function calendarToBook() {
    // A calendar chosen in the filter wins, and so does an only calendar. With none at all the
    // result is undefined.
    const shownAlone = calendars.find(({ id }) => id === filter)
    if (shownAlone || calendars.length < 2) return shownAlone ?? calendars[0]
    // Until the direct lines are known, a default could land on a colleague's calendar, so there
    // is none.
    if (!directLines) return undefined
    const own = calendars.filter(({ id }) => directLines.own.includes(id))
    const shared = calendars.filter(({ id }) => !directLines.others.includes(id))
    // The person's own calendars come first, otherwise those that no colleague owns. Only a single
    // candidate is used: one own beside two shared gives the own one, while two shared and no own
    // give undefined, which leaves the choice to the user.
    const [first, ...others] = own.length > 0 ? own : shared
    return others.length > 0 ? undefined : first
  }

  function showDay(day: number) {
    // Today is stored as null, so that stepping back to it also brings back the move at midnight.
    setChosenDay(day === today ? null : day)
    groupTools.clearPicks()
  }

  const entries = waitlist.data ?? []
  const waiting = waitlistCounts(entries).total
  // `nothingLoaded` needs an incomplete load and `noCalendars` a complete one, so they never hold
  // together. `selected` searches the grouped items first and then the unfiltered ones, so an open
  // visit stays open when the filter hides it.
  return {
    now,
    zone,
    screen,
    openWaitlist: () => setScreen('waitlist'),
    openSettings: () => setScreen('settings'),
    openSchedule: () => setScreen('schedule'),
    canManage,

    view,
    anchor,
    days,
    hours: shown.hours,
    setView: (next: View) => {
      setView(next)
      // The week view has no picking, so leaving the day view ends it.
      if (next === 'week') groupTools.stopSelecting()
    },
    // In the week view a step is 7 days, which keeps the weekday: from a Wednesday it leads to the
    // next Wednesday, and that is the day shown when the view changes back.
    step: (by: -1 | 1) => showDay(addDays(anchor, view === 'week' ? 7 * by : by)),
    showToday: () => setChosenDay(null),
    pickDay: (day: number) => {
      showDay(day)
      setView('day')
    },

    lineCalendars: calendars,
    calendarToBook: calendarToBook()?.id,
    calendars: shown.calendars,
    calendarOf: (item: ScheduleItem) => calendarOfVisit(calendars, item, canManage),
    /** Of the calendar's own clock; null for the practice's. */
    zoneOf: ({ calendarId }: ScheduleItem) => calendars.find(({ id }) => id === calendarId)?.config?.timezone ?? null,
    filter,
    setFilter,
    items: shown.items,
    loading,
    firstLoad,
    error: incomplete ? SCHEDULE_COPY.partialError : null,
    nothingLoaded: incomplete && items.length === 0,
    noCalendars: !loading && !incomplete && calendars.length === 0 && items.length === 0 && filter === 'all',
    emptyCopy: scheduleEmptyCopy(lines.length, canManage),
    cancelReplies,
    leaverNote,

    selected: groupTools.selecting ? undefined : (shown.items.find(hasKey) ?? items.find(hasKey)),
    select,
    // While picking, a block looks pressed when it is picked; otherwise when it is the open visit.
    // `press` branches in the same way, so a second press undoes the first in both modes.
    isPressed: (item: ScheduleItem) => (groupTools.selecting ? groupTools.picked.has(item.key) : hasKey(item)),
    press: (item: ScheduleItem) =>
      groupTools.selecting ? groupTools.togglePick(item.key) : select(hasKey(item) ? null : item.key),
    actionError: selection?.error ?? null,
    // An action may fail after the user has opened another visit. The error is kept only if its
    // visit is still the selected one, so it does not appear under the wrong one.
    setActionError: ({ key }: ScheduleItem, error: string | null) =>
      setSelection((current) => (current?.key === key ? { key, error } : current)),
    groupTools,

    /** Whether the visit's own line can text, which reminders go from. Undefined where nobody can tell. */
    canRemindByText: ({ lineId, calendarId }: ScheduleItem) => {
      const line = lines.find(({ id }) => id === (lineId ?? calendarId))
      return line && !!line.sms_enabled
    },

    // The line set for actions goes first, then the visit's own line, then its calendar.
    textLineFor: ({ actionLineId, lineId, calendarId }: ScheduleItem) =>
      lineToTextFrom(lines, actionLineId ?? lineId ?? calendarId),

    canBook: calendars.length > 0,
    booking,
    // An empty object means that booking is open without a set time; null means that it is closed.
    book: (openTime?: OpenTime) => setBooking(openTime ? { openTime } : {}),
    stopBooking: () => setBooking(null),
    cancelling,
    setCancelling,
    // The visit shows as cancelled at once, while its replies are settled in the background. A
    // failure there is reported but does not undo the cancel.
    markCancelled: (item: ScheduleItem) => {
      markCancelled(item)
      settleReplies(item).catch(reportError)
    },

    waitlist,
    openings: marks.openings,
    waiting,
    freshWaiting:
      waiting > 0 &&
      (newWaitingCount(entries, marks.seenAt) > 0 ||
        marks.openings.some((opening) => openingPending(opening, marks.seenAt))),
    showWaitlistLink: waiting === 0 && (entries.length > 0 || calendars.length > 0),
    /** How many wait for the day of a group time that is full. */
    waitingFor: ({ group, calendarId, start }: ScheduleItem) =>
      group && group.members.length >= group.capacity ? waitingAt(entries, calendarId, start, zone) : 0,
  }
}
