/*
 * Finds the clients whom a group text will miss, and the visits that name no clinician though they
 * may belong to the one chosen, and gives both as lists of words to show. For the first, the
 * audience becomes clients, from the schedule or from the picked numbers, and their phones are
 * checked against the line. That work waits until the preview counts somebody as skipped. The
 * second reads the schedule by itself, for a clinician's days alone. Both hooks give an empty list
 * until their load has data.
 */
import { useLoad } from '#renderer/data/useLoad.ts'
import { readVisits } from '#renderer/data/visits/readVisits.ts'
import { FORMS_CALENDAR, isLive, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { skippedPeople } from '#renderer/messages/newText/recipients.ts'
import { checkRecipients } from '#renderer/messages/newText/useRecipients.ts'
import type { BulkTextAudience, BulkTextPreview } from '#shared/bulkTexts.ts'
import { apptLabel } from '#shared/day.ts'
import type { LineRecord } from '#shared/lines.ts'
import { formatPhone } from '#shared/phone.ts'
import { listOf, textOrNull } from '#shared/read.ts'

import type { GroupTarget } from './useGroupCount.ts'

type ClinicianDays = Extract<BulkTextAudience, { kind: 'clinician_day' }>
type Client = Pick<ScheduleItem, 'clientName' | 'clientPhone'>

/**
 * One shared array, so that an empty result stays the same object from render to render.
 */
const NONE: string[] = []

const inPeriod = (lines: readonly LineRecord[], from: string, to: string) => readVisits(lines, { from, to })

/** The visits whose clients are the audience. */
async function visitsOf(audience: BulkTextAudience, lines: readonly LineRecord[]): Promise<ScheduleItem[]> {
  const day = audience.kind === 'group_visit' ? audience.day : null
  // A group visit has a single day, which serves as both ends. Kinds without dates, such as a
  // mailing list, get null twice and so find no visits.
  const [from, to] = 'from' in audience ? [audience.from, audience.to] : [day, day]
  if (!from || !to) return []
  const { rows } = await inPeriod(lines, from, to)
  const visits = rows.filter(({ kind, status }) => kind === 'appointment' && isLive(status))
  if (audience.kind === 'appointment_ids') return visits.filter(({ id }) => audience.ids.includes(id))
  if (audience.kind === 'clinician_day')
    return visits.filter(({ clinicianSub }) => clinicianSub === audience.clinician_sub)
  if (audience.kind === 'group_visit') {
    // The session's id belongs to one client's visit, and the others in the group share its
    // calendar and start. If that visit is cancelled or gone, the calendar comparison fails for
    // each visit before first.start is read.
    const first = visits.find(({ id }) => id === audience.session_id)
    return visits.filter(({ calendarId, start }) => calendarId === first?.calendarId && start === first.start)
  }
  const lineId = audience.kind === 'appointments' ? audience.line_id : null
  return visits.filter(({ calendarId }) => !lineId || calendarId === lineId)
}

async function leftOutOf({ lineId, audience }: GroupTarget, lines: readonly LineRecord[]): Promise<string[]> {
  const clients: Client[] =
    audience.kind === 'numbers'
      ? audience.numbers.map((clientPhone) => ({ clientName: null, clientPhone }))
      : await visitsOf(audience, lines)
  const phones = clients.flatMap(({ clientPhone }) => clientPhone ?? [])
  // Without a single phone there is nothing to check, and whoever has a name is left out.
  if (phones.length === 0) return clients.flatMap(({ clientName }) => clientName ?? [])
  const [check, names] = await Promise.all([
    checkRecipients(lineId, phones),
    window.kivo.contacts.batchLookupNames(phones),
  ])
  const skipped = new Set(skippedPeople(phones, check).map(({ phone }) => phone))
  // A phone that passed the check drops its client here. The rest go by the name on the visit,
  // then the contact's name, then the formatted number. Somebody with neither name nor phone adds
  // nothing, and shows up in the "more" below.
  const leftOut = clients.flatMap(({ clientName, clientPhone: phone }) =>
    phone && !skipped.has(phone) ? [] : (clientName ?? (phone && (names[phone] || formatPhone(phone))) ?? []),
  )
  return [...new Set(leftOut)]
}

/**
 * Names those who won't get the text, so that somebody can call them: the service only counts them. Of mailing lists and
 * waitlists nobody is named.
 */
export function useLeftOut(target: GroupTarget | null, preview: BulkTextPreview | null, lines: readonly LineRecord[]) {
  // Whoever is listed twice gets the text, and a visit that is gone has nobody to tell.
  const { duplicates: _twice, unavailable: _gone, ...skipped } = preview?.skipped ?? {}
  // Skipped counts of 2 opted out, 3 duplicates and 1 unavailable make 2. Without a preview the
  // sum is 0 and nothing is loaded.
  const count = Object.values(skipped).reduce((sum, one) => sum + one, 0)
  const { data: names = NONE } = useLoad({
    key: ['messages', 'leftOut', target?.lineId, target?.audience],
    load: async () => (target ? leftOutOf(target, lines) : NONE),
    enabled: target !== null && count > 0,
  })
  if (count === 0) return NONE
  // With 5 skipped and 3 names, "2 more" follows the names. While no name is known the list stays
  // empty, without a bare number.
  const unnamed = count - names.length
  return names.length > 0 && unnamed > 0 ? [...names, `${unnamed} more`] : names
}

/** Null for a calendar of several clinicians, or of one that can't be read. */
async function onlyClinicianOf(lineId: string): Promise<string | null> {
  // A failed request counts as a calendar without data, since a rejection would make the whole
  // Promise.all in unassigned fail.
  const { data } = await window.kivo.lines.getScheduling(lineId).catch(() => ({ data: null }))
  const [first, ...others] = listOf(data?.clinician_subs)
  return others.length === 0 ? textOrNull(first) : null
}

/** The visits ahead that may be the clinician's, though they name none: the service leaves them out. */
async function unassigned({ from, to, clinician_sub }: ClinicianDays, lines: readonly LineRecord[]): Promise<string[]> {
  const { rows } = await inPeriod(lines, from, to)
  const visits = rows.filter((one) => isLive(one.status) && !one.clinicianSub && one.start > Date.now())
  const calendars = [...new Set(visits.map(({ calendarId }) => calendarId))].filter((id) => id !== FORMS_CALENDAR)
  const clinicians = new Map(await Promise.all(calendars.map(async (id) => [id, await onlyClinicianOf(id)] as const)))
  // Where no single clinician is known, the one asked about stands in, so the visit stays listed.
  // That holds for the forms calendar too, which isn't looked up. A calendar that is solely
  // somebody else's drops out.
  return visits
    .filter(({ calendarId }) => (clinicians.get(calendarId) ?? clinician_sub) === clinician_sub)
    .map((one) => `${one.clientName ?? formatPhone(one.clientPhone ?? '')} (${apptLabel(one.start)})`)
}

export function useUnassigned(audience: BulkTextAudience | null, lines: readonly LineRecord[]): string[] {
  const days = audience?.kind === 'clinician_day' ? audience : null
  const { data = NONE } = useLoad({
    key: ['messages', 'unassigned', days],
    load: async () => (days ? unassigned(days, lines) : NONE),
    enabled: days !== null,
  })
  return data
}
