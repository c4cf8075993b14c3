import { readPracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { withPhonesNow, type VisitNow } from '#renderer/data/visits/phonesNow.ts'
import { readVisits } from '#renderer/data/visits/readVisits.ts'
import { isLive, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { NOBODY, type Untold } from '#renderer/messages/group/untold.ts'
import { readCalendars, readHourWords, whyNoNumber, type Calendar } from '#renderer/messages/group/visitCalendars.ts'
import { skippedPeople } from '#renderer/messages/newText/recipients.ts'
import { checkRecipients } from '#renderer/messages/newText/useRecipients.ts'
import { untoldBy } from '#shared/clients/clientReach.ts'
import { formatPhone, phoneKey, samePhone } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { isAbsence, type BulkTextAudience, type BulkTextPreview, type GroupMoment } from '#shared/messages/bulkTexts.ts'
import { ABOUT_VISITS } from '#shared/messages/moments.ts'
import { addDay, dayOf, HOUR_MS } from '#shared/time/day.ts'
import { andList, dots } from '#shared/values/words.ts'
import { useNow } from '#ui/useNow.ts'

/** Those of the days' visits that an audience is about. "perhaps" stands for a visit that names nobody of the team. */
function isAbout(
  audience: BulkTextAudience,
  visits: readonly ScheduleItem[],
  calendars: Map<string, Calendar>,
  hasLeft: (userId: string) => boolean,
) {
  const first = audience.kind === 'group_visit' && visits.find(({ id }) => id === audience.session_id)
  return ({ id, start, calendarId, lineId, clinicianSub }: ScheduleItem): boolean | 'perhaps' => {
    if (audience.kind === 'appointment_ids') return audience.ids.includes(id)
    if (audience.kind === 'group_visit') return !!first && calendarId === first.calendarId && start === first.start
    if (audience.kind === 'appointments')
      return !audience.line_id || calendarId === audience.line_id || lineId === audience.line_id
    if (audience.kind !== 'clinician_day') return false
    if (clinicianSub === audience.clinician_sub) return true
    // A colleague sees their clients now, and nothing says which one.
    if (clinicianSub) return hasLeft(clinicianSub) && 'perhaps'
    const { clinicians = [] } = calendars.get(calendarId) ?? {}
    if (clinicians.length === 0) return 'perhaps'
    return clinicians.includes(audience.clinician_sub) && (clinicians.length === 1 || 'perhaps')
  }
}

type ClinicianDay = Extract<BulkTextAudience, { kind: 'clinician_day' }>

/**
 * The service finds a clinician's visits by name, and those that the practice booked bear none. Where some stand on the clinician's
 * own calendar, all are chosen one by one. Null if that isn't needed, or if a calendar that can't be read may have more of them.
 */
export async function chosenVisits(
  audience: ClinicianDay,
  lines: readonly LineRecord[],
  moment: GroupMoment | null,
): Promise<BulkTextAudience | null> {
  const { from, to } = audience
  const { rows, incomplete } = await readVisits(lines, { from: addDay(from, -1), to: addDay(to) })
  if (incomplete) return null
  const zone = (await readPracticeZone().catch(() => null)) ?? undefined
  const visits = rows.filter(({ kind, status, start, end }) => {
    const day = dayOf(start, zone)
    const isToCome = (isAbsence(moment) ? start : end) > Date.now()
    return kind === 'appointment' && isLive(status) && isToCome && day >= from && day <= to
  })
  const isTheirs = isAbout(audience, visits, await readCalendars(visits, lines), () => false)
  const theirs = visits.filter((visit) => isTheirs(visit) === true)
  if (theirs.every(({ clinicianSub }) => clinicianSub)) return null
  return { kind: 'appointment_ids', ids: theirs.map(({ id }) => id), from, to }
}

function daysOf(audience: BulkTextAudience): [from: string, to: string] | null {
  const { from, to } =
    audience.kind === 'group_visit' ? { from: audience.day, to: audience.day } : { from: '', to: '', ...audience }
  return from && to ? [from, to] : null
}

interface Found extends Untold {
  /** Those of `sharing` who have visits on several days. */
  onSeveralDays: string[]
  /** Those who get the text, by the start of their visit. */
  told: { start: number; client: string }[]
}

const NOBODY_FOUND: Found = { ...NOBODY, onSeveralDays: [], told: [] }

/** `text` is the audience that gets the text, and `concerned` everybody who has to hear of it. */
async function untoldAmong(
  lineId: string,
  text: BulkTextAudience | null,
  concerned: BulkTextAudience,
  lines: readonly LineRecord[],
  moment: GroupMoment | null,
): Promise<Found> {
  const days = daysOf(concerned)
  if (!days) return NOBODY_FOUND
  const [from, to] = days
  // A calendar's day may begin earlier or end later than this computer's.
  const { rows, incomplete } = await readVisits(lines, { from: addDay(from, -1), to: addDay(to) })
  // Visits that were chosen one by one may be on other days here than at the practice.
  const chosen = [text, concerned].flatMap((audience) => (audience?.kind === 'appointment_ids' ? audience.ids : []))
  const isDay = text?.kind === 'appointments' || text?.kind === 'clinician_day'
  const practiceZone = await readPracticeZone().catch(() => null)
  // The service takes a day for the practice's. Visits that were chosen one by one are those of a day on this computer.
  const zone = (isDay && practiceZone) || undefined
  const isOnDays = (day: string) => day >= from && day <= to
  const visits = (await withPhonesNow(rows))
    .filter(
      ({ id, status, start, end }) =>
        isLive(status) && end > Date.now() && (chosen.includes(id) || isOnDays(dayOf(start, zone))),
    )
    .sort((one, other) => one.start - other.start)
  const phones = [...new Set(visits.flatMap(({ clientPhone }) => clientPhone ?? []))]
  const calendars = await readCalendars(visits, lines)
  const [hourOf, team, check, names] = await Promise.all([
    readHourWords(calendars),
    window.kivo.users.list().catch(() => []),
    phones.length > 0 ? checkRecipients(lineId, phones) : {},
    phones.length > 0 ? window.kivo.contacts.batchLookupNames(phones) : ({} as Record<string, string>),
  ])

  // Without the service's list, it has only the members of this computer's lines, with ids in place of addresses.
  const isListed = team.some(({ user_id, email }) => email !== user_id)
  const hasLeft = (userId: string) => isListed && !team.some(({ user_id }) => user_id === userId)
  const isAudience = text ? isAbout(text, visits, calendars, hasLeft) : () => false
  const isConcerned = isAbout(concerned, visits, calendars, hasLeft)
  const about = (visit: ScheduleItem) => isAudience(visit) === true || isConcerned(visit)
  const skipped = new Set(skippedPeople(phones, check).map(({ phone }) => phone))
  const hasBegun = ({ start }: ScheduleItem) => isDay && isAbsence(moment) && start <= Date.now()
  // The service takes the visits on the calendars of lines, and of a clinician only those that name them.
  const isTaken = (visit: ScheduleItem) =>
    visit.kind === 'appointment' &&
    isAudience(visit) === true &&
    !hasBegun(visit) &&
    (text?.kind !== 'clinician_day' || !!visit.clinicianSub)
  // The service knows only the number with which they booked.
  const getsText = (visit: VisitNow) =>
    !!visit.clientPhone && !visit.gaveUp && !skipped.has(visit.clientPhone) && isTaken(visit)
  const concernedVisits = visits.filter((visit) => about(visit) === true)
  const untoldByText = (body: string) => untoldBy(concernedVisits, getsText, body, practiceZone)

  const nameOf = ({ clientName, clientPhone }: ScheduleItem) => clientName ?? names[clientPhone ?? ''] ?? 'A client'
  const wayTo = ({ clientPhone, clientEmail }: ScheduleItem) => formatPhone(clientPhone) || clientEmail
  const row = (visit: ScheduleItem) => dots(nameOf(visit), hourOf(visit), wayTo(visit) ?? whyNoNumber(visit, lines))
  const familyRow = (family: readonly ScheduleItem[]) =>
    dots(andList(family.map((visit) => `${nameOf(visit)} (${hourOf(visit)})`)), family[0] && wayTo(family[0]))
  // A brother's visit with somebody else stands, but the text to their phone seems to mean it too.
  const seemingOff = concernedVisits.filter(getsText).flatMap((visit) => {
    const standing = visits.filter(
      (other) =>
        about(other) === false && other.start === visit.start && samePhone(other.clientPhone, visit.clientPhone),
    )
    return standing.length > 0 ? [[visit, ...standing]] : []
  })
  const onPracticeClock = (visit: ScheduleItem) => hourOf(visit) === hourOf({ ...visit, calendarId: '' })
  return {
    missed: untoldByText('').missed.map(row),
    sharing: [...untoldByText('{time}').sharing, ...seemingOff].map(familyRow),
    onSeveralDays: untoldByText('{date}').sharing.map(familyRow),
    perhaps: visits.filter((visit) => about(visit) === 'perhaps' && !getsText(visit)).map(row),
    otherClock: visits.filter((visit) => getsText(visit) && !onPracticeClock(visit)).map(row),
    staying: visits.filter((visit) => about(visit) === true && !isTaken(visit)).map(row),
    incomplete,
    visits: visits.filter(isTaken),
    late: [],
    told: visits.filter(getsText).map((visit) => ({ start: visit.start, client: row(visit) })),
  }
}

/** The service texts the numbers that clients booked with. Of those who have another by now it only says how many. */
async function withNewNumbers(months: number, lines: readonly LineRecord[]): Promise<Found> {
  const today = dayOf(Date.now())
  const { rows, incomplete } = await readVisits(lines, { from: addDay(today, -31 * months), to: addDay(today, 180) })
  const visits = (await withPhonesNow(rows)).filter(({ status }) => isLive(status))
  const texted = new Set(visits.flatMap(({ gaveUp, clientPhone }) => (gaveUp ? [] : phoneKey(clientPhone))))
  // Of somebody whose contact was deleted, only the number is known that another client has now.
  const missed = visits
    .filter(({ gaveUp, clientPhone }) => gaveUp && !samePhone(clientPhone, gaveUp.phone))
    .filter(({ clientPhone }) => !texted.has(phoneKey(clientPhone)))
    .map(({ clientName, clientPhone, clientEmail }) => dots(clientName, formatPhone(clientPhone) || clientEmail))
  return { ...NOBODY_FOUND, missed: [...new Set(missed)], incomplete }
}

async function untoldOf(
  lineId: string,
  text: BulkTextAudience | null,
  concerned: BulkTextAudience,
  lines: readonly LineRecord[],
  moment: GroupMoment | null,
): Promise<Found> {
  if (concerned.kind === 'active_clients') return withNewNumbers(concerned.months, lines)
  if (concerned.kind !== 'numbers') return untoldAmong(lineId, text, concerned, lines, moment)
  const phones = concerned.numbers
  const [check, names] = await Promise.all([
    checkRecipients(lineId, phones),
    window.kivo.contacts.batchLookupNames(phones),
  ])
  const missed = skippedPeople(phones, check).map(({ phone }) => dots(names[phone], formatPhone(phone)))
  return { ...NOBODY_FOUND, missed }
}

interface TextPlan {
  moment: GroupMoment | null
  body: string
  /** Null for a text that goes out right away. */
  startsAt: number | null
}

/**
 * Names those whom the text doesn't tell: the service only counts them, and doesn't know of all. Of mailing lists and waitlists
 * nobody is named.
 */
export function useUntold(
  lineId: string | undefined,
  text: BulkTextAudience | null,
  concerned: BulkTextAudience | null,
  preview: BulkTextPreview | null,
  lines: readonly LineRecord[],
  { moment, body, startsAt }: TextPlan,
): Untold & { isReading: boolean } {
  const { data, loading, failed } = useLoad({
    key: ['messages', 'untold', lineId, text, concerned, moment],
    load: async () => (lineId && concerned ? untoldOf(lineId, text, concerned, lines, moment) : NOBODY_FOUND),
    enabled: !!lineId && concerned !== null,
  })
  const now = useNow().getTime()
  const { told, onSeveralDays, ...all } = data ?? { ...NOBODY_FOUND, incomplete: failed }
  // A new room may be told until just before the visit, unless the text has to wait. Other texts may follow a visit on purpose.
  const isNews = isAbsence(moment) || (startsAt !== null && ABOUT_VISITS.includes(moment ?? undefined))
  const isLate = ({ start }: Found['told'][number]) => isNews && start < (startsAt ?? now) + HOUR_MS
  const late = told.filter(isLate).map(({ client }) => client)
  const sharing = body.includes('{date}') ? onSeveralDays : []
  const untold = { ...all, late, ...(!body.includes('{time}') && { sharing, otherClock: [] }), isReading: loading }
  // Whoever is listed twice gets the text, and a visit that is gone has nobody to tell.
  const { duplicates: _twice, unavailable: _gone, ...skipped } = preview?.skipped ?? {}
  const unnamed = Object.values(skipped).reduce((sum, one) => sum + one, 0) - untold.missed.length
  return untold.missed.length > 0 && unnamed > 0 ? { ...untold, missed: [...untold.missed, `${unnamed} more`] } : untold
}
