/*
 * Adds days off to the practice, to line calendars and to booking pages, and hands back a function
 * that undoes it. `closeDays` collects one undo for each place it has changed, and runs them all
 * if a later place fails. Each undo removes only the days that its own change added. Changes to a
 * calendar or page wait for their turn under its id.
 */
import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import { practiceToday } from '#shared/lines/lineRouting.ts'
import { addClosedDay, daysClosedFrom, removeClosedDay, type PracticeHours } from '#shared/lines/practiceHours.ts'
import { isOpenOn, type SchedulingConfig } from '#shared/schedule/booking.ts'

import { hasOwnHours, readBookingForms, type Bookable } from './bookingForms.ts'
import { calendarInTurn, readCalendarSettings, readPracticeHours } from './calendarSettings.ts'

export interface Closing {
  /** "YYYY-MM-DD" */
  days: string[]
  /** Where there is time off; null closes the practice. */
  on: readonly Bookable[] | null
}

/** The practice's closed days on which a calendar or page with these hours is open. */
export const openWhenClosed = (config: SchedulingConfig, hours: PracticeHours): string[] =>
  daysClosedFrom(hours, practiceToday(hours, Date.now())).filter((day) => isOpenOn(config, day))

/** Takes back what a change has added, and nothing that was there before. */
type Undo = () => Promise<unknown>

async function changeTimeOff(lineId: string, change: (daysOff: readonly string[]) => string[]): Promise<void> {
  // Reading belongs inside the turn as well: otherwise two changes could start from the same
  // record, and the later save would drop the earlier days.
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

async function changePageDaysOff(formId: string, days: readonly string[], off: boolean): Promise<string[]> {
  // The answer lists the days that this call has changed, and `addTimeOff` keeps them for its
  // undo.
  const changed = await calendarInTurn(formId, () => window.kivo.forms.setDaysOff(formId, [...days], off))
  void reloadQueries(['bookingSettings'])
  return changed
}

export async function addTimeOff(on: Bookable, days: readonly string[]): Promise<Undo> {
  let added: string[] = []
  if ('form_id' in on) added = await changePageDaysOff(on.form_id, days, true)
  else
    await changeTimeOff(on.line_id, (daysOff) => {
      // Set anew on each run, so if the change is applied again to a newer record, the undo
      // matches what was saved last.
      added = days.filter((day) => !daysOff.includes(day))
      return [...daysOff, ...added]
    })
  return () => removeTimeOff(on, added)
}

async function removeTimeOff(on: Bookable, days: readonly string[]): Promise<void> {
  if ('form_id' in on) await changePageDaysOff(on.form_id, days, false)
  else await changeTimeOff(on.line_id, (daysOff) => daysOff.filter((day) => !days.includes(day)))
}

async function changeHours(change: (hours: PracticeHours) => PracticeHours): Promise<void> {
  // Without practice hours there is nothing to change or save, and `added` in `closePractice`
  // stays empty.
  const hours = await changeNewest(readPracticeHours, (newest) => newest && change(newest))
  if (hours) await window.kivo.lineControls.setHours(hours)
}

async function closePractice(days: readonly string[]): Promise<Undo> {
  let added: string[] = []
  await changeHours((hours) => {
    // If the 6th is already closed and the 6th and 7th are asked for, only the 7th is added, and
    // the undo reopens only the 7th.
    added = days.filter((day) => hours.closed_days.every(({ date }) => date !== day))
    return added.reduce((closed, day) => addClosedDay(closed, day), hours)
  })
  // Works on the hours as they are at the time of the undo, so edits made in between are kept.
  return () => changeHours((hours) => added.reduce(removeClosedDay, hours))
}

/** Whatever stays open on days on which the practice is closed. Without practice hours, all calendars do. */
async function bookableOnItsOwn(): Promise<Bookable[]> {
  const [lines, hours, forms] = await Promise.all([window.kivo.lines.list(), readPracticeHours(), readBookingForms()])
  const own = await Promise.all(
    lines.map(async ({ id }) => {
      const { config, hoursSource } = await readCalendarSettings(id)
      return config && (!hours || hoursSource !== 'practice') ? [{ line_id: id }] : []
    }),
  )
  // Forms linked to a line's calendar are left out, since they close with it.
  return [...own.flat(), ...forms.filter(hasOwnHours).map(({ form_id }) => ({ form_id }))]
}

/** Closes the days everywhere or, if a part of that fails, nowhere. */
export async function closeDays({ days, on }: Closing): Promise<Undo> {
  // Looked up before the first change, so a failed read leaves everything as it was.
  const open = on ?? (await bookableOnItsOwn())
  const undos: Undo[] = []
  const showChange = () => void Promise.all([reloadQueries(['schedule']), reloadQueries(['lines', 'hours'])])
  async function undo() {
    await Promise.all(undos.map((takeBack) => takeBack())).finally(showChange)
  }
  try {
    if (!on) undos.push(await closePractice(days))
    // One after another, with each undo stored as soon as its change is done. If the third
    // calendar fails, the practice and the first two are taken back.
    for (const one of open) undos.push(await addTimeOff(one, days))
  } catch (error) {
    // A failing undo is reported on its own, so the caller still gets the error that stopped the
    // closing.
    await undo().catch(reportError)
    throw error
  }
  showChange()
  if (!on) tellPages('kivo:practice-hours-saved', null)
  return undo
}
