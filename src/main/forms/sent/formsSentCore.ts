/*
 * Sends forms to clients as intake assignments, and lists, reads, changes and revokes what was
 * sent. Input is checked and dates are turned into instants before a request goes out; answers
 * become typed rows or a result with an error text. `send` and `sendReminder` run through
 * `unsettled` with a function that reads back whether an earlier attempt arrived, so that a lost
 * response doesn't lead to a second message. The reads `list`, `get` and `recipientsOf` throw on
 * failure, while actions report it as `ok: false`.
 */
import { idInPath } from '#main/core/api/paths.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { NeededTimeZone } from '#main/core/settings/practiceTimeZone.ts'
import {
  dataOf,
  isDecision,
  type ApiRequest,
  type ServiceAnswer,
  type ServiceCall,
} from '#main/core/signedInRequest.ts'
import type { createUnsettled } from '#main/core/unsettledCore.ts'
import { toE164 } from '#shared/clients/phone.ts'
import {
  dueAt,
  firstError,
  normalEmail,
  SEND_PROBLEMS,
  validateClient,
  validateSend,
} from '#shared/forms/formsSending.ts'
import {
  MOST_SENDS,
  type ClientDetails,
  type EditNotice,
  type SendFormsInput,
  type SentActionResult,
  type SentDetail,
  type SentFailure,
  type SentRow,
} from '#shared/forms/formsSent.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import {
  errorIn,
  errorMessageIn,
  isRecordObject,
  listOf,
  recordOf,
  textOf,
  textOrNull,
  textsIn,
} from '#shared/values/read.ts'
import { firstName, fold } from '#shared/values/words.ts'

import {
  editRecipientError,
  editRecipientNotice,
  SEND_REFUSALS,
  sendErrorText,
  TRY_AGAIN,
  UNKNOWN_TEXT,
  type Problem,
} from './sendWords.ts'
import { toSentDetail, toSentRow } from './sentRecords.ts'

const SENDS = '/intake-assignments'
const OFFLINE = 'That didn’t work. Check your connection and try again.'

/**
 * All access to the network, clock, clipboard and log comes in here, which lets the tests replace
 * it.
 */
export interface FormsSentDeps {
  request: ApiRequest
  unsettled: Pick<ReturnType<typeof createUnsettled>, 'send'>
  /** Never rejects. */
  neededTimeZone: () => Promise<NeededTimeZone>
  now: () => number
  /** The earliest that the service's clock can have read at a local time. */
  earliestAt: (localTime: number) => number
  practiceScope: boolean
  formsUrl: string
  writeClipboard: (text: string) => Promise<unknown>
  warn: LogEvent
}

/** What is known of a submission that may answer a send. */
export interface SendAnswer {
  received_at: number
  /**
   * Looked up as the id of a send, though it may belong to none.
   */
  packet_session_id: string | null
}

type Action = keyof typeof UNKNOWN_TEXT

const pathOf = (id: string, action = '') => `${SENDS}/${idInPath(id)}${action}`
const codeOf = ({ data }: ServiceAnswer) => textOrNull(errorIn(data).code)
/**
 * Undefined unless the answer holds an object there, so callers needn't check the shape again.
 */
const assignmentIn = (answer: ServiceAnswer) => [recordOf(dataOf(answer)).assignment].find(isRecordObject)
/**
 * Empty when there is no id. `send` relies on that to treat such an answer as unusable.
 */
const newIdIn = (data: unknown) => textOf(recordOf(data).assignment_id)

/**
 * A blank phone becomes null, which an edit sends as such. `sendBody` leaves the key out instead.
 */
const recipientBody = ({ name, email, phone }: ClientDetails) => ({
  recipient_name: name.trim(),
  recipient_email: normalEmail(email),
  recipient_phone: phone.trim() ? toE164(phone) : null,
})

function sendBody(input: SendFormsInput, due: number) {
  const { recipient_phone, ...recipient } = recipientBody(input)
  return {
    [input.what.kind === 'packet' ? 'bundle_id' : 'form_id']: input.what.id,
    ...recipient,
    ...(recipient_phone && { recipient_phone }),
    deadline_at: new Date(due).toISOString(),
  }
}

