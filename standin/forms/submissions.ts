// Sealed submissions: what the client's page hands in, and the inboxes that they are delivered to.
import { createHash, randomUUID } from 'node:crypto'

import { listOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'
import { runFlowsFor, type Contact } from '#standin/automations/flows.ts'
import { startJourney } from '#standin/automations/journeys.ts'
import { servesCopies } from '#standin/keyRecords.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import { signedIn, timestamp, type Caller, type World } from '#standin/world.ts'

import { publishedForm } from './formRecords.ts'

/**
 * Both the default and the upper limit for a page of the inbox, and the fixed page size of the
 * status feed.
 */
const PAGE_SIZE = 50

/**
 * The answers sealed to one recipient's key. The same answers come once per recipient, and the
 * service passes the ciphertext on without opening it.
 */
export interface SealedCopy {
  recipient_key_id: string
  key_version: number
  ciphertext_b64: string
}

/** Where a submission stands in one client's run through a packet. */
export interface PacketFacts {
  bundle_id: string
  bundle_session_id: string
  /**
   * Counted from zero in the send's item order.
   */
  bundle_item_index: number
  bundle_items_total: number
  bundle_title: string
}

export interface SubmissionFacts {
  packet?: PacketFacts | undefined
  /** Beside the sealed answers, the client's page tells the service how to reach the client. */
  contact?: Contact
  /** What `rememberAsShown` gave when the client opened the form; without it they saw the newest version. */
  shown?: string | null
}

interface InboxEnvelope extends SealedCopy {
  envelope_id: string
  practiceId: string
  content_type: string
  created_at: string
  /**
   * Readable facts beside the ciphertext: the submission's ids, the form's words and, for a send,
   * its packet facts. The envelopes of one submission share this one object, so a change through
   * one would show in all of them.
   */
  meta: Record<string, unknown>
  acknowledged: boolean
}

/**
 * What the service tracks about a submission apart from its sealed copies. There is one of these
 * however many recipients there are.
 */
interface Submission {
  submission_id: string
  practiceId: string
  form_id: string
  created_at: string
  status: 'new' | 'closed' | 'spam'
  tags: string[]
  status_updated_at: string | null
}

/** Oldest first. */
export const inboxEnvelopes = (world: World) => world.feature<InboxEnvelope[]>('inboxEnvelopes', () => [])
export const submissions = (world: World) => world.feature<Submission[]>('submissions', () => [])
/** The ids of the submissions that automations changed, in order. A position in it is the status feed's cursor. */
const statusChanges = (world: World) => world.feature<string[]>('submissionStatusChanges', () => [])
/**
 * Files by blob id, with the bytes kept as base64 text. The practice is stored along with them so
 * that the download route can check whose file it is.
 */
const blobs = (world: World) =>
  world.feature<Record<string, { practiceId: string; type: string; base64: string }>>('formBlobs', () => ({}))

const shownForms = (world: World) =>
  world.feature<Record<string, ReturnType<typeof snapshotOf>>>('shownForms', () => ({}))

const submissionOf = (world: World, id: unknown) => submissions(world).find((one) => one.submission_id === id)
const blobUrl = (world: World, id: string) => `${world.origin()}/form-files/${id}`

/**
 * For code that can't go on without a published form. It throws instead of refusing, so a route
 * has to make sure that the form is live before it gets here.
 */
function liveForm(world: World, formId: string) {
  const form = publishedForm(world, formId)
  if (!form) throw new Error(`${formId} is not live`)
  return form
}

export function keepBlob(world: World, practiceId: string, bytes: Uint8Array, type = 'application/octet-stream') {
  const blob_id = `blob_${randomUUID()}`
  blobs(world)[blob_id] = { practiceId, type, base64: Buffer.from(bytes).toString('base64') }
  return { blob_id, url: blobUrl(world, blob_id) }
}

/** Keeps a client's encrypted file, and gives its id. */
export const storeBlob = (world: World, formId: string, bytes: Uint8Array): string =>
  keepBlob(world, liveForm(world, formId).practiceId, bytes).blob_id

/** The questions as they stood when the client answered them. */
function snapshotOf({ form_id, submissionTitle, mode, form_spec }: ReturnType<typeof liveForm>) {
  const elements = listOf(recordOf(form_spec).elements).map(recordOf)
  // Maps each option's value to its label, or to the value itself when it has none: an option `a`
  // labelled Yes and a bare `b` give `{ a: 'Yes', b: 'b' }`.
  const labelsOf = (options: unknown) =>
    Object.fromEntries(
      listOf(options)
        .map(recordOf)
        .map(({ value, label }) => [textOf(value), label ?? value]),
    )
  return {
    form_id,
    title: submissionTitle,
    mode,
    field_labels: Object.fromEntries(
      elements.filter(({ label }) => textOrNull(label)).map(({ id, label }) => [textOf(id), label]),
    ),
    field_options: Object.fromEntries(
      elements.filter(({ options }) => options).map(({ id, options }) => [textOf(id), labelsOf(options)]),
    ),
  }
}

/** Keeps a form's words as a client sees them now, since the practice may publish others while they fill it in. */
export function rememberAsShown(world: World, formId: string): string {
  const snapshot = snapshotOf(liveForm(world, formId))
  // The id comes from the content, so opening an unchanged form again gives the same id and adds
  // no second entry, while a change in wording gives a new one.
  const id = createHash('sha256').update(JSON.stringify(snapshot)).digest('hex').slice(0, 16)
  shownForms(world)[id] = snapshot
  return id
}

/**
 * Stores a submission, delivers its sealed copies, then sets off the signal, the automations and
 * the journey. The form is looked up first, so one that isn't live throws before anything is
 * stored.
 */
export function acceptSubmission(
  world: World,
  formId: string,
  sealed: { envelopes: SealedCopy[] },
  { packet, contact = {}, shown }: SubmissionFacts = {},
) {
  const form = liveForm(world, formId)
  const { practiceId } = form
  // The words that the client saw win over the ones published since. If the id is absent or
  // unknown, the current form is used.
  const snapshot = shownForms(world)[shown ?? ''] ?? snapshotOf(form)
  const submission_id = `sub_${randomUUID()}`
  const created_at = timestamp(world)
  const meta = {
    submission_id,
    form_id: formId,
    form_title: snapshot.title,
    form_mode: snapshot.mode,
    form_snapshot: snapshot,
    ...packet,
  }
  // Copies sealed to a key that isn't among the form's current recipients are dropped, so they
  // reach no inbox and aren't named in the signal.
  const copies = sealed.envelopes.filter((copy) =>
    form.recipients.some((key) => key.recipient_key_id === copy.recipient_key_id),
  )
  submissions(world).push({
    submission_id,
    practiceId,
    form_id: formId,
    created_at,
    status: 'new',
    tags: [],
    status_updated_at: null,
  })
  for (const { recipient_key_id, key_version, ciphertext_b64 } of copies) {
    // Picks the three known fields, so anything else that came along in a sealed copy isn't
    // stored.
    const copy = { recipient_key_id, key_version, ciphertext_b64 }
    inboxEnvelopes(world).push({
      ...copy,
      envelope_id: randomUUID(),
      practiceId,
      content_type: 'inquiry',
      created_at,
      meta,
      acknowledged: false,
    })
  }
  const recipient_subs = copies.map((copy) => copy.recipient_key_id)
  world.signal({ type: 'envelope:new', content_type: 'form_submission', submission_id, recipient_subs }, { practiceId })
  const submitted = { practiceId, submission_id, form_id: formId, contact }
  // Has to come after the submission is stored: `automate` finds it by id and does nothing if it
  // isn't there.
  runFlowsFor(world, submitted, (change) => automate(world, submission_id, change))
  startJourney(world, submitted)
  return { submission_id }
}

/** Delivers a submission a second time, as the service does after a retry of its own. */
export function deliverAgain(world: World, submissionId: string): void {
  // `filter` gives a separate list, so the loop doesn't run on into the envelopes that it adds.
  // The new ones have their own ids but keep the submission id and time, which lets a reader
  // recognise the repeat.
  const first = inboxEnvelopes(world).filter(({ meta }) => meta.submission_id === submissionId)
  for (const envelope of first)
    inboxEnvelopes(world).push({ ...envelope, envelope_id: randomUUID(), acknowledged: false })
}

/** What one of the practice's automations does to a submission. */
export function automate(
  world: World,
  submissionId: string,
  change: Partial<Pick<Submission, 'status' | 'tags'>>,
): void {
  const submission = submissionOf(world, submissionId)
  if (!submission) return
  // The time moves only when the change carries a status. New tags replace the old list rather
  // than add to it, and leave the time alone.
  Object.assign(submission, change, change.status && { status_updated_at: timestamp(world) })
  // Recorded for a change of tags as well, so that it too shows up in the status feed.
  statusChanges(world).push(submissionId)
}

export function formsInboxRoutes(world: World): Routes {
  // An inbox belongs to one person in one practice: a recipient key's id is compared with the
  // person's own id. The result is a fresh array, so the caller may reverse it without disturbing
  // the stored order.
  const inboxOf = ({ practiceId, person }: Caller) =>
    inboxEnvelopes(world).filter((one) => one.practiceId === practiceId && one.recipient_key_id === person.sub)

  return {
    'GET /envelopes/inbox': signedIn(world, ({ query }, caller) => {
      if (!caller.deviceId || !servesCopies(world, caller, { scope_type: 'inbox', scope_id: caller.person.sub }))
        return refuse(403, 'DEVICE_NOT_LINKED')
      const newestFirst = inboxOf(caller).reverse()
      // The cursor is the last envelope of the page before. If that stood at index 49, this page
      // starts at 50. A missing or unknown cursor gives -1 + 1 = 0, the newest envelope. Envelopes
      // that arrive between two requests go in front and don't make a page repeat or skip.
      const start = newestFirst.findIndex((one) => one.envelope_id === query.get('cursor')) + 1
      const items = newestFirst
        .slice(start, start + Math.min(PAGE_SIZE, Number(query.get('limit')) || PAGE_SIZE))
        .map(({ practiceId: _practice, acknowledged: _acknowledged, ...item }) => item)
      // With 120 envelopes and a start of 100, 20 items reach the end, so there is no further page
      // and no cursor.
      const has_more = start + items.length < newestFirst.length
      return ok({ items, has_more, next_cursor: has_more ? items.at(-1)?.envelope_id : null })
    }),
    'POST /envelopes/ack': signedIn(world, ({ body }, caller) => {
      const envelope = inboxOf(caller).find((one) => one.envelope_id === recordOf(body).envelope_id)
      if (!envelope) return refuse(404, 'ENVELOPE_NOT_FOUND')
      // Only sets a mark. The inbox route doesn't filter on it, so the envelope is still listed.
      envelope.acknowledged = true
      return ok()
    }),
    'GET /forms/submission-status': signedIn(world, ({ query }, { practiceId }) => {
      const changes = statusChanges(world)
      const since = Number(query.get('since') ?? 0)
      // Written as a negation so that NaN is refused too, since every comparison with it is false.
      // A position equal to the length is valid and gives an empty page.
      if (!(since <= changes.length)) return refuse(400, 'INVALID_SINCE')
      // The feed is shared by all practices and is cut into pages before it is filtered, so a page
      // may hold few or no items for this caller while more follow. A submission that changed
      // twice within a page appears once, in its present state.
      const ids = changes.slice(since, since + PAGE_SIZE)
      const items = submissions(world)
        .filter((one) => one.practiceId === practiceId && ids.includes(one.submission_id))
        .map(({ submission_id, status, tags, status_updated_at }) => ({
          submission_id,
          status,
          tags,
          status_updated_at,
        }))
      // Advances by the changes read, not by the items returned. From 100 in a feed of 120 it
      // gives 120, and nothing more is left.
      const next = since + ids.length
      return ok({ items, next_since: String(next), has_more: next < changes.length })
    }),
    'GET /blobs/:id/download-url': signedIn(world, ({ params: { id = '' } }, { practiceId }) =>
      blobs(world)[id]?.practiceId === practiceId
        ? ok({ download_url: blobUrl(world, id) })
        : refuse(404, 'BLOB_NOT_FOUND'),
    ),
    // The storage host refuses a request that carries the API's token.
    'GET /form-files/:id': ({ params, headers }) => {
      const blob = blobs(world)[params.id ?? '']
      if (!blob || headers.authorization) return refuse(403, 'SIGNATURE_MISMATCH')
      return { status: 200, body: Buffer.from(blob.base64, 'base64'), headers: { 'Content-Type': blob.type } }
    },
  }
}
