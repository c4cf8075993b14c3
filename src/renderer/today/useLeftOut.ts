import { useStore } from '#renderer/data/kept/createStore.ts'
import { storedValue } from '#renderer/data/kept/storedValue.ts'
import { readPracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { withPhonesNow } from '#renderer/data/visits/phonesNow.ts'
import { readVisits } from '#renderer/data/visits/readVisits.ts'
import { isLive, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { hasOwnHours, readBookingForms } from '#renderer/lines/hours/bookingForms.ts'
import { createBookableReader } from '#renderer/lines/hours/calendarSettings.ts'
import { groupTitle } from '#renderer/messages/group/groupTextWords.ts'
import { wasTold } from '#renderer/messages/group/useCancelledVisits.ts'
import { useLastContact } from '#renderer/messages/useLastContact.ts'
import { mayBeSamePerson } from '#shared/clients/nameSearch.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { currentLines, type KnownLine, type LineRecord } from '#shared/lines/lines.ts'
import { isAbsence, type BulkStatus, type BulkText } from '#shared/messages/bulkTexts.ts'
import type { UnreachedByText } from '#shared/messages/messages.ts'
import { isOpenOn, schedulingConfigFrom, type SchedulingConfig } from '#shared/schedule/booking.ts'
import { DAY_MS, dayOf, isDay, MINUTE_MS } from '#shared/time/day.ts'
import { textsIn } from '#shared/values/read.ts'

/** The ids of group texts. */
const doneIds = storedValue('kivo.today.leftOutDone', textsIn, { outlivesSignOut: true })

interface LeftOut extends UnreachedByText {
  /** Until then, what reached a phone may be the group text itself, to somebody else in the family. */
  sentUntil: number
}

interface Stopped {
  groups: LeftOut[]
  /** Nobody else gets these until somebody resumes them. */
  paused: BulkText[]
}

const NONE: Stopped = { groups: [], paused: [] }

/** One that somebody stopped on its way has cancelled all visits by then, and told only some of the clients. */
const STOPPED: readonly BulkStatus[] = ['done', 'cancelled']

/** What an older one said is over, unless it cancelled visits that are still ahead. */
const PAUSED_MS = 7 * DAY_MS

/** Nobody writes about visits further ahead. */
const LISTED_MS = 90 * DAY_MS

const startOf = ({ starts_at }: { starts_at: string | null }) => Date.parse(starts_at ?? '')

/** Whether a visit is with the clinician who had the cancelled ones, in a calendar or on a page that is closed by now. */
async function readWithWhoIsOut(cancelled: readonly ScheduleItem[], visits: readonly ScheduleItem[]) {
  const isClosed = ({ start }: ScheduleItem, config: SchedulingConfig) =>
    !isOpenOn(config, dayOf(start, config.timezone))
  const pages = visits.some(({ kind }) => kind === 'booking') ? await readBookingForms().catch(() => []) : []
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
    const isTheirs = cancelled.some((one) =>
      clinicianSub ? one.clinicianSub === clinicianSub : one.calendarId === calendarId,
    )
    return isTheirs && (!config || isClosed(visit, config))
  }
}

/**
 * Visits that are still booked on a day that a group text closed: it neither reaches nor cancels those of booking pages and
 * of lines that were removed.
 */
async function readStaying(
  { moment, audience, created_at, cancelled_appointments: { items } }: BulkText,
  ahead: readonly ScheduleItem[],
  cancelled: readonly ScheduleItem[],
  lines: readonly LineRecord[],
): Promise<ScheduleItem[]> {
  if (!isAbsence(moment)) return []
  const zone = (await readPracticeZone().catch(() => null)) ?? undefined
  const days = [audience?.from, audience?.to, ...items.map(({ starts_at }) => starts_at)]
    .flatMap((value) => (value ? (isDay(value) ? value : dayOf(Date.parse(value), zone)) : []))
    .sort()
  const isWithin = (day: string) => day >= (days[0] ?? day) && day <= (days.at(-1) ?? day)
  const staying = ahead.filter(
    ({ status, start, createdAt }) =>
      isLive(status) && isWithin(dayOf(start, zone)) && !(Date.parse(createdAt ?? '') > Date.parse(created_at ?? '')),
  )
  if (staying.length === 0) return []
  if (moment === 'clinician_out') return staying.filter(await readWithWhoIsOut(cancelled, staying))
  const readBookable = createBookableReader()
  const calendars = await Promise.all(lines.map(({ id }) => readBookable(id).catch(() => null)))
  // Where a calendar is open, perhaps only another one was closed.
  return staying.filter(({ start }) =>
    calendars.every(
      (calendar) => !calendar?.config || !isOpenOn(calendar.config, dayOf(start, calendar.config.timezone)),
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

  const ends = cancelling.flatMap(({ audience, cancelled_appointments: { items } }) => [
    Date.parse(audience?.to ?? ''),
    ...items.map(startOf),
  ])
  const last = Math.max(...ends.filter(Boolean))
  const { rows } = await readVisits(lines, { from: dayOf(now - DAY_MS), to: dayOf(last + DAY_MS) })
  const ahead = await withPhonesNow(rows.filter(({ start }) => start > now))
  const groups = cancelling.map(async (item): Promise<LeftOut> => {
    const created_at = Date.parse(item.created_at ?? '')
    const hasNewTime = ({ clientPhone, clientName }: ScheduleItem) =>
      ahead.some(
        ({ status, createdAt, ...visit }) =>
          isLive(status) &&
          Date.parse(createdAt ?? '') > created_at &&
          samePhone(visit.clientPhone, clientPhone) &&
          mayBeSamePerson(visit.clientName, clientName),
      )
    const cancelled = ahead.filter((visit) => item.cancelled_appointments.items.some(({ id }) => id === visit.id))
    const staying = await readStaying(item, ahead, cancelled, lines)
    const phonesOf = (visits: ScheduleItem[]) => [...new Set(visits.flatMap(({ clientPhone }) => clientPhone ?? []))]
    const onPages = staying.filter(({ kind }) => kind === 'booking')
    const others = staying.filter((visit) => !onPages.includes(visit))
    const waiting = [...cancelled.filter((visit) => !hasNewTime(visit)), ...others]
    // What can't be read here is no reason to say that somebody wasn't told.
    const told = await Promise.all(waiting.map((visit) => wasTold(item, visit).catch(() => true)))
    // No text is about these. One on the same phone was about the visit of somebody else in the family.
    const phones = phonesOf([...waiting.filter((_visit, place) => !told[place]), ...onPages])
    return {
      ids: [item.id],
      line_id: item.line_id,
      body: groupTitle(item.moment, item.body),
      created_at,
      phones,
      sentUntil: (Date.parse(item.finished_at ?? '') || created_at) + MINUTE_MS,
    }
  })
  return { groups: await Promise.all(groups), paused }
}

/** Clients of days that a group text cancelled, and whom it wasn't sent to. They come to a closed door if nobody calls them. */
export function useLeftOut(knownLines: readonly KnownLine[], refused: readonly string[]) {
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
  const phones = [...new Set(groups.flatMap((group) => group.phones))]
  const { lastContactAt, knows } = useLastContact(phones, Math.min(...groups.map(({ created_at }) => created_at)))
  return {
    paused,
    groups: groups
      .filter(({ ids }) => ids.every((id) => !done.includes(id)))
      .map((group): UnreachedByText => ({
        ...group,
        phones: group.phones.filter(
          (phone) => knows(phone) && lastContactAt(phone) <= group.sentUntil && !refused.includes(phone),
        ),
      }))
      .filter((group) => group.phones.length > 0),
    loading,
    failed: failed || stale,
    markDone: (ids: readonly string[]) => doneIds.set((known) => [...known, ...ids]),
  }
}
