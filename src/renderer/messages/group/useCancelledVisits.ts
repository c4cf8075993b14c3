import { readPracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { phoneAt, withPhonesNow, type VisitNow } from '#renderer/data/visits/phonesNow.ts'
import { readVisits } from '#renderer/data/visits/readVisits.ts'
import { bookedAt, isLive } from '#renderer/data/visits/scheduleItems.ts'
import { untoldBy } from '#shared/clients/clientReach.ts'
import { mayBeSamePerson } from '#shared/clients/nameSearch.ts'
import { formatPhone, samePhone } from '#shared/clients/phone.ts'
import { currentLines, type KnownLine, type LineRecord } from '#shared/lines/lines.ts'
import type { BulkText } from '#shared/messages/bulkTexts.ts'
import { conversationId, SAID } from '#shared/messages/messages.ts'
import { DAY_MS, dayOf, MINUTE_MS } from '#shared/time/day.ts'
import { dots, fold } from '#shared/values/words.ts'

import { readCalendars, readHourWords, whyNoNumber } from './visitCalendars.ts'

const DAYS_AHEAD = 90

export interface CancelledVisit {
  id: string
  client: string
  /** What is still to be done for the client. */
  standing: string
}

/** A colleague may text the same client about something else while a group text goes out. */
function isCopyOf(groupText: string | null, body: string | null): boolean {
  if (!groupText || !body) return true
  const own = fold(groupText.replaceAll(/\{\w+\}/g, ''))
    .trim()
    .split(/\s+/)
  const said = fold(body).split(/\s+/)
  return own.filter((word) => said.includes(word)).length >= own.length / 2
}

/** When the copies of a group text were sent. */
export const sentBetween = ({ created_at, send_at, finished_at }: BulkText) => ({
  from: Date.parse(send_at ?? created_at ?? '') - MINUTE_MS,
  to: (Date.parse(finished_at ?? '') || Date.now()) + MINUTE_MS,
})

/** What became of the client's copy of the group text, as the line's own texts tell; null without one. */
export async function readCopy(item: BulkText, visit: VisitNow): Promise<'said' | 'refused' | null> {
  const { line_id, body: groupText, created_at } = item
  const phone = phoneAt(visit, Date.parse(created_at ?? ''))
  if (!phone) return null
  const { from, to } = sentBetween(item)
  const texts = await window.kivo.messages.listDecrypted(conversationId(line_id, phone), { withoutFiles: true })
  const copies = texts.filter(
    ({ direction, automatic, created_at: at, body }) =>
      direction === 'outbound' && !automatic && at >= from && at <= to && isCopyOf(groupText, body),
  )
  if (copies.some(({ status }) => SAID.includes(status))) return 'said'
  return copies.some(({ status }) => status === 'rejected') ? 'refused' : null
}

async function readCancelled(item: BulkText, lines: readonly LineRecord[]): Promise<CancelledVisit[]> {
  const { items } = item.cancelled_appointments
  const days = items.flatMap(({ starts_at }) => Date.parse(starts_at ?? '') || [])
  const now = Date.now()
  const range = {
    from: dayOf(Math.min(now, ...days) - DAY_MS),
    to: dayOf(Math.max(now, ...days) + DAYS_AHEAD * DAY_MS),
  }
  const rows = await withPhonesNow((await readVisits(lines, range)).rows)
  const hourOf = await readHourWords(await readCalendars(rows, lines))
  /** New times of a family that shares a phone. Each is for one of them. */
  const taken = new Set<VisitNow>()
  /**
   * A family may share the phone. An earlier visit, or one that may be for another of them, counts only if it was booked since
   * the group text.
   */
  function nextOf({ start, clientPhone, clientName }: VisitNow): VisitNow | undefined {
    const next = rows
      .filter(
        (one) =>
          !taken.has(one) &&
          isLive(one.status) &&
          one.start > now &&
          ((one.start > start && !`${clientName} ${one.clientName}`.includes(' or ')) ||
            bookedAt(one) > Date.parse(item.created_at ?? '')) &&
          samePhone(one.clientPhone, clientPhone) &&
          mayBeSamePerson(one.clientName, clientName),
      )
      .toSorted((one, other) => one.start - other.start)[0]
    if (next && `${clientName} ${next.clientName}`.includes(' or ')) taken.add(next)
    return next
  }

  const cancelled = rows.filter((row) => items.some(({ id }) => id === row.id))
  const zone = await readPracticeZone().catch(() => null)
  const getsText = ({ clientPhone, gaveUp }: VisitNow) => clientPhone !== null && !gaveUp
  const sharing = untoldBy(cancelled, getsText, item.body, zone).sharing.flat()

  async function standingOf(visit: VisitNow): Promise<string> {
    const { clientPhone: phone } = visit
    const next = nextOf(visit)
    const then = next ? `Booked for ${hourOf(next)}` : 'Needs a new time'
    const isTold = await readCopy(item, visit).then(
      (copy) => copy === 'said',
      () => null,
    )
    if (isTold === null) return dots('Kivo couldn’t check whether they know', then)
    if (!isTold)
      return dots(phone ? `Not told: call ${formatPhone(phone)}` : `Not told: ${whyNoNumber(visit, lines)}`, then)
    return dots(sharing.includes(visit) && `Perhaps told of another visit: call ${formatPhone(phone)}`, then)
  }

  return Promise.all(
    items.map(async ({ id, starts_at, client_name }) => {
      const visit = rows.find((row) => row.id === id)
      const start = Date.parse(starts_at ?? '')
      const who = client_name ?? visit?.clientName ?? (formatPhone(visit?.clientPhone) || 'Client')
      const client = dots(who, hourOf(visit ?? { start, calendarId: '' }))
      return { id, client, standing: visit ? await standingOf(visit) : 'Look in Schedule' }
    }),
  )
}

/** The visits that a group text cancelled, with whom somebody still has to call. */
export function useCancelledVisits(item: BulkText, lines: readonly KnownLine[]) {
  const current = currentLines(lines)
  return useLoad({
    key: [
      'messages',
      'cancelledVisits',
      item.id,
      item.status,
      item.cancelled_appointments,
      current.map(({ id }) => id),
    ],
    load: () => readCancelled(item, current),
    enabled: item.cancelled_appointments.items.length > 0,
    live: { signals: ['sms'] },
  })
}
