// Forms that were sent to clients ("intake assignments"), and the emails that the service writes about them.
import { randomUUID } from 'node:crypto'

import { recordOf, textOf, textOrNull } from '#shared/values/read.ts'
import { adminsOnly } from '#standin/lines.ts'
import { ok, refuse, type Answer, type Request, type Routes } from '#standin/router.ts'
import { signedIn, timestamp, type Caller, type World } from '#standin/world.ts'

import { hostedForms } from './formRecords.ts'
import { bundles, formsRefusal } from './packets.ts'
import { inboxEnvelopes, type PacketFacts } from './submissions.ts'

/**
 * One send of a packet or a single form to one client. How far the client got isn't stored here;
 * `progressOf` works it out from the delivered submissions.
 */
export interface Assignment {
  assignment_id: string
  practiceId: string
  /** Null for a form that was sent on its own. */
  bundle_id: string | null
  /**
   * The name as it was when the send was made. Renaming the packet later doesn't change it.
   */
  bundle_name: string
  recipient_name: string
  recipient_email: string
  recipient_phone: string | null
  /**
   * The link is built from this and found by it, so replacing it makes the earlier link stop
   * working. That happens when the email address changes and when a send is reactivated.
   */
  access_token: string
  /** Set once the link is off. Until the service's sweep, an overdue send is still open. */
  ended: 'revoked' | 'expired' | null
  deadline_at: string
  sent_at: string
  reminders_sent: { sent_at: string; type: 'auto' | 'manual'; days_before_deadline: number | null }[]
  items: { form_id: string; required: boolean }[]
}

/** Oldest first. */
export const assignments = (world: World) => world.feature<Assignment[]>('assignments', () => [])
/**
 * The emails written so far, as recipient and path. Entries are added and never altered here, so
 * an address change leaves earlier ones with the old path.
 */
export const invitations = (world: World) => world.feature<{ to: string; path: string }[]>('invitations', () => [])

export const intakePath = ({ access_token }: Assignment) => `/intake/${access_token}`
const invite = (world: World, send: Assignment) =>
  invitations(world).push({ to: send.recipient_email, path: intakePath(send) })
const formName = (world: World, formId: string) => hostedForms(world).find((one) => one.form_id === formId)?.name ?? ''

type NewAssignment = Pick<
  Assignment,
  'practiceId' | 'bundle_id' | 'bundle_name' | 'recipient_name' | 'recipient_email' | 'deadline_at' | 'items'
>

/**
 * Stores a send and writes its invitation at once. The clone gives the send its own item objects,
 * since a packet's items would otherwise be shared with the packet. Values in `given` win over the
 * defaults, because they are spread last.
 */
export function assign(world: World, given: NewAssignment & Partial<Assignment>): Assignment {
  const send: Assignment = {
    assignment_id: `send_${randomUUID()}`,
    recipient_phone: null,
    access_token: randomUUID(),
    ended: null,
    sent_at: timestamp(world),
    reminders_sent: [],
    ...structuredClone(given),
  }
  assignments(world).push(send)
  invite(world, send)
  return send
}

/** What marks a submission as the answer to one form of a send. */
export const packetFactsOf = (send: Assignment, formId: string): PacketFacts => ({
  bundle_id: send.bundle_id ?? '',
  bundle_session_id: send.assignment_id,
  bundle_item_index: send.items.findIndex(({ form_id }) => form_id === formId),
  bundle_items_total: send.items.length,
  bundle_title: send.bundle_name,
})

