/*
 * Adds the unusual records that a practice collects: failed texts, calls of each outcome, forms
 * that were deleted after use, calendars without hours, payments that went wrong and records with
 * missing or unknown fields. `addOddRecords` runs one function for each of these subjects, and
 * they share nothing but the world they write to. Most of them go through the same helpers that
 * ordinary records use, and then alter or remove what was stored. The order inside a function
 * therefore matters more than the order between them.
 */
import type { ContactPayload } from '#shared/clients/contacts.ts'
import type { FormElement } from '#shared/formspec/formSpec.ts'
import { listOf, recordOf } from '#shared/values/read.ts'
import { addFlow } from '#standin/automations/flows.ts'
import { journeySettings } from '#standin/automations/journeys.ts'
import { logCall } from '#standin/calls/history/callLogs.ts'
import { savePerson } from '#standin/contacts/people.ts'
import { demoForm } from '#standin/demo/demoForms.ts'
import { CLIENTS, DAY, DEMO, HOUR, minutesAgo, SENDERS, worldAgo } from '#standin/demo/demoPractice.ts'
import { DEMO_HOURS } from '#standin/demo/linesDemo.ts'
import { addEnvelope, sealedToLine } from '#standin/envelopes.ts'
import { addForm, hostedForms } from '#standin/forms/formRecords.ts'
import { addBundle, bundles } from '#standin/forms/packets.ts'
import { playSubmission } from '#standin/forms/playSubmission.ts'
import { assign } from '#standin/forms/sends.ts'
import { rememberAsShown } from '#standin/forms/submissions.ts'
import { controlRecords } from '#standin/lineControls.ts'
import { textFromClient } from '#standin/messages.ts'
import { addRequest, change, pay } from '#standin/payments/requestRecords.ts'
import { bookOnPage } from '#standin/schedule/bookingPages.ts'
import { enableBooking } from '#standin/schedule/calendars.ts'
import { appointments, book, lineById } from '#standin/schedule/records.ts'
import type { World } from '#standin/world.ts'

const { practiceId, frontDesk, ownersLine, owner } = DEMO
const { maya, jordan, priya, theo, noah } = CLIENTS

/** The last one is of a newer service. */
const OUTCOMES = {
  inbound: `answered missed no_answer voicemail forwarded screened_out screening ai_handled intake_completed
    crisis_escalated crisis_988 ringing failed transferred_to_kiosk`,
  outbound: 'answered no_answer busy failed',
}

function texts(world: World): void {
  // Each sender's text is a minute older than the one before: 30, 31, 32 minutes ago and so on.
  for (const [place, from] of SENDERS.entries())
    textFromClient(world, frontDesk, { from, body: 'Your refill is ready.', created_at: minutesAgo(world, 30 + place) })
  // The direction is given twice, in the open `meta` and in the sealed content, and the two have
  // to agree.
  addEnvelope(world, frontDesk, {
    type: 'sms_message',
    created_at: minutesAgo(world, 40),
    meta: { direction: 'outbound', delivery_status: 'failed' },
    ...sealedToLine(world, frontDesk, { direction: 'outbound', to_number: theo.phone, body: 'See you at 4.' }),
  })
}

function calls(world: World): void {
  for (const direction of ['inbound', 'outbound'] as const)
    for (const [place, outcome] of OUTCOMES[direction].split(/\s+/).entries())
      logCall(world, frontDesk, {
        direction,
        outcome,
        // One number was withheld.
        phone: outcome === 'missed' ? '' : priya.phone,
        at: minutesAgo(world, 2 * HOUR + place * 7),
      })
}

/** Each was answered, sent, booked or named somewhere before it was deleted. */
function deletedForms(world: World): void {
  const question = (id: string, label: string): FormElement => ({ id, type: 'text', label })
  const intake = demoForm(world, 'new-client-intake')
  // The extra question is in the list only while `rememberAsShown` runs. The submission then
  // passes on what that returned, with an answer to `pets`, a question that the list has lost
  // again. This needs `elements` to be the form's own array; with a copy, the question would never
  // reach the form.
  const elements = listOf(recordOf(intake.config?.form_spec).elements)
  elements.push(question('pets', 'Do you have pets?'))
  const shown = rememberAsShown(world, intake.form_id)
  elements.pop()
  playSubmission(world, intake.form_id, { name: 'Ada Brook', pets: 'Two cats' }, { shown })

  // The clone keeps the two forms apart: without it they would share one nested spec, and a change
  // to either would show in both.
  const page = addForm(world, practiceId, {
    name: 'Old first visit',
    form_spec: structuredClone(demoForm(world, 'free-consultation').config?.form_spec),
  })
  const { form_id } = page
  const item = (id: string, order_index: number) => ({ form_id: id, required: true, order_index })
  // This bundle stays when the form goes, so its first item names a form that is no longer listed.
  // The packet below is the reverse case: its form stays and the bundle itself goes.
  addBundle(world, { practiceId, name: 'With an old form', items: [item(form_id, 0), item(intake.form_id, 1)] })
  const packet = addBundle(world, { practiceId, name: 'Old packet', items: [item(intake.form_id, 0)] })
  // A negative age lies ahead, so the deadline is five days from now, or six days after the packet
  // was assigned.
  assign(worldAgo(world, DAY), {
    practiceId,
    bundle_id: packet.bundle_id,
    bundle_name: packet.name,
    items: packet.items,
    recipient_name: noah.name,
    recipient_email: noah.email,
    recipient_phone: noah.phone,
    deadline_at: minutesAgo(world, -5 * DAY),
  })
  addFlow(world, {
    practiceId,
    name: 'Answers an old form',
    trigger_form_id: form_id,
    steps: [{ type: 'action.tag', data: { tag: 'Old' } }],
  })
  playSubmission(world, form_id, { name: 'Bo Finch' })
  // `HOUR` counts minutes while `world.now()` counts milliseconds, hence the factor: the visit is
  // 26 hours ahead.
  bookOnPage(world, page, world.now() + 26 * HOUR * 60_000, { name: 'Bo Finch', phone: '+15035550141' })
  journeySettings(world, practiceId).booking_form_id = form_id
  // The removals come last, once the form and the packet have been used. Both must still be in
  // their lists here: `indexOf` gives -1 for a missing entry, and `splice(-1, 1)` would take out
  // the last one instead.
  hostedForms(world).splice(hostedForms(world).indexOf(page), 1)
  bundles(world).splice(bundles(world).indexOf(packet), 1)
}

