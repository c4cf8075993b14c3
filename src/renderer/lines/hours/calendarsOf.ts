import { ownerIdOf } from '#renderer/lines/lineWords.ts'

import { readCalendarSettings } from './calendarSettings.ts'

/**
 * The lines on whose calendars clients can book this clinician. Time off on a shared one would close it for colleagues too.
 */
export async function calendarsOf(clinicianId: string, team: readonly string[]) {
  const lines = await window.kivo.lineControls.all()
  const found = await Promise.all(
    lines.map(async (line) => {
      const { config } = await readCalendarSettings(line.id)
      // Whoever has left may still be listed.
      const listed = config?.clinician_subs?.filter((id) => team.includes(id)) ?? []
      const isTheirs = listed.length > 0 ? listed.includes(clinicianId) : ownerIdOf(line) === clinicianId
      return config && isTheirs ? [{ id: line.id, isShared: listed.length > 1 }] : []
    }),
  )
  const idsOf = (shared: boolean) => found.flat().flatMap(({ id, isShared }) => (isShared === shared ? id : []))
  return { own: idsOf(false), shared: idsOf(true) }
}
