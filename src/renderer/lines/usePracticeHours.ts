import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import { practiceHoursOf, type PracticeHours } from '#shared/lines/practiceHours.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { recordOf } from '#shared/values/read.ts'

/** The answer is null from a service that keeps no hours; its `hours` is null while none are saved. */
export const usePracticeHours = (enabled = true) =>
  useLoad({
    key: ['lines', 'hours'],
    load: () => window.kivo.lineControls.hours(),
    // No signal tells that a colleague has closed the day.
    live: { signals: ['line'], pollMs: MINUTE_MS },
    enabled,
  })

/** Saves `edited`, or repeats its edits on the newest hours if there are any, and gives the hours as they are stored. */
export async function savePracticeHours(
  edited: PracticeHours,
  applyTo: (newest: PracticeHours) => PracticeHours,
): Promise<PracticeHours> {
  const { lineControls } = window.kivo
  const merged = await changeNewest(lineControls.hours, (newest) => (newest?.hours ? applyTo(newest.hours) : edited))
  return practiceHoursOf(recordOf(await lineControls.setHours(merged)).hours) ?? merged
}
