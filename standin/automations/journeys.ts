// The new-client journey: answers an inquiry at once, and passes it to a person when it stalls.
import { randomUUID } from 'node:crypto'

import { isRecordObject, recordOf, textOf, textOrNull } from '#shared/values/read.ts'
import { hostedForms } from '#standin/forms/formRecords.ts'
import { adminsOnly } from '#standin/lines.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import { membershipOf, signedIn, timestamp, type World } from '#standin/world.ts'

import type { Contact } from './flows.ts'

interface Settings {
  enabled: boolean
  booking_form_id: string | null
  reply_subject: string
  reply_body: string
  assignee_sub: string | null
  updated_at: string | null
}

/**
 * A journey starts as 'replied' or 'waiting', moves from 'replied' to 'waiting' when it stalls,
 * and finishes as 'ended'. `since` is the time it started or last stalled. Ending leaves it
 * unchanged.
 */
interface Journey {
  journey_id: string
  practiceId: string
  submission_id: string
  form_id: string
  state: 'replied' | 'waiting' | 'ended'
  reason: 'not_booked' | 'no_email' | 'reply_failed'
  since: string
}

/**
 * Ended journeys stay in this list, so readers have to filter by state.
 */
export const journeys = (world: World) => world.feature<Journey[]>('journeys', () => [])
const allSettings = (world: World) => world.feature<Record<string, Settings>>('journeySettings', () => ({}))

/** The built-in messages switch the journey on and off, too. */
export const journeySettings = (world: World, practiceId: string): Settings =>
  (allSettings(world)[practiceId] ??= {
    enabled: false,
    booking_form_id: null,
    reply_subject: '',
    reply_body: '',
    assignee_sub: null,
    updated_at: null,
  })

export function startJourney(
  world: World,
  { contact, ...submission }: { practiceId: string; submission_id: string; form_id: string; contact: Contact },
): void {
  const isInquiry = hostedForms(world).some((form) => form.form_id === submission.form_id && form.new_client_inquiry)
  // Looking up the settings stores the defaults for a practice that has none. Those are switched
  // off, so no journey starts until an admin enables it.
  if (!isInquiry || !journeySettings(world, submission.practiceId).enabled) return
  // Without an email there is nobody to reply to, so the inquiry goes straight to a person as
  // 'waiting'. The contact itself was split off above and isn't stored with the journey.
  journeys(world).push({
    ...submission,
    journey_id: `journey_${randomUUID()}`,
    state: contact.email ? 'replied' : 'waiting',
    reason: contact.email ? 'not_booked' : 'no_email',
    since: timestamp(world),
  })
}

/** Plays the hours that pass without a booking. */
export function stallJourney(world: World, practiceId: string): boolean {
  // New journeys are appended, so this picks the practice's newest one still in 'replied'. One
  // call stalls one journey at most.
  const journey = journeys(world).findLast((one) => one.practiceId === practiceId && one.state === 'replied')
  // `since` restarts here, so the waiting list shows when the inquiry stalled and not when it came
  // in.
  if (journey) Object.assign(journey, { state: 'waiting', reason: 'not_booked', since: timestamp(world) })
  return !!journey
}

