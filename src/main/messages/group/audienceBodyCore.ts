import { setImmediate as nextTurn } from 'node:timers/promises'

import { quietly } from '#main/core/async/quietly.ts'
import type { NeededTimeZone } from '#main/core/settings/practiceTimeZone.ts'
import { dataOf, type ApiRequest, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { OpenSealed } from '#main/lines/feed/openSealed.ts'
import { fullName, type PersonRecord } from '#shared/clients/contacts.ts'
import { leaverOf, ownersByPhone, type PastOwner } from '#shared/clients/phoneOwners.ts'
import { isAbsence, type BulkTextAudience, type GroupMoment } from '#shared/messages/bulkTexts.ts'
import { ABOUT_VISITS } from '#shared/messages/moments.ts'
import { addDay, DAY_MS, isDay, MINUTE_MS } from '#shared/time/day.ts'
import { instantOf } from '#shared/time/wallClock.ts'
import { idOf, listOf, numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

const OPENED_PER_TURN = 100
/** Whoever waits for a visit that should have begun still has to hear of a delay or another room. */
const WAITING_MS = 30 * MINUTE_MS

export interface AudienceBodyDeps {
  request: ApiRequest
  openSealedForLine: OpenSealed['openSealedForLine']
  pastOwners: () => Promise<readonly PastOwner[]>
  /** The client for whom the team has booked that visit. */
  findByVisit: (visitId: string) => Promise<PersonRecord | null>
  /** Never rejects. */
  neededTimeZone: () => Promise<NeededTimeZone>
  now: () => number
}

/** Without this list, whoever booked by phone would be left out of the group text. */
export class AudienceUnreadError extends Error {
  override readonly name = 'AudienceUnreadError'
  readonly answer: ServiceAnswer

  constructor(answer: ServiceAnswer) {
    super('audience_unread')
    this.answer = answer
  }
}

/** Nobody knows when the practice's days begin. The message is for the person. */
export class NoTimeZoneError extends Error {
  override readonly name = 'NoTimeZoneError'
}

interface Span {
  from: string
  to: string
}

/** From the start of one of the practice's days to the end of another, as instants. */
function spanBetween(zone: string, from: string, to: string): Span | null {
  if (!isDay(from) || !isDay(to)) return null
  const midnight = (date: string) => instantOf({ date, time: '00:00' }, zone)
  return { from: new Date(midnight(from)).toISOString(), to: new Date(midnight(addDay(to)) - 1).toISOString() }
}

/** Both days wherever the practice is. Of the numbers found in a span, the server keeps those that it knows to belong. */
const spanAround = (from = '', to = from): Span | null =>
  isDay(from) && isDay(to) ? { from: `${from}T00:00:00Z`, to: `${addDay(to)}T23:59:59Z` } : null

const utcDay = (instant: string, shiftMs: number) => new Date(Date.parse(instant) + shiftMs).toISOString().slice(0, 10)

/**
 * Turns an audience into what the server receives; null when its days don't exist. The numbers of people who booked by
 * phone are sealed to a line, so they are opened here and sent along. The server keeps those that belong to the audience.
 */
export function createAudienceBody({ request, openSealedForLine, neededTimeZone, now, ...deps }: AudienceBodyDeps) {
  async function spanOf({ from, to }: { from: string; to: string }, moment: GroupMoment | undefined) {
    const clock = await neededTimeZone()
    if (!clock.ok) throw new NoTimeZoneError(clock.error)
    const span = spanBetween(clock.zone, from, to)
    const since = new Date(now() - (isAbsence(moment) ? 0 : WAITING_MS)).toISOString()
    return span && ABOUT_VISITS.includes(moment) && span.from < since && since < span.to
      ? { ...span, from: since }
      : span
  }

  async function openNumbers(rows: Record<string, unknown>[], onlyLine?: string | null) {
    const numbers = new Set<string>()
    const ownersOf = ownersByPhone(await deps.pastOwners())
    for (const [index, row] of rows.entries()) {
      if (index % OPENED_PER_TURN === OPENED_PER_TURN - 1) await nextTurn()
      const [lineId, ciphertext_b64] = [textOrNull(row.line_id), textOrNull(row.contact_sealed_b64)]
      if (!lineId || !ciphertext_b64 || (onlyLine && lineId !== onlyLine)) continue
      const contact = quietly(() => openSealedForLine(lineId, { ciphertext_b64 }, numberOrNull(row.key_version)))
      const { from_number, name } = recordOf(contact)
      const number = textOrNull(from_number)
      const givenAt = Date.parse(textOf(row.held_at ?? row.created_at))
      const visitor = await deps.findByVisit(idOf(row.hold_id) ?? '')
      const client = textOrNull(name) ?? (visitor && fullName(visitor))
      // Whoever has the number now isn't meant.
      if (number && !leaverOf(ownersOf(number), number, givenAt, client)) numbers.add(number)
    }
    return numbers.size > 0 ? { line_numbers: [...numbers] } : {}
  }

  /** A service without bookings, or a member who may not see them, has none to add. */
  async function rowsAt(path: string, field: string) {
    const answer = await request(path)
    if (answer.outcome === 'notSent' || answer.outcome === 'unknown') throw new AudienceUnreadError(answer)
    return listOf(recordOf(dataOf(answer))[field]).map(recordOf)
  }

  async function lineSealedNumbers(span: Span | null, lineId?: string | null) {
    if (!span) return {}
    const path = `/scheduling/bookings?sources=all&from=${utcDay(span.from, -DAY_MS)}&to=${utcDay(span.to, DAY_MS)}`
    const booked = (await rowsAt(path, 'bookings')).filter(({ status }) => status !== 'cancelled')
    return openNumbers(booked, lineId)
  }

  async function waitlistSealedNumbers(lineId?: string | null) {
    const waiting = (await rowsAt('/scheduling/waitlist', 'entries')).filter(({ status }) => status === 'waiting')
    return openNumbers(waiting, lineId)
  }

  return async function audienceBody(audience: BulkTextAudience, moment?: GroupMoment): Promise<object | null> {
    const { kind } = audience
    switch (kind) {
      case 'list':
      case 'numbers':
        return audience
      case 'group_visit':
        return { kind, session_id: audience.session_id, ...(await lineSealedNumbers(spanAround(audience.day))) }
      case 'appointment_ids':
        return { kind, ids: audience.ids, ...(await lineSealedNumbers(spanAround(audience.from, audience.to))) }
      case 'active_clients': {
        const daysAhead = (days: number) => new Date(now() + days * DAY_MS).toISOString()
        return {
          ...audience,
          ...(await lineSealedNumbers({ from: daysAhead(-31 * audience.months), to: daysAhead(180) })),
        }
      }
      case 'waitlist': {
        const { line_id, form_id } = audience
        return { kind, ...(line_id ? { line_id } : form_id && { form_id }), ...(await waitlistSealedNumbers(line_id)) }
      }
      case 'clinician_day': {
        const span = await spanOf(audience, moment)
        return span && { ...audience, ...span, ...(await lineSealedNumbers(span)) }
      }
      case 'appointments': {
        const { line_id } = audience
        const span = await spanOf(audience, moment)
        return span && { kind, ...span, ...(line_id && { line_id }), ...(await lineSealedNumbers(span, line_id)) }
      }
    }
  }
}
