import { useLoad } from '#renderer/data/useLoad.ts'
import { calendarsOf } from '#renderer/lines/hours/calendarsOf.ts'
import type { Closing } from '#renderer/lines/hours/closeDays.ts'
import type { BulkTextAudience, GroupMoment } from '#shared/bulkTexts.ts'
import type { ClinicianOption } from '#shared/contacts.ts'
import { datesBetween } from '#shared/day.ts'
import type { LineRecord } from '#shared/lines.ts'
import { lineLabel } from '#shared/placeText.ts'
import { andList, firstName } from '#shared/words.ts'

/** Whoever is away with the cancelled appointments: everybody, the calendar of one line, or a clinician. */
type Away = { lineId: string } | { clinicianId: string } | 'everybody'

function awayIn(moment: GroupMoment, audience: BulkTextAudience, lineId: string | undefined): Away {
  if (audience.kind === 'clinician_day') return { clinicianId: audience.clinician_sub }
  if (audience.kind === 'appointments' && audience.line_id) return { lineId: audience.line_id }
  return moment === 'clinician_out' && audience.kind === 'appointment_ids' && lineId ? { lineId } : 'everybody'
}

export interface Closable extends Closing {
  /** "Willow Counseling", "the calendar of Front desk" */
  what: string
  /** Says where the clinician who is away can still be booked. */
  stillOpen?: string
}

interface ClosingOptions {
  moment: GroupMoment | null
  /** Null while no appointments are to be cancelled. */
  audience: BulkTextAudience | null
  /** The calendar from which the appointments were chosen. */
  lineId: string | undefined
  today: string
  practiceName: string
  lines: readonly LineRecord[]
  clinicians: readonly ClinicianOption[]
}

/** What can be closed for bookings along with the appointments, or all their times would be open again. */
export function useClosing(options: ClosingOptions): Closable | null {
  const { moment, audience, today, practiceName, lines, clinicians } = options
  const away = moment && audience && awayIn(moment, audience, options.lineId)
  const clinicianId = away && typeof away === 'object' && 'clinicianId' in away ? away.clinicianId : null
  const team = clinicians.map(({ id }) => id)
  const theirs = useLoad({
    key: ['lines', 'calendarsOf', clinicianId, team],
    load: () => calendarsOf(clinicianId ?? '', team),
    enabled: clinicianId !== null,
  })
  if (!away || !('from' in audience) || !audience.from || !audience.to) return null
  const days = datesBetween({ from: audience.from > today ? audience.from : today, to: audience.to })
  if (days.length === 0) return null
  if (away === 'everybody') return { days, lineIds: null, what: practiceName }
  const { own, shared } =
    'lineId' in away ? { own: [away.lineId], shared: [] } : (theirs.data ?? { own: [], shared: [] })
  const namesOf = (ids: readonly string[]) => lines.filter(({ id }) => ids.includes(id)).map(lineLabel)
  const names = namesOf(own)
  if (names.length === 0) return null
  const what = `the calendar${names.length > 1 ? 's' : ''} of ${andList(names)}`
  if (shared.length === 0) return { days, lineIds: own, what }
  const name = firstName(clinicians.find(({ id }) => id === clinicianId)?.name) ?? 'The clinician'
  const stillOpen = `${name} can still be booked on ${andList(namesOf(shared))}, which others share.`
  return { days, lineIds: own, what, stillOpen }
}