export function journeyRoutes(world: World): Routes {
  // Returns the first refusal, or null when the settings can be stored. The booking page matters
  // only when the journey is enabled.
  function problemOf(practiceId: string, { enabled, booking_form_id, assignee_sub }: Settings) {
    const page = hostedForms(world).find((form) => form.practiceId === practiceId && form.form_id === booking_form_id)
    // Whatever became of the booking page, the journey can be switched off.
    if (enabled && !booking_form_id) return refuse(422, 'BOOKING_PAGE_REQUIRED')
    // Also covers a form of another practice, because the lookup is limited to this one.
    if (enabled && !page) return refuse(422, 'INVALID_BOOKING_PAGE')
    if (enabled && !page?.is_enabled) return refuse(422, 'BOOKING_PAGE_UNAVAILABLE')
    // Checked even when the journey is switched off. A null assignee is fine and leaves the
    // inquiries to the owner.
    if (assignee_sub && !membershipOf(world, practiceId, assignee_sub)) return refuse(422, 'INVALID_ASSIGNEE')
    return null
  }
  // The waiting time is a fixed figure added to the answer. It isn't part of the stored settings.
  const shown = (settings: Settings) => ok({ settings: { ...settings, waiting_after_business_hours: 2 } })

  return {
    'GET /client-journey/settings': signedIn(world, (_request, { practiceId }) =>
      shown(journeySettings(world, practiceId)),
    ),
    'PUT /client-journey/settings': adminsOnly(world, ({ body }, { practiceId }) => {
      // Destructuring a null body would throw, so anything that isn't an object is refused first.
      if (!isRecordObject(body)) return refuse(422, 'VALIDATION_ERROR')
      const { enabled, booking_form_id, reply_subject, reply_body, assignee_sub } = body as unknown as Settings
      // The stored settings are replaced as a whole, not merged, so a client has to send each
      // field that it wants to keep.
      const settings = {
        enabled,
        booking_form_id,
        reply_subject,
        reply_body,
        assignee_sub,
        updated_at: timestamp(world),
      }
      // Runs before the assignment below, so a refused request leaves the old settings in force.
      const problem = problemOf(practiceId, settings)
      if (problem) return problem
      allSettings(world)[practiceId] = settings
      return ok({ ...settings, waiting_after_business_hours: 2 })
    }),
    'POST /client-journey/test': adminsOnly(world, ({ body }, { person }) =>
      textOrNull(recordOf(body).reply_subject)?.includes('{first_name}')
        ? refuse(422, 'VALIDATION_ERROR')
        : ok({ ok: true, to: person.email }),
    ),
    'GET /client-journey/waiting': signedIn(world, (_request, { practiceId, person }) => {
      const chosen = journeySettings(world, practiceId).assignee_sub
      // Whoever has left hands their inquiries back to the owner.
      const assignee_sub = chosen && membershipOf(world, practiceId, chosen) ? chosen : null
      // With a valid assignee, that person alone sees the items, and even the owner gets an empty
      // list. With none, only the owner sees them.
      const isMine = assignee_sub
        ? assignee_sub === person.sub
        : membershipOf(world, practiceId, person.sub)?.role === 'owner'
      const waiting = journeys(world).filter((one) => one.practiceId === practiceId && one.state === 'waiting')
      // Others get an empty list rather than a refusal. `assignee_sub` is null in the items when
      // they have fallen back to the owner.
      return ok({
        items: (isMine ? waiting : []).map(({ practiceId: _practice, state: _state, ...item }) => ({
          ...item,
          assignee_sub,
        })),
      })
    }),
    'POST /client-journey/:id/done': signedIn(world, ({ params }, { practiceId }) => {
      const journey = journeys(world).find((one) => one.practiceId === practiceId && one.journey_id === params.id)
      if (!journey) return refuse(404, 'NOT_FOUND')
      // Nothing is removed, so marking the same journey done again also succeeds.
      journey.state = 'ended'
      return ok()
    }),
    'POST /client-journey/submissions/:id/status': signedIn(world, ({ params, body }, { practiceId }) => {
      // The pattern is anchored, so only exactly 'done' or 'spam' passes. Both end the journey
      // alike.
      if (!/^(done|spam)$/.test(textOf(recordOf(body).status))) return refuse(422, 'VALIDATION_ERROR')
      // Matches journeys in any state, so repeating the call still answers ok. Not found means
      // that the submission has no journey in this practice.
      const told = journeys(world).filter((one) => one.practiceId === practiceId && one.submission_id === params.id)
      for (const journey of told) journey.state = 'ended'
      return told.length > 0 ? ok() : refuse(404, 'NOT_FOUND')
    }),
  }
}
