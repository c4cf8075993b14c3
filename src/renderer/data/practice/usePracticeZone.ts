import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { dayOf, MINUTE_MS } from '#shared/time/day.ts'
import { useNow } from '#ui/useNow.ts'

import { fetchSettingsSnapshot, SNAPSHOT_KEY } from './useSettingsSnapshot.ts'

/** The practice's clock, which may differ from this computer's. Null until the practice has chosen a time zone. */
export const readPracticeZone = async (): Promise<string | null> => (await fetchSettingsSnapshot()).practice.timezone

const useSteadySnapshot = () => useLoad({ key: SNAPSHOT_KEY, load: fetchSettingsSnapshot, freshMs: 10 * MINUTE_MS })

/** The same for what only shows times: null also while it isn't known. Read anew at most every ten minutes. */
export const usePracticeZone = (): string | null => useSteadySnapshot().data?.practice.timezone ?? null

/** The day that it is for the practice, "YYYY-MM-DD"; this computer's until `isKnown`. */
export function usePracticeDay(): { today: string; isKnown: boolean } {
  const now = useNow().getTime()
  const { data, failed } = useSteadySnapshot()
  return { today: dayOf(now, data?.practice.timezone ?? undefined), isKnown: !!data || failed }
}
