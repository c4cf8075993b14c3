/*
 * Keeps the world's group texts and moves them from scheduled through sending to done, a small
 * batch for each call of sendNext. Progress is stored on the people: whoever is neither skipped
 * nor sent is still waiting, and batches, completion and counts all rest on that one test. If
 * asked for, the appointments are cancelled just before the first batch. groupTextAnswer works out
 * its figures, replies included, from the current state whenever it is called.
 */
import type { BulkStatus } from '#shared/messages/bulkTexts.ts'
import { fillPlaceholders } from '#shared/practice/placeholders.ts'
import { DAY_MS, formatDate, timeLabel } from '#shared/time/day.ts'
import { envelopes, phoneHash } from '#standin/envelopes.ts'
import { lineRecords } from '#standin/lines.ts'
import { sendText } from '#standin/messages.ts'
import { zoneOf } from '#standin/practice/practiceDetails.ts'
import { appointments } from '#standin/schedule/records.ts'
import { timestamp, type World } from '#standin/world.ts'

import type { Recipient } from './groupAudiences.ts'

/**
 * Holds per group text, not per line, and depends on sendNext being called once a second.
 */
const TEXTS_PER_SECOND = 5
/** A text that comes later than this is about something else. */
export const REPLY_WINDOW_MS = 3 * DAY_MS

export interface GroupText {
  id: string
  practiceId: string
  lineId: string
  senderId: string
  moment: unknown
  audience: Record<string, unknown>
  body: string
  status: BulkStatus
  createdAt: number
  /**
   * The earliest moment for the first batch; sendNext leaves a scheduled text alone until then.
   */
  sendAt: number
  finishedAt: number | null
  /** Set for a text sent at once: until then a cancel stops all of it. */
  undoUntil: number | null
  quietHoursDelayed: boolean
  /**
   * Null when no cancelling was asked for. Pending turns to done when sending starts, so a text
   * cancelled before that leaves the appointments booked.
   */
  cancelAppointments: 'pending' | 'done' | null
  /**
   * Includes the skipped people. The sent mark is what keeps a later batch from texting someone
   * again.
   */
  people: (Recipient & { sent?: true })[]
}

export const groupTexts = (world: World) => world.feature<GroupText[]>('groupTexts', () => [])

export function personalised(
  world: World,
  practiceId: string,
  body: string,
  { firstName, appointment }: Recipient,
): string {
  const practice = world.records.practices.find(({ id }) => id === practiceId)
  // Without an appointment, date and time are not handed to fillPlaceholders at all.
  const startsAt = appointment && Date.parse(appointment.starts_at)
  const zone = zoneOf(world, practiceId)
  return fillPlaceholders(body, {
    first_name: firstName ?? 'there',
    practice: practice?.displayName ?? '',
    booking_link: `https://book.example.com/${practice?.slug}`,
    ...(startsAt && { date: formatDate(startsAt, 'weekdayMonthDay', zone), time: timeLabel(startsAt, zone) }),
  })
}

export function skippedCounts(people: Recipient[]): Record<string, number> {
  const counts: Record<string, number> = {}
  for (const { skipped } of people) if (skipped) counts[skipped] = (counts[skipped] ?? 0) + 1
  return counts
}

export const appointmentsOf = (people: Recipient[]) => people.flatMap(({ appointment }) => appointment ?? [])
const waitingIn = ({ people }: GroupText) => people.filter(({ skipped, sent }) => !skipped && !sent)

/**
 * Covers the skipped people too: their appointments are cancelled even though they get no text.
 */
function cancelAppointments(world: World, group: GroupText): void {
  const ids = appointmentsOf(group.people).map(({ id }) => id)
  const cancelled = { status: 'cancelled', cancel_source: 'practice', cancelled_at: timestamp(world) }
  // Changes the shared schedule records in place, so these visits no longer count as booked when a
  // later audience is resolved.
  for (const appointment of appointments(world)) if (ids.includes(appointment.id)) Object.assign(appointment, cancelled)
  group.cancelAppointments = 'done'
}

/** One second's worth of sending. */
export function sendNext(world: World, group: GroupText): void {
  if (group.status === 'scheduled' && group.sendAt <= world.now()) group.status = 'sending'
  const line = lineRecords(world).find(({ id }) => id === group.lineId)
  // Cancelled, paused and finished texts stop here, which is how a change of status takes effect
  // between two batches.
  if (group.status !== 'sending' || !line) return
  // Runs once, since the state becomes done, and before the texts that tell people about it.
  if (group.cancelAppointments === 'pending') cancelAppointments(world, group)
  for (const person of waitingIn(group).slice(0, TEXTS_PER_SECOND)) {
    const body = personalised(world, group.practiceId, group.body, person)
    // The fallback only satisfies the type: resolveAudience marks a person without a phone as
    // skipped, so nobody waiting lacks one.
    sendText(world, line, { to: person.phone ?? '', body, senderId: group.senderId })
    person.sent = true
  }
  // Looks again after the batch is marked, so the last batch also finishes the text: 12 people
  // take three calls, with 5, 5 and 2 texts. With nobody waiting it finishes at once.
  if (waitingIn(group).length === 0) Object.assign(group, { status: 'done', finishedAt: world.now() })
}

function repliesTo(world: World, { lineId, sendAt, people }: GroupText): string[] {
  // The window includes its start but not its end: for a text sent on Monday at 09:00, a message
  // on Thursday at 09:00 is too late.
  const isReplyTime = (at: number) => at >= sendAt && at < sendAt + REPLY_WINDOW_MS
  const since = envelopes(world).filter((one) => one.line_id === lineId && isReplyTime(Date.parse(one.created_at)))
  const senders = new Set(since.map((one) => one.from_hash))
  // Envelopes carry only a hash of the sender, so the phones are hashed to compare. A person
  // counts once, however many messages came back.
  return people.flatMap(({ phone, sent }) => (sent && phone && senders.has(phoneHash(phone)) ? phoneHash(phone) : []))
}

const iso = (at: number | null) => (at === null ? null : new Date(at).toISOString())

/** A group text as the service shows it. */
export function groupTextAnswer(world: World, group: GroupText) {
  const { id, moment, audience, body, status, people } = group
  const sent = people.filter((person) => person.sent).length
  const waiting = waitingIn(group).length
  // Cancelling turns those still waiting into skipped ones. With 10 people, 5 sent, 2 skipped and
  // 3 waiting, the answer shows 2 skipped and 3 remaining while sending, but 5 skipped and 0
  // remaining once cancelled.
  const cancelled = status === 'cancelled' ? waiting : 0
  const replies = repliesTo(world, group)
  return {
    id,
    line_id: group.lineId,
    moment,
    audience,
    body,
    status,
    created_at: iso(group.createdAt),
    send_at: iso(group.sendAt),
    finished_at: iso(group.finishedAt),
    undo_until: iso(group.undoUntil),
    quiet_hours_delayed: group.quietHoursDelayed,
    paused_reason: status === 'paused' ? 'queue_unavailable' : null,
    counts: {
      total: people.length,
      sent,
      delivered: sent,
      failed: 0,
      skipped: people.length - sent - waiting + cancelled,
    },
    remaining: waiting - cancelled,
    skipped_reasons: { ...skippedCounts(people), cancelled },
    replies: replies.length,
    reply_conversation_ids: replies,
    cancel_appointments: group.cancelAppointments !== null,
    cancel_state: group.cancelAppointments,
    appointments_to_cancel: group.cancelAppointments ? appointmentsOf(people).length : 0,
    cancelled_appointments: group.cancelAppointments === 'done' ? appointmentsOf(people) : [],
  }
}