/** How far the client got, read from the submissions that name the send. */
export function progressOf(world: World, send: Assignment) {
  // One submission leaves an envelope for each recipient it was sealed to, so several matches for
  // one form are normal.
  const answers = inboxEnvelopes(world).filter(({ meta }) => meta.bundle_session_id === send.assignment_id)
  const items = send.items.map(({ form_id, required }, order_index) => {
    // Envelopes are kept oldest first, so if a client answers a form twice, the first submission
    // is the one reported.
    const answer = answers.find(({ meta }) => meta.form_id === form_id)
    return {
      form_id,
      form_name: formName(world, form_id),
      required,
      order_index,
      status: answer ? 'submitted' : 'pending',
      submission_id: answer?.meta.submission_id ?? null,
      submitted_at: answer?.created_at ?? null,
    }
  })
  const done = items.filter(({ submitted_at }) => submitted_at)
  // Optional forms don't hold a send back: with A required and answered and B optional and
  // untouched, it is completed with 1 of 2 items done. At least one answer is needed, or a send
  // with nothing but optional forms would be completed before the client began.
  const completed = done.length > 0 && items.every(({ required, submitted_at }) => submitted_at || !required)
  // Completion outranks `ended`, so a finished send stays completed even if it is marked as ended.
  // `completed_at` is the time of the newest answer, so an optional form handed in afterwards
  // moves it.
  return {
    items,
    items_total: items.length,
    items_completed: done.length,
    status: completed ? 'completed' : (send.ended ?? (done.length > 0 ? 'in_progress' : 'sent')),
    completed_at: completed ? answers.at(-1)?.created_at : null,
  }
}

/**
 * Reads and checks the recipient in one go. The recipient comes back even when it is invalid, so
 * callers must look at `refusal` before they use it.
 */
