import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { calendarsOf, type Offered } from '#renderer/lines/hours/calendarsOf.ts'
import type { Closing } from '#renderer/lines/hours/closeDays.ts'
import type { ClinicianOption } from '#shared/clients/contacts.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import type { BulkTextAudience, GroupMoment } from '#shared/messages/bulkTexts.ts'
import { datesBetween } from '#shared/time/day.ts'
import { lineLabel } from '#shared/values/placeText.ts'
import { andList, firstName } from '#shared/values/words.ts'

const NOWHERE: Offered = { lineIds: [], forms: [] }

/** Whoever is away with the cancelled appointments: everybody, or the calendar of a line, a clinician, or both. */
type Away = { lineId?: string; clinicianId?: string } | 'everybody'

function awayIn(audience: BulkTextAudience, { moment, lineId }: ClosingOptions): Away {
  if (audience.kind === 'clinician_day') return { clinicianId: audience.clinician_sub }
  if (audience.kind === 'appointments' && audience.line_id) return { lineId: audience.line_id }
  if (moment !== 'clinician_out' || audience.kind !== 'appointment_ids' || !lineId) return 'everybody'
  return { lineId }
}

export interface Closable extends Closing {
  /** "Willow Counseling", "the calendar of Front desk and the form “Intake”" */
  what: string
  /** Says where the clinician who is away can still be booked. */
  stillOpen?: string
  /** Nobody has said which clinician is away: calls to the others would find the practice closed. */
  isDoubtful?: boolean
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
  const away = moment && audience && awayIn(audience, options)
  const { lineId, clinicianId = null } = away && away !== 'everybody' ? away : {}
  const team = clinicians.map(({ id }) => id)
  const theirs = useLoad({
    key: ['lines', 'calendarsOf', clinicianId, team],
    load: () => calendarsOf(clinicianId ?? '', team),
    enabled: clinicianId !== null,
  })
  if (!away || !('from' in audience) || !audience.from || !audience.to) return null
  const days = datesBetween({ from: audience.from > today ? audience.from : today, to: audience.to })
  if (days.length === 0) return null
  if (away === 'everybody')
    return { days, on: null, what: practiceName, isDoubtful: moment === 'clinician_out' && team.length > 1 }
  const { own, shared } = theirs.data ?? { own: NOWHERE, shared: NOWHERE }
  const closed = lineId ? [lineId, ...own.lineIds.filter((id) => id !== lineId)] : own.lineIds
  const namesOf = (ids: readonly string[]) => lines.filter(({ id }) => ids.includes(id)).map(lineLabel)
  const formsIn = ({ forms }: Offered) => forms.map(({ name }) => `the form “${name}”`)
  const names = namesOf(closed)
  const calendars = names.length > 0 ? [`the calendar${names.length > 1 ? 's' : ''} of ${andList(names)}`] : []
  const what = andList([...calendars, ...formsIn(own)])
  if (!what) return null
  const on = [...closed.map((line_id) => ({ line_id })), ...own.forms.map(({ form_id }) => ({ form_id }))]
  const sharedLines = namesOf(shared.lineIds.filter((id) => id !== lineId))
  const ways = [
    ...(sharedLines.length > 0 ? [`on ${andList(sharedLines)}`] : []),
    ...formsIn(shared).map((form) => `with ${form}`),
  ]
  if (ways.length === 0) return { days, on, what }
  const name = firstName(clinicians.find(({ id }) => id === clinicianId)?.name) ?? 'The clinician'
  const stillOpen = `${name} can still be booked ${andList(ways)}, which others share.`
  return { days, on, what, stillOpen }
}
