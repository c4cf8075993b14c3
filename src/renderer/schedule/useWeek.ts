/*
 * Loads the calendars' settings and then the visits of one week, and returns both as lists ready
 * for the schedule. The order is fixed, because the calendar ids that the visits are read by come
 * from the settings. Each source is read on its own through `readSources`, so one failure costs
 * only that source's newest answer and raises `incomplete`.
 */
import { useMemo } from 'react'

import { queryClient } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { readCalendarVisits } from '#renderer/data/visits/readVisits.ts'
import { FORMS_CALENDAR, mergeItems, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { createBookableReader } from '#renderer/lines/hours/calendarSettings.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { addDays, dayOf, MINUTE_MS } from '#shared/time/day.ts'

import { namedCalendars, type Calendar } from './calendars.ts'

/** No signal announces a new appointment. */
export const SCHEDULE_LIVE = { pollMs: 5 * MINUTE_MS }

interface Sources<Value> {
  /**
   * An id holds undefined when its read failed and no earlier answer was kept.
   */
  byId: Record<string, Value | undefined>
  incomplete: boolean
}

/** Reads every source at once. One that fails keeps its last answer under this key. */
async function readSources<Value>(
  key: readonly unknown[],
  ids: string[],
  read: (id: string) => Promise<Value>,
): Promise<Sources<Value>> {
  let incomplete = false
  const lastAnswer = (id: string) => {
    incomplete = true
    return queryClient.getQueryData<Sources<Value>>(key)?.byId[id]
  }
  // Each read catches its own failure, so one rejection does not fail the whole batch.
  // `incomplete` is set inside those handlers and may be read only after this await.
  const answers = await Promise.all(ids.map(async (id) => [id, await read(id).catch(() => lastAnswer(id))] as const))
  return { byId: Object.fromEntries(answers), incomplete }
}

/** The booking calendars of these lines, and the visits of one week with a day's margin on both sides. */
export function useWeek(lines: readonly LineRecord[], weekStart: number) {
  const lineIds = lines.map(({ id }) => id)
  const settingsKey = ['schedule', 'calendars', lineIds] as const
  const settings = useLoad({
    key: settingsKey,
    load: () => readSources(settingsKey, lineIds, createBookableReader()),
    live: SCHEDULE_LIVE,
    keepPrevious: true,
  })
  const settingsById = settings.data?.byId
  const calendars = useMemo(
    () =>
      namedCalendars(lines).flatMap((named): Calendar[] => {
        // A line without a booking configuration, or whose settings are not known yet, gets no
        // calendar.
        const own = settingsById?.[named.id]
        return own?.config ? [{ ...named, ...own }] : []
      }),
    [lines, settingsById],
  )

  const ids = [...calendars.map(({ id }) => id), FORMS_CALENDAR]
  // For a week that starts on March 2 this runs from March 1 to March 9.
  const range = { from: dayOf(addDays(weekStart, -1)), to: dayOf(addDays(weekStart, 7)) }
  // The end is left out, as it follows from the start.
  const visitsKey = ['schedule', 'week', range.from, ids] as const
  const visits = useLoad({
    key: visitsKey,
    // `of` records which key the answer was loaded for. `keepPrevious` hands out the old answer
    // under a new key, and this is how the two are told apart below.
    load: async () => ({
      of: visitsKey.join(),
      ...(await readSources(visitsKey, ids, (id) => readCalendarVisits(id, range))),
    }),
    enabled: settings.data !== undefined,
    live: SCHEDULE_LIVE,
    keepPrevious: true,
  })
  const visitsById = visits.data?.byId
  const items = useMemo(
    () =>
      mergeItems(
        Object.values(visitsById ?? {}).flatMap((rows) => rows ?? []),
        lines.map(({ id }) => id),
      ).sort((a, b) => a.start - b.start),
    [visitsById, lines],
  )

  // Changes the loaded week by copying it, so that `items` is worked out again. A calendar without
  // rows stays undefined, and the next load replaces the change with what the service says.
  function markCancelled({ key, calendarId }: ScheduleItem) {
    visits.set((week) => {
      const rows = week.byId[calendarId]?.map((row) => (row.key === key ? { ...row, status: 'cancelled' } : row))
      return { ...week, byId: { ...week.byId, [calendarId]: rows } }
    })
  }

  // While another week loads, the previous one's answer is still here.
  const loading = visits.data?.of !== visitsKey.join()
  // `incomplete` is held back while another week loads, because the flag at hand then describes
  // the previous week.
  return {
    calendars,
    items,
    loading,
    firstLoad: visits.data === undefined,
    incomplete: !loading && !!(settings.data?.incomplete || visits.data?.incomplete),
    markCancelled,
  }
}
