import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { bookingSettingsIn, linkedCalendarId } from '#shared/schedule/bookingStep.ts'
import { recordOf } from '#shared/values/read.ts'

import { calendarInTurn } from './calendarSettings.ts'

/** A line's calendar, or a booking page. */
export type Bookable = { line_id: string } | { form_id: string }

export interface BookingForm {
  form_id: string
  name: string
  settings: Record<string, unknown>
}

/** The forms with a booking step that clients can open, also on the practice's website alone. */
export async function readBookingForms({ withDrafts = false } = {}): Promise<BookingForm[]> {
  const links = await window.kivo.lines.listSendableLinks()
  // The line-only build makes no forms, but colleagues with the practice build may have published some.
  if (!kivoConfig.practiceScope && links.length === 0) return []
  const { forms } = await window.kivo.forms.list()
  // Forms without a page of their own have no link that would tell.
  const others = new Set(links.map(recordOf).flatMap(({ id, has_scheduling }) => (has_scheduling === true ? [] : id)))
  const found = await Promise.all(
    forms
      .filter(({ form_id, is_enabled }) => (is_enabled || withDrafts) && !others.has(form_id))
      .map(async ({ form_id, name }) => {
        const settings = bookingSettingsIn((await window.kivo.forms.getConfig(form_id))?.form_spec)
        return settings ? [{ form_id, name, settings }] : []
      }),
  )
  return found.flat()
}

export const hasOwnHours = ({ settings }: BookingForm): boolean => linkedCalendarId(settings) === null

/** The forms that clients book on this line's calendar with. Each has a copy of its waitlist setting. */
export async function setWaitlistOnPages(lineId: string, on: boolean): Promise<void> {
  const linked = (await readBookingForms()).filter(({ settings }) => linkedCalendarId(settings) === lineId)
  for (const { form_id } of linked) await calendarInTurn(form_id, () => window.kivo.forms.setWaitlist(form_id, on))
}
