/*
 * Lets a practice's admins preview, create, follow, cancel and resume group texts. Preview and
 * create both start from planOf, so they agree on who is reached and whether appointments may be
 * cancelled; preview only reports, while create enforces the rules and stores the group text.
 * Sending is separate from the requests: a timer started with the routes passes the stored texts
 * to sendNext every second. Cancel and resume merely change the status, which sendNext reads on
 * its next turn.
 */
import { randomUUID } from 'node:crypto'

import { inQuietHours } from '#shared/messages/bulkTexts.ts'
import { dayOf, MINUTE_MS } from '#shared/time/day.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import { adminsOnly, lineAnswer, lineRecords } from '#standin/lines.ts'
import { messagingSettingsOf } from '#standin/practice/messagingSettings.ts'
import { zoneOf } from '#standin/practice/practiceDetails.ts'
import { ok, refuse, type Answer, type Handler, type Routes } from '#standin/router.ts'
import type { World } from '#standin/world.ts'

import { APPOINTMENT_KINDS, resolveAudience, type Recipient } from './groupAudiences.ts'
import {
  appointmentsOf,
  groupTextAnswer,
  groupTexts,
  personalised,
  sendNext,
  skippedCounts,
  type GroupText,
} from './groupSending.ts'

const DAILY_LIMIT = 2000
const HEALTH_WORDS = /diagnos|medicat|prescri|depress|anxiety|symptom/i

function nextAllowed(world: World, practiceId: string, from: number): number {
  const { quiet_hours } = messagingSettingsOf(world, practiceId)
  let at = from
  // Steps to the next full minute: from 21:30:20 it adds 40 seconds, and from then on 60 at a
  // time. A moment outside quiet hours comes back unchanged, and the loop relies on quiet hours
  // that end at some point.
  while (inQuietHours(quiet_hours, zoneOf(world, practiceId), at)) at += MINUTE_MS - (at % MINUTE_MS)
  return at
}

/** News about today's appointments can't wait for the end of quiet hours. */
function isAboutToday(world: World, practiceId: string, people: Recipient[]): boolean {
  const timezone = zoneOf(world, practiceId)
  const days = appointmentsOf(people).map(({ starts_at }) => dayOf(Date.parse(starts_at), timezone))
  // The length test is needed because every is true for an empty list, which would exempt
  // audiences without appointments from quiet hours. One appointment on another day is enough to
  // lose the exception.
  return days.length > 0 && days.every((day) => day === dayOf(world.now(), timezone))
}

/** What a preview and a create have in common. */
function planOf(world: World, practiceId: string, given: unknown) {
  const request = recordOf(given)
  // A line of another practice is answered like one that doesn't exist.
  const line = lineRecords(world).find((one) => one.id === request.line_id && one.practiceId === practiceId)
  if (!line) return refuse(404, 'LINE_NOT_FOUND', {}, 'This line is gone.')
  if (!lineAnswer(world, line).sms_enabled) return refuse(409, 'SMS_NOT_ENABLED')
  const audience = resolveAudience(world, line, request.audience)
  if ('status' in audience) return audience
  const kind = textOf(audience.described.kind)
  // Takes both an audience made of appointments and a moment that explains why they are off; one
  // alone isn't enough.
  const cancelAllowed =
    APPOINTMENT_KINDS.includes(kind) && ['clinician_out', 'office_closed'].includes(textOf(request.moment))
  const sendable = audience.people.filter(({ skipped }) => !skipped)
  return { ...audience, request, line, kind, cancelAllowed, sendable, body: textOf(request.body) }
}

function preview(world: World, practiceId: string, given: unknown): Answer {
  const plan = planOf(world, practiceId, given)
  if ('status' in plan) return plan
  const { people, sendable, body, kind, cancelAllowed } = plan
  const { quiet_hours } = messagingSettingsOf(world, practiceId)
  const now = world.now()
  // Equals now outside quiet hours, so being later than now is what quiet_now means.
  const allowedAt = nextAllowed(world, practiceId, now)
  const extra = APPOINTMENT_KINDS.includes(kind)
    ? ['{date}', '{time}', '{booking_link}']
    : kind === 'waitlist'
      ? ['{booking_link}']
      : []
  // Those whose appointment would be cancelled without a text to tell them. Duplicates are left
  // out because their number was already judged at its first appearance.
  const withoutText = people.filter(({ skipped }) => skipped && skipped !== 'duplicates')
  return ok({
    total: people.length,
    sendable: sendable.length,
    skipped: skippedCounts(people),
    phi_warning: HEALTH_WORDS.test(body),
    daily_limit: DAILY_LIMIT,
    quiet_hours,
    timezone: zoneOf(world, practiceId),
    quiet_now: allowedAt > now,
    next_allowed_at: new Date(allowedAt).toISOString(),
    quiet_hours_exception: isAboutToday(world, practiceId, people),
    sample: body && sendable[0] ? personalised(world, practiceId, body, sendable[0]) : null,
    placeholders: ['{first_name}', '{practice}', ...extra],
    cancel_allowed: cancelAllowed,
    would_cancel: cancelAllowed ? appointmentsOf(people).length : null,
    cancel_without_text: cancelAllowed ? appointmentsOf(withoutText).length : 0,
  })
}

