import { changeNewest } from '#renderer/data/changeNewest.ts'
import { tellPages } from '#renderer/data/pageEvents.ts'
import { reloadQueries } from '#renderer/data/queryClient.ts'
import { addClosedDay, removeClosedDay, type PracticeHours } from '#shared/practiceHours.ts'

import { calendarInTurn, readCalendarSettings, readPracticeHours } from './calendarSettings.ts'

export interface Closing {
  /** "YYYY-MM-DD" */
  days: string[]
  /** The lines whose calendars get time off; null closes the practice. */
  lineIds: string[] | null
}

/** Takes back what a change has added, and nothing that was there before. */
type Undo = () => Promise<unknown>

async function changeTimeOff(lineId: string, change: (daysOff: readonly string[]) => string[]): Promise<void> {
  await calendarInTurn(lineId, async () => {
    const config = await changeNewest(
      () => readCalendarSettings(lineId),
      ({ config: stored }) => {
        if (!stored) throw new Error('Booking is no longer set up for this line.')
        return { ...stored, blocked_dates: change(stored.blocked_dates ?? []).sort() }
      },
    )
    await window.kivo.lines.updateScheduling(lineId, config)
  })
  void reloadQueries(['schedule'])
  void reloadQueries(['bookingSettings'])
}

export async function addTimeOff(lineId: string, days: readonly string[]): Promise<Undo> {
  let added: string[] = []
  await changeTimeOff(lineId, (daysOff) => {
    added = days.filter((day) => !daysOff.includes(day))
    return [...daysOff, ...added]
  })
  return () => removeTimeOff(lineId, added)
}

export const removeTimeOff = (lineId: string, days: readonly string[]): Promise<void> =>
  changeTimeOff(lineId, (daysOff) => daysOff.filter((day) => !days.includes(day)))

async function changeHours(change: (hours: PracticeHours) => PracticeHours): Promise<void> {
  const hours = await changeNewest(readPracticeHours, (newest) => newest && change(newest))
  if (hours) await window.kivo.lineControls.setHours(hours)
}

async function closePractice(days: readonly string[]): Promise<Undo> {
  let added: string[] = []
  await changeHours((hours) => {
    added = days.filter((day) => hours.closed_days.every(({ date }) => date !== day))
    return added.reduce((closed, day) => addClosedDay(closed, day), hours)
  })
  return () => changeHours((hours) => added.reduce(removeClosedDay, hours))
}

/** The calendars that stay open on days on which the practice is closed. Without practice hours, all of them do. */
async function calendarsOfTheirOwn(): Promise<string[]> {
  const [lines, hours] = await Promise.all([window.kivo.lines.list(), readPracticeHours()])
  const own = await Promise.all(
    lines.map(async ({ id }) => {
      const { config, hoursSource } = await readCalendarSettings(id)
      return config && (!hours || hoursSource !== 'practice') ? [id] : []
    }),
  )
  return own.flat()
}

/** Closes the days everywhere or, if a part of that fails, nowhere. */
export async function closeDays({ days, lineIds }: Closing): Promise<Undo> {
  const calendars = lineIds ?? (await calendarsOfTheirOwn())
  const undos: Undo[] = []
  const showChange = () => void Promise.all([reloadQueries(['schedule']), reloadQueries(['lines', 'hours'])])
  async function undo() {
    await Promise.all(undos.map((takeBack) => takeBack())).finally(showChange)
  }
  try {
    if (!lineIds) undos.push(await closePractice(days))
    for (const lineId of calendars) undos.push(await addTimeOff(lineId, days))
  } catch (error) {
    await undo().catch(reportError)
    throw error
  }
  showChange()
  if (!lineIds) tellPages('kivo:practice-hours-saved', null)
  return undo
}
