import { ownerIdOf } from '#renderer/lines/lineWords.ts'

import { readCalendarSettings } from './calendarSettings.ts'

/** The lines on whose calendars clients book only this clinician. Time off on another would close it for colleagues too. */
export async function ownCalendars(clinicianId: string, team: readonly string[]): Promise<string[]> {
  const lines = await window.kivo.lineControls.all()
  const own = await Promise.all(
    lines.map(async (line) => {
      const { config } = await readCalendarSettings(line.id)
      // Whoever has left may still be listed.
      const listed = config?.clinician_subs?.filter((id) => team.includes(id)) ?? []
      const isOwn = listed.length > 0 ? listed.every((id) => id === clinicianId) : ownerIdOf(line) === clinicianId
      return config && isOwn ? [line.id] : []
    }),
  )
  return own.flat()
}
