import { useStore } from '#renderer/data/kept/createStore.ts'
import { isIncomplete } from '#renderer/data/reading/gather.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { withTimeout } from '#renderer/data/reading/withTimeout.ts'
import { readVisits } from '#renderer/data/visits/readVisits.ts'
import { callsReadAt, TODAY_RELOADS, useRecentCalls } from '#renderer/today/recentCalls.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { addDay, dayOf, MINUTE_MS } from '#shared/time/day.ts'

const VISITS_EVERY_MS = 5 * MINUTE_MS

/** The calls, the forms that came in, and the visits around today. */
export function useTodayData(
  lines: readonly LineRecord[],
  { forms: readsForms, now }: { forms: boolean; now: number },
) {
  const calls = useRecentCalls()
  const forms = useLoad({
    key: ['today', 'forms'],
    load: async () =>
      (await withTimeout(window.kivo.formsInbox.list())).map(({ received_at, status }) => ({ received_at, status })),
    live: TODAY_RELOADS,
    enabled: readsForms,
  })

  const lineIds = lines.map(({ id }) => id)
  const today = dayOf(now)
  const visits = useLoad({
    key: ['today', 'visits', lineIds, today],
    load: () => withTimeout(readVisits(lines, { from: addDay(today, -1), to: addDay(today) })),
    // No signal announces a visit, but calls book them, and with a line’s key come its calls and its clients’ names.
    live: { signals: ['calls', 'line'], pollMs: VISITS_EVERY_MS },
    ofFeeds: false,
    keepPrevious: true,
  })

  return {
    calls: calls.data ?? null,
    forms: forms.data ?? null,
    visits: visits.data?.rows ?? [],
    visitsFailed: isIncomplete(visits),
    loadedAt: useStore(callsReadAt),
    refresh: () => {
      for (const { reload } of [calls, forms, visits]) void reload()
    },
  }
}
