import { useStore } from '#renderer/data/kept/createStore.ts'
import { storedValue } from '#renderer/data/kept/storedValue.ts'
import { readPracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { withPhonesNow, type VisitNow } from '#renderer/data/visits/phonesNow.ts'
import { readVisits } from '#renderer/data/visits/readVisits.ts'
import { isLive, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { hasOwnHours, readBookingForms } from '#renderer/lines/hours/bookingForms.ts'
import { createBookableReader } from '#renderer/lines/hours/calendarSettings.ts'
import { groupTitle } from '#renderer/messages/group/groupTextWords.ts'
import { untoldOf } from '#renderer/messages/group/untold.ts'
import { readCopy, sentBetween } from '#renderer/messages/group/useCancelledVisits.ts'
import { readCalendars, readHourWords, whyNoNumber } from '#renderer/messages/group/visitCalendars.ts'
import { useLastContact } from '#renderer/messages/useLastContact.ts'
import { untoldBy } from '#shared/clients/clientReach.ts'
import { clinicianOptions, worksAlone } from '#shared/clients/contacts.ts'
import { mayBeSamePerson } from '#shared/clients/nameSearch.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'
import { currentLines, type KnownLine, type LineRecord } from '#shared/lines/lines.ts'
import { isAbsence, type BulkStatus, type BulkText } from '#shared/messages/bulkTexts.ts'
import type { UnreachedByText } from '#shared/messages/messages.ts'
import { isOpenOn, schedulingConfigFrom, type SchedulingConfig } from '#shared/schedule/booking.ts'
import { DAY_MS, dayOf, HOUR_MS, isDay, MINUTE_MS } from '#shared/time/day.ts'
import { textsIn } from '#shared/values/read.ts'

/** The ids of group texts. */
const doneIds = storedValue('kivo.today.leftOutDone', textsIn, { outlivesSignOut: true })

/** A visit that can't take place, and whose client may not know. */
export interface UntoldVisit {
  id: string
  client: string | null
  /** Where the client is reached now. */
  phone: string | null
  /** Their email address or, without one, why there is no number to call. */
  otherWay: string
  hour: string
  /** False for one that is still booked on a closed day. */
  isCancelled: boolean
}

interface LeftOut extends Omit<UnreachedByText, 'phones'> {
  visits: UntoldVisit[]
  /** With its placeholders. */
  text: string
  /** Until then, what reached a phone may be the group text itself, to somebody else in the family. */
  sentUntil: number
  /** When texts about other closed days went out. A copy of one of them doesn't tell of this day. */
  aboutOtherDays: { from: number; to: number }[]
}

interface Stopped {
  groups: LeftOut[]
  /** Nobody else gets these until somebody resumes them. */
  paused: BulkText[]
}

const NONE: Stopped = { groups: [], paused: [] }

/** One that somebody stopped on its way has cancelled all visits by then, and told only some of the clients. */
const STOPPED: readonly BulkStatus[] = ['done', 'cancelled']

/** It cancels visits later, such as in the morning after quiet hours, and their clients don't know yet. */
const isWaiting = ({ status, moment, cancel }: BulkText): boolean =>
  status === 'scheduled' && isAbsence(moment) && cancel.requested

const waitingId = ({ id }: BulkText) => `${id}:waiting`

/** What an older one said is over, unless it cancelled visits that are still ahead. */
const PAUSED_MS = 7 * DAY_MS

/** Nobody writes about visits further ahead. */
const LISTED_MS = 90 * DAY_MS

const startOf = ({ starts_at }: { starts_at: string | null }) => Date.parse(starts_at ?? '')

/** Whether a visit is with the clinician who had the cancelled ones, in a calendar or on a page that is closed by now. */
async function readWithWhoIsOut(cancelled: readonly ScheduleItem[], visits: readonly ScheduleItem[]) {
  const isClosed = ({ start }: ScheduleItem, config: SchedulingConfig) =>
    !isOpenOn(config, dayOf(start, config.timezone))
  // Clients come although the page on which they booked was unpublished.
  const pages = visits.some(({ kind }) => kind === 'booking')
    ? await readBookingForms({ withDrafts: true }).catch(() => [])
    : []
  const readBookable = createBookableReader()
  const ids = [...new Set(visits.flatMap(({ kind, calendarId }) => (kind === 'booking' ? [] : calendarId)))]
  const readConfig = async (id: string) => (await readBookable(id).catch(() => null))?.config
  const calendars = new Map(await Promise.all(ids.map(async (id) => [id, await readConfig(id)] as const)))
  return (visit: ScheduleItem): boolean => {
    const { kind, calendarId, clinicianSub, formName } = visit
    if (kind === 'booking') {
      const page = pages.find((one) => hasOwnHours(one) && one.name === formName)
      return !!page && isClosed(visit, schedulingConfigFrom(page.settings))
    }
    const config = calendars.get(calendarId)
    // On a day off, nobody sees whoever chose no clinician.
    const isOff = !clinicianSub && config?.blocked_dates?.includes(dayOf(visit.start, config.timezone))
    const isTheirs =
      isOff ||
      cancelled.some((one) => (clinicianSub ? one.clinicianSub === clinicianSub : one.calendarId === calendarId))
    return isTheirs && (!config || isClosed(visit, config))
  }
}

/** The days that a group text is about, in their order. */
const daysOf = ({ audience, cancelled_appointments }: BulkText, zone: string | undefined): string[] =>
  [audience?.from, audience?.to, ...cancelled_appointments.items.map(({ starts_at }) => starts_at)]
    .flatMap((value) => (value ? (isDay(value) ? value : dayOf(Date.parse(value), zone)) : []))
    .sort()

/** False also where one of them names no day. */
function isAboutOtherDays(item: BulkText, other: BulkText, zone: string | undefined): boolean {
  const [own, others] = [daysOf(item, zone), daysOf(other, zone)]
  const [first, last, otherFirst, otherLast] = [own[0], own.at(-1), others[0], others.at(-1)]
  return !!first && !!last && !!otherFirst && !!otherLast && (otherFirst > last || otherLast < first)
}

/**
 * Visits that are still booked on a day that a group text closed: it neither reaches nor cancels those of booking pages and
 * of lines that were removed.
 */
async function readStaying(
  item: BulkText,
  ahead: readonly ScheduleItem[],
  cancelled: readonly ScheduleItem[],
  lines: readonly LineRecord[],
): Promise<ScheduleItem[]> {
  const { moment, audience, created_at } = item
  if (!isAbsence(moment)) return []
  const zone = (await readPracticeZone().catch(() => null)) ?? undefined
  const days = daysOf(item, zone)
  const isWithin = (day: string) => day >= (days[0] ?? day) && day <= (days.at(-1) ?? day)
  const staying = ahead.filter(
    ({ status, start, createdAt }) =>
      isLive(status) && isWithin(dayOf(start, zone)) && !(Date.parse(createdAt ?? '') > Date.parse(created_at ?? '')),
  )
  if (staying.length === 0) return []
  // Until the text goes out, only the computer that wrote it knows which visits are meant, unless a whole day or a clinician is.
  const meant = isWaiting(item) ? untoldOf(item.id).visits : []
  const isMeant = ({ id }: ScheduleItem) => meant.some((visit) => visit.id === id)
  if (moment === 'clinician_out' && isWaiting(item)) {
    // The service names the clinician, and cancels the visits that have their id.
    const users = await window.kivo.users.list()
    const clinicians = clinicianOptions(users)
    const isOut = (sub: unknown) => clinicians.some(({ id, name }) => id === sub && name === audience?.clinician_name)
    // In a team, these may be the appointments of one calendar, which the service doesn't name. If it is closed then, it shows.
    const isEverybody = audience?.kind === 'appointments' && worksAlone(users)
    const isOff = days.length > 0 ? await readWithWhoIsOut([], staying) : () => false
    return staying.filter((visit) => isEverybody || isOut(visit.clinicianSub) || isMeant(visit) || isOff(visit))
  }
  if (moment === 'clinician_out') return staying.filter(await readWithWhoIsOut(cancelled, staying))
  const readBookable = createBookableReader()
  const calendars = await Promise.all(lines.map(({ id }) => readBookable(id).catch(() => null)))
  // Where a calendar is open, perhaps only another one was closed.
  return staying.filter(
    (visit) =>
      isMeant(visit) ||
      calendars.every(
        (calendar) => !calendar?.config || !isOpenOn(calendar.config, dayOf(visit.start, calendar.config.timezone)),
      ),
  )
}

/** The list may only count the visits. */
async function withVisits(item: BulkText): Promise<BulkText> {
  const { count, items } = item.cancelled_appointments
  if (items.length > 0 || !count) return item
  const answer = await window.kivo.bulkTexts.get(item.id)
  if (!answer.ok) throw new Error(answer.error)
  return answer.bulk_text
}

async function readLeftOut(lines: readonly LineRecord[]): Promise<Stopped> {
  const now = Date.now()
  const list = await window.kivo.bulkTexts.list()
  const items = list.available ? list.items : []
  const isRecent = ({ send_at, created_at }: BulkText) => Date.parse(send_at ?? created_at ?? '') > now - PAUSED_MS
  const read = items.map(async (item) => {
    const isPaused = item.status === 'paused' && item.remaining > 0
    if (isPaused && isRecent(item)) return item
    if (isWaiting(item)) return item
    const isListed = Date.parse(item.created_at ?? '') > now - LISTED_MS
    if (!isListed || !(isPaused || STOPPED.includes(item.status))) return []
    const full = await withVisits(item)
    return full.cancelled_appointments.items.some((visit) => startOf(visit) > now) ? full : []
  })
  const relevant = (await Promise.all(read)).flat()
  const paused = relevant.filter(({ status }) => status === 'paused')
  const cancelling = relevant.filter(({ status }) => status !== 'paused')
  if (cancelling.length === 0) return { ...NONE, paused }
  // The copies of the last texts tell who got one.
  await Promise.allSettled(cancelling.map(({ line_id }) => window.kivo.lineSync.sync(line_id)))

  const times = cancelling.flatMap(({ audience, cancelled_appointments }) => [
    Date.parse(audience?.to ?? ''),
    ...cancelled_appointments.items.map(startOf),
  ])
  const days = [now, ...times.filter(Boolean)]
  const range = { from: dayOf(Math.min(...days) - DAY_MS), to: dayOf(Math.max(...days) + DAY_MS) }
  const rows = await withPhonesNow((await readVisits(lines, range)).rows)
  const ahead = rows.filter(({ start }) => start > now)
  const hourOf = await readHourWords(await readCalendars(ahead, lines))
  const zone = await readPracticeZone().catch(() => null)
  const all = items.map((item) => relevant.find(({ id }) => id === item.id) ?? item)
  const groups = cancelling.map(async (item): Promise<LeftOut> => {
    const created_at = Date.parse(item.created_at ?? '')
    const cancelled = rows.filter((visit) => item.cancelled_appointments.items.some(({ id }) => id === visit.id))
    const cancelledAhead = cancelled.filter((visit) => ahead.includes(visit))
    const mayBeTheirs = (one: VisitNow, other: VisitNow) =>
      (samePhone(one.clientPhone, other.clientPhone) || sameEmail(one.clientEmail, other.clientEmail)) &&
      mayBeSamePerson(one.clientName, other.clientName)
    /** Of several cancelled visits, a client who books one again may know of that one only. */
    const hasNewTimes = (visit: VisitNow, isTold: boolean) => {
      // One of a family who books by themselves may not know of the visit of another.
      const isOfSeveral = visit.clientName?.includes(' or ')
      const since = ahead.filter(
        (other) =>
          isLive(other.status) &&
          Date.parse(other.createdAt ?? '') > created_at &&
          // Without the text, they book their other visits themselves as ever.
          (isTold || other.source === 'staff') &&
          mayBeTheirs(other, visit) &&
          (!isOfSeveral || other.clientName === visit.clientName),
      )
      // What the team books on a family's phone may be for any of them.
      const cancelledOnes = cancelledAhead.filter((one) => since.some((other) => mayBeTheirs(other, one)))
      return since.length > 0 && since.length >= cancelledOnes.length
    }
    const staying = await readStaying(item, ahead, cancelledAhead, lines)
    // Whoever sent the text couldn't read the numbers of some lines either, so it didn't go to these clients.
    const leftOutShut = (item.skipped_reasons.on_line_devices ?? 0) > 0
    const waiting = [...cancelledAhead, ...staying].filter(
      // Otherwise, whether they were told is seen only where their line's key is. Whoever is still booked wasn't.
      ({ phoneShut, status }) => !phoneShut || leftOutShut || (isLive(status) && !isWaiting(item)),
    )
    // What can't be read here is no reason to say that somebody wasn't told.
    const copies = await Promise.all(waiting.map((visit) => readCopy(item, visit).catch(() => 'said' as const)))
    // A text names one visit, though several of these may have the same phone.
    const getsText = ({ clientPhone, gaveUp }: VisitNow) => clientPhone !== null && !gaveUp
    const sharing = untoldBy(cancelled, getsText, item.body, zone).sharing.flat()
    /** By the time the text comes they may be on their way, or there. Perhaps somebody saw to them while it waited. */
    const isLate = ({ start }: VisitNow) =>
      start < (Date.parse(item.send_at ?? '') || created_at) + HOUR_MS && !doneIds.get().includes(waitingId(item))
    // No text is about a booking page's. One on the same phone was about the visit of somebody else in the family.
    const untold = waiting.filter(
      (visit, place) =>
        (staying.includes(visit) || !hasNewTimes(visit, copies[place] === 'said')) &&
        (isLate(visit) ||
          (!isWaiting(item) && (copies[place] !== 'said' || visit.kind === 'booking' || sharing.includes(visit)))),
    )
    // A text that was refused has a row of its own until somebody has dealt with it. That row names one visit of a phone, which
    // a family may share.
    const isListed = (visit: VisitNow) =>
      copies[waiting.indexOf(visit)] === 'refused' &&
      untold.filter(({ clientPhone }) => samePhone(clientPhone, visit.clientPhone)).length === 1
    return {
      // Others may turn out to be left out once it has gone out.
      ids: [isWaiting(item) ? waitingId(item) : item.id],
      line_id: item.line_id,
      body: groupTitle(item.moment, item.body),
      text: item.body ?? '',
      created_at,
      visits: untold
        .filter((visit) => !isListed(visit))
        .toSorted((one, other) => one.start - other.start)
        .map((visit) => ({
          id: visit.key,
          client: visit.clientName,
          phone: visit.clientPhone || null,
          otherWay: visit.clientEmail ?? `(${whyNoNumber(visit, lines)})`,
          hour: hourOf(visit),
          isCancelled: !isLive(visit.status),
        })),
      sentUntil: (Date.parse(item.finished_at ?? '') || created_at) + MINUTE_MS,
      aboutOtherDays: all.filter((other) => isAboutOtherDays(item, other, zone ?? undefined)).map(sentBetween),
    }
  })
  return { groups: await Promise.all(groups), paused }
}

/**
 * Visits of days that a group text cancelled, and of which it didn't tell the client, or perhaps told of another visit. Whoever
 * isn't called comes to a closed door.
 */
export function useLeftOut(knownLines: readonly KnownLine[]) {
  const lines = currentLines(knownLines)
  const {
    data: { groups, paused } = NONE,
    loading,
    failed,
    stale,
  } = useLoad({
    key: ['messages', 'groupTexts', 'leftOut', lines.map(({ id }) => id)],
    load: () => readLeftOut(lines),
    live: { pollMs: 5 * MINUTE_MS },
    freshMs: MINUTE_MS,
  })
  const done = useStore(doneIds, (ids) => ids)
  const phones = [...new Set(groups.flatMap(({ visits }) => visits.flatMap(({ phone }) => phone ?? [])))]
  const since = Math.min(...groups.map(({ created_at }) => created_at))
  const { lastContactAt, knows } = useLastContact(
    phones,
    since,
    // A text about something else leaves the client without these.
    { about: groups.map(({ text }) => text) },
  )
  const talks = useLastContact(phones, since, { about: [] })
  /** A talk before the text went out may have been the call that was to come before it. */
  const knowsOfIt = (phone: string, { created_at, sentUntil, aboutOtherDays }: LeftOut) => {
    const at = lastContactAt(phone)
    const isAboutIt = at > sentUntil && !aboutOtherDays.some(({ from, to }) => at >= from && at <= to)
    return isAboutIt || talks.lastContactAt(phone) > created_at
  }
  return {
    paused,
    groups: groups
      .filter(({ ids }) => ids.every((id) => !done.includes(id)))
      .map((group) => ({
        ...group,
        visits: group.visits.filter(
          ({ phone }) => !phone || (knows(phone) && talks.knows(phone) && !knowsOfIt(phone, group)),
        ),
      }))
      .filter(({ visits }) => visits.length > 0)
      .map((group) => ({ ...group, phones: group.visits.flatMap(({ phone }) => phone ?? []) })),
    loading,
    failed: failed || stale,
    markDone: (ids: readonly string[]) => doneIds.set((known) => [...known, ...ids]),
  }
}