export function createGroupText(world: World, practiceId: string, senderId: string, given: unknown): Answer {
  const plan = planOf(world, practiceId, given)
  if ('status' in plan) return plan
  const { request, sendable, body } = plan
  if (!body) return refuse(422, 'INVALID_BODY')
  if (sendable.length === 0) return refuse(422, 'NO_RECIPIENTS')
  // Skipped people don't count towards the limit, and exactly 2000 sendable ones still pass.
  if (sendable.length > DAILY_LIMIT) return refuse(422, 'DAILY_LIMIT', {}, '')
  if (request.cancel_appointments && !plan.cancelAllowed) return refuse(422, 'CANCEL_NOT_ALLOWED')

  // A time that can't be parsed becomes null, and the text is then treated as one to send at once.
  const scheduledAt = Date.parse(textOf(request.send_at)) || null
  // Without a scheduled time, start_after_seconds sets the time to undo: 10 means that sending
  // starts 10 seconds from now at the earliest.
  const wantedAt = scheduledAt ?? world.now() + Number(request.start_after_seconds ?? 0) * 1000
  // With quiet hours from 21:00 to 08:00, a text wanted at 22:00 without a schedule waits until
  // 08:00, or goes at 22:00 if it is about today's appointments. The exception doesn't hold for a
  // scheduled time.
  const sendAt =
    !scheduledAt && isAboutToday(world, practiceId, plan.people) ? wantedAt : nextAllowed(world, practiceId, wantedAt)
  // A time that the sender chose is refused rather than moved, and the answer names the next one
  // allowed.
  if (scheduledAt && sendAt > scheduledAt)
    return { status: 422, body: { error: { code: 'QUIET_HOURS', next_allowed_at: new Date(sendAt).toISOString() } } }

  // The people are settled here, since sendNext doesn't resolve the audience again. The audience
  // field keeps only the description, not the numbers or ids that were handed in.
  const group: GroupText = {
    id: randomUUID(),
    practiceId,
    lineId: plan.line.id,
    senderId,
    moment: request.moment,
    audience: plan.described,
    body,
    status: 'scheduled',
    createdAt: world.now(),
    sendAt,
    finishedAt: null,
    undoUntil: scheduledAt ? null : wantedAt,
    quietHoursDelayed: sendAt > wantedAt,
    cancelAppointments: request.cancel_appointments ? 'pending' : null,
    people: plan.people,
  }
  // Added at the front, so the list shows the newest first.
  groupTexts(world).unshift(group)
  const bulk_text = groupTextAnswer(world, group)
  return {
    status: 201,
    body: { bulk_text, undo_until: bulk_text.undo_until, queued_for_quiet_hours: group.quietHoursDelayed },
  }
}

export function groupTextRoutes(world: World): Routes {
  // unref lets the process exit while the timer runs. Calling this function twice for one world
  // would start a second timer and double the sending pace.
  setInterval(() => groupTexts(world).forEach((group) => sendNext(world, group)), 1000).unref()
  const ofPractice = (practiceId: string) => groupTexts(world).filter((group) => group.practiceId === practiceId)

  /** Answers with the group text, unless `change` refuses. */
  const ofGroup = (change?: (group: GroupText) => Answer | void): Handler =>
    adminsOnly(world, ({ params }, { practiceId }) => {
      // Searching within the practice makes another practice's group text look like an unknown id.
      const group = ofPractice(practiceId).find(({ id }) => id === params.id)
      if (!group) return refuse(404, 'NOT_FOUND')
      // A change that goes through returns nothing, so the answer is built afterwards and shows
      // the new status.
      return change?.(group) ?? ok({ bulk_text: groupTextAnswer(world, group) })
    })

  return {
    'GET /bulk-texts': adminsOnly(world, (_request, { practiceId }) =>
      ok({ bulk_texts: ofPractice(practiceId).map((group) => groupTextAnswer(world, group)) }),
    ),
    'POST /bulk-texts/preview': adminsOnly(world, ({ body }, { practiceId }) => preview(world, practiceId, body)),
    'POST /bulk-texts': adminsOnly(world, ({ body }, { practiceId, person }) =>
      createGroupText(world, practiceId, person.sub, body),
    ),
    'GET /bulk-texts/:id': ofGroup(),
    'POST /bulk-texts/:id/cancel': ofGroup((group) => {
      if (group.status === 'done') return refuse(409, 'ALREADY_DONE')
      // Also works halfway through sending: texts already sent stay sent, and the people still
      // waiting are no longer served.
      group.status = 'cancelled'
    }),
    'POST /bulk-texts/:id/resume': ofGroup((group) => {
      if (group.status !== 'paused') return refuse(409, 'NOT_PAUSED')
      // Back to scheduled rather than straight to sending: sendNext starts it again once sendAt
      // has come, and passes over the people already marked as sent.
      group.status = 'scheduled'
    }),
  }
}