function recipientIn(body: unknown) {
  const given = recordOf(body)
  const recipient = {
    recipient_name: textOf(given.recipient_name),
    recipient_email: textOf(given.recipient_email),
    recipient_phone: textOrNull(given.recipient_phone),
  }
  // Each failed check leaves its field's name and each passed one leaves false, which the filter
  // removes, so the refusal names all bad fields together. A phone number may be absent; otherwise
  // it is +1 and exactly ten digits.
  const fields = [
    !/^.{1,200}$/.test(recipient.recipient_name) && 'recipient_name',
    !/^[\w.+'-]+@[\w-]+(\.[\w-]+)+$/.test(recipient.recipient_email) && 'recipient_email',
    !/^(\+1\d{10})?$/.test(recipient.recipient_phone ?? '') && 'recipient_phone',
  ].filter(Boolean)
  return { recipient, refusal: fields.length > 0 ? refuse(400, 'INVALID_BODY', { fields }) : null }
}

export function sendRoutes(world: World): Routes {
  const ofSend = (handler: (send: Assignment, request: Request) => Answer) => (request: Request, caller: Caller) => {
    const send = assignments(world).find(
      (one) => one.assignment_id === request.params.id && one.practiceId === caller.practiceId,
    )
    return send ? handler(send, request) : refuse(404, 'NOT_FOUND')
  }
  // Completion is tested first, so a send that is both done and ended is reported as done. A
  // deadline that has passed doesn't close a send here as long as `ended` is null, so an overdue
  // send can still be given a later deadline.
  const closedRefusal = (send: Assignment) => {
    if (progressOf(world, send).status === 'completed')
      return refuse(409, 'ALREADY_COMPLETED', {}, 'These forms are already done.')
    return send.ended && refuse(409, 'LINK_INACTIVE', {}, 'This link is no longer active.')
  }
  // Builds a route that changes a send only while it is open. What `change` returns is ignored, so
  // a handler may be a bare push or assignment.
  const whileOpen = (change: (send: Assignment) => unknown) =>
    adminsOnly(
      world,
      ofSend((send) => {
        const refusal = closedRefusal(send)
        if (!refusal) change(send)
        return refusal ?? ok()
      }),
    )
  // Gives null for a deadline that is past, equal to the current time or unreadable: `Date.parse`
  // turns unreadable text into NaN, and no comparison with NaN is true.
  const deadlineIn = (body: unknown) => {
    const deadline = textOf(recordOf(body).deadline_at)
    return Date.parse(deadline) > world.now() ? deadline : null
  }
  const badDeadline = refuse(400, 'INVALID_BODY', { fields: ['deadline_at'] })

  // The row for lists. It leaves out the items, the access token, the email address and the phone
  // number, which the route for a single send adds back.
  function rowOf(send: Assignment) {
    const { assignment_id, bundle_id, bundle_name, recipient_name, deadline_at, sent_at, reminders_sent } = send
    const { items: _items, ...progress } = progressOf(world, send)
    return { assignment_id, bundle_id, bundle_name, recipient_name, deadline_at, sent_at, reminders_sent, ...progress }
  }

  function editRecipient(send: Assignment, body: unknown): Answer {
    const { recipient, refusal } = recipientIn(body)
    if (refusal) return refusal
    const { status } = progressOf(world, send)
    // Collects the names of the fields whose value differs, so sending the same details again
    // changes nothing and rotates no link.
    const changed = Object.entries(recipient).flatMap(([key, value]) => (Reflect.get(send, key) === value ? [] : key))
    const link_rotated = changed.includes('recipient_email')
    if (link_rotated && status === 'completed') return refuse(409, 'COMPLETED_EMAIL_LOCKED')
    // A new address gets a new token, which cuts off the link that went to the old one. When the
    // address is unchanged the last argument is false, which `Object.assign` skips.
    Object.assign(send, recipient, link_rotated && { access_token: randomUUID() })
    // An ended send still gets the new token, but no email, since its link wouldn't open.
    const invitation_sent = link_rotated && !send.ended
    if (invitation_sent) invite(world, send)
    return ok({ changed, link_rotated, invitation_sent, status, recipient_email: send.recipient_email })
  }

  return {
    'GET /intake-assignments': signedIn(world, ({ query }, { practiceId }) =>
      ok({
        assignments: assignments(world)
          .filter((one) => one.practiceId === practiceId)
          .reverse()
          .slice(0, Number(query.get('limit')) || 50)
          .map(rowOf),
      }),
    ),
    'POST /intake-assignments': adminsOnly(world, ({ body }, { practiceId }) => {
      const { bundle_id, form_id } = recordOf(body)
      const { recipient, refusal } = recipientIn(body)
      const deadline_at = deadlineIn(body)
      if (refusal || !deadline_at) return refusal ?? badDeadline
      const bundle = bundles(world).find((one) => one.bundle_id === bundle_id && one.practiceId === practiceId)
      if (bundle_id && !bundle) return refuse(404, 'BUNDLE_NOT_FOUND')
      if (bundle && !bundle.enabled) return refuse(400, 'BUNDLE_DISABLED')
      // A form sent on its own becomes a list of one required item, so the code after this needn't
      // tell the two cases apart.
      const items = bundle?.items ?? [{ form_id: textOf(form_id), required: true }]
      // Unlike a change to a packet, a send has all its forms checked, because the client must be
      // able to open each one now.
      const closed = formsRefusal(world, practiceId, items)
      if (closed) return closed
      const what = {
        bundle_id: bundle?.bundle_id ?? null,
        bundle_name: bundle?.name ?? formName(world, textOf(form_id)),
      }
      const { assignment_id } = assign(world, { practiceId, ...what, ...recipient, deadline_at, items })
      return { status: 201, body: { assignment_id } }
    }),
    'GET /intake-assignments/:id': signedIn(
      world,
      ofSend((send) => {
        const { access_token, recipient_email, recipient_phone } = send
        return ok({
          assignment: { ...rowOf(send), ...progressOf(world, send), access_token, recipient_email, recipient_phone },
        })
      }),
    ),
    'PATCH /intake-assignments/:id': adminsOnly(
      world,
      ofSend((send, { body }) => {
        // A request with a deadline changes only that; recipient details beside it are ignored.
        // Without one it is taken as an edit of the recipient.
        if (!recordOf(body).deadline_at) return editRecipient(send, body)
        const deadline = deadlineIn(body)
        const refusal = closedRefusal(send)
        if (refusal || !deadline) return refusal ?? badDeadline
        send.deadline_at = deadline
        return ok()
      }),
    ),
    'POST /intake-assignments/:id/send-reminder': whileOpen((send) =>
      send.reminders_sent.push({ sent_at: timestamp(world), type: 'manual', days_before_deadline: null }),
    ),
    'POST /intake-assignments/:id/resend': whileOpen((send) => invite(world, send)),
    'POST /intake-assignments/:id/revoke': whileOpen((send) => (send.ended = 'revoked')),
    'POST /intake-assignments/:id/reactivate': adminsOnly(
      world,
      ofSend((send, { body }) => {
        const deadline_at = deadlineIn(body)
        if (!send.ended) return refuse(409, 'INVALID_STATUS')
        if (!deadline_at) return badDeadline
        // The assignment id stays, so answers given before still count towards progress. The new
        // token means that the client needs the fresh invitation, as the old link stays dead.
        Object.assign(send, { ended: null, deadline_at, access_token: randomUUID(), reminders_sent: [] })
        invite(world, send)
        return ok()
      }),
    ),
  }
}
