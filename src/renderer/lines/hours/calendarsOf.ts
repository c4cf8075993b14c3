import { ownerIdOf } from '#renderer/lines/lineWords.ts'
import { clinicianOptions, isWholeTeam } from '#shared/clients/contacts.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { recordOf, textsIn } from '#shared/values/read.ts'

import { hasOwnHours, readBookingForms, type BookingForm } from './bookingForms.ts'
import { readCalendarSettings } from './calendarSettings.ts'

export interface Offered {
  lineIds: string[]
  /** Those with hours of their own. */
  forms: BookingForm[]
}

/** Who can be booked there, as far as its settings say. Whoever has left may still be listed, so `team` names who is there, if known. */
function cliniciansIn(settings: unknown, team: readonly string[] | null): string[] {
  const { clinician_sub, clinician_subs } = recordOf(settings)
  const listed = textsIn(clinician_subs)
  return (listed.length > 0 ? listed : textsIn([clinician_sub])).filter((id) => !team || team.includes(id))
}

async function cliniciansOn(line: ServerLine, team: readonly string[] | null): Promise<string[]> {
  const { config } = await readCalendarSettings(line.id)
  const listed = cliniciansIn(config, team)
  const owner = ownerIdOf(line)
  return config && owner && listed.length === 0 ? [owner] : listed
}

/**
 * Where clients can book this clinician: the calendars of lines, and forms with hours of their own. Time off on a shared one
 * would close it for colleagues too.
 */
export async function calendarsOf(
  clinicianId: string,
  team: readonly string[],
): Promise<{ own: Offered; shared: Offered }> {
  const [lines, forms] = await Promise.all([window.kivo.lineControls.all(), readBookingForms()])
  const own: Offered = { lineIds: [], forms: [] }
  const shared: Offered = { lineIds: [], forms: [] }
  const found = await Promise.all(lines.map(async (line) => ({ line, clinicians: await cliniciansOn(line, team) })))
  for (const { line, clinicians } of found)
    if (clinicians.includes(clinicianId)) (clinicians.length > 1 ? shared : own).lineIds.push(line.id)
  for (const form of forms.filter(hasOwnHours)) {
    const clinicians = cliniciansIn(form.settings, team)
    if (clinicians.includes(clinicianId)) (clinicians.length > 1 ? shared : own).forms.push(form)
  }
  return { own, shared }
}

/** The one clinician of each line's calendar. Those that several share are missing, and those that can't be read. */
export async function cliniciansByLine(): Promise<ReadonlyMap<string, string>> {
  const [users, lines] = await Promise.all([window.kivo.users.list(), window.kivo.lineControls.all()])
  const team = isWholeTeam(users) ? clinicianOptions(users).map(({ id }) => id) : null
  const found = await Promise.all(
    lines.map(async (line) => {
      const [only, ...others] = await cliniciansOn(line, team).catch(() => [])
      return only && others.length === 0 ? [[line.id, only] as const] : []
    }),
  )
  return new Map(found.flat())
}

/** Whose calendar a line's is; null if several share it. */
export async function clinicianOf(lineId: string) {
  const [users, lines] = await Promise.all([window.kivo.users.list(), window.kivo.lineControls.all()])
  const clinicians = clinicianOptions(users)
  const team = clinicians.map(({ id }) => id)
  const line = lines.find(({ id }) => id === lineId)
  const [only, ...others] = line ? await cliniciansOn(line, team) : []
  const clinician = clinicians.find(({ id }) => id === only)
  return clinician && others.length === 0 ? { clinician, team, lines } : null
}

/** If a line's calendar is one clinician's, the other lines and the forms with hours of their own that clients can book them on. */
export async function besideCalendar(lineId: string) {
  const found = await clinicianOf(lineId)
  if (!found) return null
  const { clinician, team, lines } = found
  const { own, shared } = await calendarsOf(clinician.id, team)
  const lineIds = [...own.lineIds, ...shared.lineIds].filter((id) => id !== lineId)
  return { clinician, own: own.forms, shared: shared.forms, lines: lines.filter(({ id }) => lineIds.includes(id)) }
}