/** A family may share an address, so each first name there is somebody else. Surnames get corrected. */
const clientKey = (email: string, name: string) => `${normalEmail(email)} ${fold(firstName(name) ?? '')}`

/**
 * Null means that nothing was adopted. A stored deadline that can't be parsed gives NaN, which
 * differs from any `due`.
 */
const isDueAtOtherTime = (sent: SentRow | null, due: number) => sent !== null && Date.parse(sent.deadline_at) !== due

/**
 * Status 0 means that no answer came. The service's own message is shown for other statuses except
 * 401, with a general text when it has none.
 */
function plainProblem({ status, data }: ServiceAnswer): Problem {
  if (status === 0) return { error: OFFLINE }
  if (status === 403) return { error: 'Only Owners and Admins can do this.' }
  return { error: (status !== 401 && errorMessageIn(data)) || TRY_AGAIN }
}

export function createFormsSentCore(deps: FormsSentDeps) {
  const { request, unsettled, now, earliestAt, warn } = deps

  // `call` is spread last, so a caller can add to or override the defaults.
  const write = (method: NonNullable<ServiceCall['method']>, path: string, body: object = {}, call: ServiceCall = {}) =>
    request(path, { method, body, refusals: SEND_REFUSALS, ...call })

  function failed(what: Action, answer: ServiceAnswer, problem: Problem, logged: object = {}): SentFailure {
    warn('forms_sent_action_failed', { what, ...logged, status: answer.status, code: codeOf(answer) })
    // With an unknown outcome the action may have taken effect, so this text replaces `problem`,
    // which would claim that it failed.
    if (answer.outcome === 'unknown') return { ok: false, code: 'UNKNOWN', error: UNKNOWN_TEXT[what] }
    return { ok: false, ...problem }
  }

  function resultOf(what: Action, answer: ServiceAnswer): SentActionResult {
    if (answer.outcome === 'done') return { ok: true }
    // These two send an invitation again, so their refusals are worded like those of a send. Only
    // the text is kept; a field that it may name is dropped.
    const invites = what === 'resend' || what === 'reactivate'
    const { error } = invites ? sendErrorText(answer.status, codeOf(answer), what) : plainProblem(answer)
    return failed(what, answer, { error })
  }

  async function list(): Promise<SentRow[]> {
    // Without the practice's scope nothing is requested, and the list is simply empty.
    if (!deps.practiceScope) return []
    const answer = await request(`${SENDS}?limit=${MOST_SENDS}`, { usable: isRecordObject })
    if (answer.outcome !== 'done') {
      warn('forms_sent_list_failed', { status: answer.status })
      throw new Error('Couldn’t load what you sent. Try again.')
    }
    // A row without an id couldn't be opened or changed, so it is left out.
    return listOf(recordOf(answer.data).assignments)
      .map(toSentRow)
      .filter(({ id }) => id)
  }

  // Null when the answer holds no assignment, whatever the reason; only a missing connection
  // throws.
  async function get(id: string): Promise<SentDetail | null> {
    const answer = await request(pathOf(id))
    if (answer.status === 0) throw new Error(OFFLINE)
    const assignment = assignmentIn(answer)
    return assignment ? toSentDetail(assignment) : null
  }

  // For read-backs, where an unreadable send must not pass for one that doesn't exist.
  async function mustGet(id: string): Promise<SentDetail> {
    const detail = await get(id)
    if (!detail) throw new Error('forms_sent_get_failed')
    return detail
  }

  /** To whom the forms went that these submissions answer, by submission. Rejects when that can't be told. */
  async function recipientsOf(answers: readonly SendAnswer[]): Promise<Map<string, ClientDetails>> {
    // A submission fits from a minute before the sending to a minute after completion. With
    // completion at 10:20, one at 10:20:30 fits and one at 10:22 doesn't. Without a completion
    // time the comparison is with NaN, which is false, so the send stays open.
    const isOpenAt = ({ sent_at, completed_at }: SentRow) =>
      answers.some(
        ({ received_at: at }) =>
          at > Date.parse(sent_at) - MINUTE_MS && !(at > Date.parse(completed_at ?? '') + MINUTE_MS),
      )
    const listed = await list()
    const answered = listed.filter((row) => row.items_completed > 0 && isOpenAt(row)).map(({ id }) => id)
    // A busy practice's list ends after some days, and clients may answer later.
    const isFull = listed.length >= MOST_SENDS
    // Only a full list can have cut off a send. With a shorter one, an id that isn't in it is
    // taken to belong to no send.
    const others = answers.flatMap(({ packet_session_id: id }) =>
      isFull && id && !listed.some((row) => row.id === id) ? id : [],
    )
    const found = new Map<string, ClientDetails>()
    // Several submissions may share one id, so duplicates go first and the limit then caps the
    // extra requests. They run one after another.
    for (const id of [...answered, ...[...new Set(others)].slice(0, MOST_SENDS)]) {
      const answer = await request(pathOf(id))
      // Packets that were filled out without an invitation belong to no send.
      const isNoSend = answer.outcome === 'refused' && isDecision(answer) && !answered.includes(id)
      // A refusal of an id that came only from a submission is an expected answer. Any other
      // failure rejects the whole call, since a partial map would look like submissions without a
      // client.
      if (!isNoSend && answer.outcome !== 'done') throw new Error('forms_sent_get_failed')
      const {
        recipient_name: name,
        recipient_email: email,
        recipient_phone,
        items,
      } = toSentDetail(assignmentIn(answer))
      for (const { submission_id } of items)
        if (submission_id) found.set(submission_id, { name, email, phone: recipient_phone ?? '' })
    }
    return found
  }

  async function copyLink(id: string): Promise<SentActionResult> {
    const answer = await request(pathOf(id))
    // The token goes into the copied text only; neither the result nor the log carries it.
    const token = textOrNull(assignmentIn(answer)?.access_token)
    if (!token) return { ok: false, error: answer.status === 0 ? OFFLINE : 'The link isn’t available.' }
    try {
      // Slashes at the end of the base are cut, and the token is encoded as one path segment:
      // 'a/b' becomes 'a%2Fb'.
      await deps.writeClipboard(`${deps.formsUrl.replace(/\/+$/, '')}/intake/${idInPath(token)}`)
      return { ok: true }
    } catch {
      return { ok: false, error: 'The link couldn’t be copied.' }
    }
  }

  /** The send that an attempt at that local time created, if any. The list has no addresses, so candidates are read whole. */
  async function findSend({ what, email, name }: SendFormsInput, at: number): Promise<SentRow | null> {
    for (const row of await list()) {
      // Spares a read for sends from before the attempt. A time that can't be parsed isn't
      // skipped, because NaN is never smaller.
      if (Date.parse(row.sent_at) < earliestAt(at)) continue
      // Throws when a candidate can't be read. Skipping it could end in null, and then the forms
      // would be sent again.
      const { recipient_email, recipient_name, packet_id, items } = await mustGet(row.id)
      // A send of a single form has no packet to compare, so its form ids are joined: 'f1'
      // matches, 'f1,f2' doesn't.
      const sentId = what.kind === 'packet' ? packet_id : items.map(({ form_id }) => form_id).join()
      if (sentId === what.id && clientKey(recipient_email, recipient_name) === clientKey(email, name)) return row
    }
    return null
  }

  async function send(input: SendFormsInput): Promise<SentActionResult<{ id: string }>> {
    // The due time is 5 pm at the practice, so without its time zone nothing is sent.
    const clock = await deps.neededTimeZone()
    if (!clock.ok) return clock
    const { zone } = clock
    const invalid = firstError(validateSend(input, now(), zone))
    if (invalid) return { ok: false, ...invalid }
    const due = dueAt(input.dueDate, zone, input.visitAt)
    // Set only by the read-back below, which tells an adopted send from a new one after the call.
    let sent: SentRow | null = null
    // Correcting the surname, the mobile or the due date after a lost response must not bring a second invitation. The date
    // also changes by itself: overnight, and with the page that the sheet is opened from.
    const answer = await unsettled.send(
      {
        operation: 'send forms',
        target: clientKey(input.email, input.name),
        content: input.what,
        outlivesRestart: true,
      },
      () => null,
      () => write('POST', SENDS, sendBody(input, due), { usable: (data) => !!newIdIn(data) }),
      async ({ at }) => {
        // Null says that the earlier attempt never arrived, which clears the way for a new post. A
        // find is dressed up as a successful answer, so both cases continue alike.
        sent = await findSend(input, at)
        return sent && { status: 200, outcome: 'done', data: { assignment_id: sent.id } }
      },
    )
    if (answer.outcome === 'done') {
      const id = newIdIn(answer.data)
      // A new send was created with `due`; only an adopted one can have another time.
      if (isDueAtOtherTime(sent, due)) await changeDueDate(id, new Date(due).toISOString())
      return { ok: true, id }
    }
    return failed('send', answer, sendErrorText(answer.status, codeOf(answer), 'send'), { kind: input.what.kind })
  }

  async function sendReminder(id: string): Promise<SentActionResult> {
    const answer = await unsettled.send(
      { operation: 'remind of forms', target: id, content: null, outlivesRestart: true },
      () => null,
      () => write('POST', pathOf(id, '/send-reminder')),
      async ({ at }) => {
        const { reminders } = await mustGet(id)
        // Only manual reminders since the attempt prove that it arrived; one of another type says
        // nothing about it.
        const went = reminders.some(({ type, sent_at }) => type === 'manual' && Date.parse(sent_at) >= earliestAt(at))
        return went ? { status: 200, outcome: 'done', data: {} } : null
      },
    )
    return resultOf('reminder', answer)
  }

  async function changeDueDate(id: string, deadlineIso: string): Promise<SentActionResult> {
    const deadline = Date.parse(deadlineIso)
    // Written as a negation so that an unreadable date, which gives NaN, is refused too.
    if (!(deadline >= now())) return { ok: false, error: SEND_PROBLEMS.timePassed }
    return resultOf('deadline', await write('PATCH', pathOf(id), { deadline_at: new Date(deadline).toISOString() }))
  }

  async function reactivate(id: string, dueDate: string): Promise<SentActionResult> {
    const clock = await deps.neededTimeZone()
    if (!clock.ok) return clock
    const due = dueAt(dueDate, clock.zone)
    // NaN from an impossible day fails here as well. Unlike `changeDueDate`, this takes a calendar
    // day and works out the time in the practice's zone.
    if (!(due > now())) return { ok: false, error: SEND_PROBLEMS.dayTooEarly }
    const deadline_at = new Date(due).toISOString()
    return resultOf('reactivate', await write('POST', pathOf(id, '/reactivate'), { deadline_at }))
  }

  async function editRecipient(id: string, client: ClientDetails): Promise<SentActionResult<EditNotice>> {
    const invalid = firstError(validateClient(client))
    if (invalid) return { ok: false, ...invalid }
    const answer = await write('PATCH', pathOf(id), recipientBody(client))
    if (answer.outcome !== 'done') {
      // The names of the refused fields, from which the error text is chosen.
      const fields = textsIn(recordOf(errorIn(answer.data).details).fields)
      return failed('edit_recipient', answer, editRecipientError(answer.status, codeOf(answer), fields))
    }
    const saved = recordOf(answer.data)
    // The answer tells what really changed and whether a new invitation went out. The notice rests
    // on that, with the typed address as a fallback.
    const notice = editRecipientNotice({
      changed: listOf(saved.changed),
      link_rotated: saved.link_rotated === true,
      invitation_sent: saved.invitation_sent === true,
      status: textOf(saved.status),
      email: textOrNull(saved.recipient_email) ?? client.email,
    })
    return { ok: true, ...notice }
  }

  return {
    list,
    get,
    recipientsOf,
    copyLink,
    send,
    sendReminder,
    changeDueDate,
    reactivate,
    editRecipient,
    // Both go out with an empty object as the body. They aren't tracked by `unsettled`, so a lost
    // response is reported as unknown and not read back.
    revoke: async (id: string) => resultOf('revoke', await write('POST', pathOf(id, '/revoke'))),
    resend: async (id: string) => resultOf('resend', await write('POST', pathOf(id, '/resend'))),
  }
}