/** One follows the practice's hours, one has none. The booking pages have their own. */
function calendars(world: World): void {
  // The hours are stored under the id of the practice, and the front desk is then pointed at them
  // through `hours_source`.
  controlRecords(world).hours[practiceId] = DEMO_HOURS
  const line = lineById(world, frontDesk)
  if (line) line.fields = { ...line.fields, hours_source: 'practice' }
  const owners = lineById(world, ownersLine)
  if (owners) enableBooking(owners, { weekly_hours: [] })
}

function payments(world: World): void {
  const items = [{ service_id: null, label: 'Therapy session', amount_cents: 15_000, qty: 1, tip_allowed: false }]
  const dispute = { status: 'needs_response', dashboard_url: 'https://dashboard.stripe.com/disputes/1' }
  const states = [
    { status: 'refunded', refunded_cents: 15_000 },
    { status: 'partly_refunded', refunded_cents: 5000 },
    { status: 'refund_pending' },
    { status: 'refund_failed' },
    { status: 'inquiry', dispute },
    { status: 'disputed', dispute },
    { status: 'dispute_lost', dispute: { ...dispute, status: 'lost' } },
    { status: 'held_by_bank' },
  ]
  // Each request lives through the same three days: asked for three days ago, paid two days ago,
  // changed yesterday. The whole state is handed to `change`, so the refunded cents or the dispute
  // arrive together with the status. `partly_refunded`, for one, has 5000 of 15,000 cents given
  // back, which leaves 10,000.
  for (const state of states) {
    const stored = addRequest(worldAgo(world, 3 * DAY), practiceId, { items, channel: 'text', recipient: maya.phone })
    pay(worldAgo(world, 2 * DAY), stored)
    change(worldAgo(world, DAY), stored, state.status, state)
  }
}

/** As an older service leaves fields out, and a newer one sends more. */
function otherVersions(world: World): void {
  const more = { from_a_newer_service: { nested: [1, null] } }
  // The cast through `unknown` switches off the check against `ContactPayload`, so the compiler
  // won't point here when that type changes.
  savePerson(world, practiceId, { v: 1, first_name: 'Ada', last_name: 'Brook', ...more } as unknown as ContactPayload)
  addEnvelope(world, frontDesk, {
    type: 'sms_message',
    ...sealedToLine(world, frontDesk, { direction: 'inbound', from_number: jordan.phone, ...more }),
  })
  // This call has no sealed content at all, while the next envelope has some but is of an unknown
  // type.
  addEnvelope(world, frontDesk, { type: 'call_log', ...more })
  addEnvelope(world, frontDesk, { type: 'of_a_newer_service', ...sealedToLine(world, frontDesk, more) })

  const start = new Date(world.now() + 3 * HOUR * 60_000).toISOString()
  const visit = book(
    world,
    frontDesk,
    start,
    { name: '', from_number: jordan.phone },
    { clinician_sub: owner, ...more },
  )
  // `book` is given a clinician and the field is deleted afterwards, from the stored record and
  // not from the returned visit.
  const stored = appointments(world).find(({ id }) => id === visit.id)
  if (stored) for (const field of ['source', 'created_at', 'updated_at', 'clinician_sub']) delete stored[field]
  addForm(world, practiceId, { name: 'Of an older service', form_spec: { elements: [] }, theme_spec: null, ...more })
}

/**
 * What stands in some practices and would change the counts in every test: refusals, deletions, calls of each outcome,
 * and records of other versions of the service. The demo practice must have its records already.
 */
export function addOddRecords(world: World): void {
  for (const add of [texts, calls, deletedForms, calendars, payments, otherVersions]) add(world)
}
