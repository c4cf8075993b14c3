/*
 * Counts, creates, reads, cancels and resumes group texts for the signed-in user. A preview turns
 * the picked audience into a request body and remembers it, and a create with the same audience
 * and moment sends that body. When the response to a write is lost, the service reads back: a
 * create searches the list, a cancel or resume reads the one group text. If that doesn't settle
 * it, the caller gets the code UNKNOWN instead of a plain failure. Refusals are returned as
 * values, while a changed session or an unreadable list throws.
 */
import { idInPath } from '#main/core/api/paths.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { dataOf, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { unsettled } from '#main/core/unsettled.ts'
import {
  findCreated,
  type BulkCreateAnswer,
  type BulkPreviewAnswer,
  type BulkText,
  type BulkTextAnswer,
  type BulkTextAudience,
  type BulkTextList,
  type BulkTextOptions,
  type BulkTextRefusal,
  type CreateAttempt,
} from '#shared/messages/bulkTexts.ts'
import { errorIn, listOf, recordOf, textOrNull } from '#shared/values/read.ts'

import { createAudienceBody, type AudienceBodyDeps, AudienceUnreadError, NoTimeZoneError } from './audienceBodyCore.ts'
import { BULK_ERROR_CODES, bulkErrorFrom } from './bulkErrors.ts'
import { toBulkText, toBulkTexts, toPreview } from './bulkTextRecords.ts'

const PICK_BOTH_DATES: BulkTextRefusal = { ok: false, error: 'Pick both dates.' }
/**
 * Used only when the outcome is unknown. None of them says to try again, since a repeated create
 * could text the same people twice.
 */
const UNKNOWN_SENTENCES = {
  create: 'Kivo can’t tell whether this group text went out. Check Group before sending again.',
  cancel: 'Kivo can’t tell whether this group text was cancelled. Check it in Group.',
  resume: 'Kivo can’t tell whether sending has resumed. Check it in Group.',
}

export interface BulkTextsDeps extends AudienceBodyDeps {
  unsettled: Pick<typeof unsettled, 'send'>
  /**
   * Called before the first wait. The function it returns tells afterwards whether the session is
   * still the same.
   */
  epochGuard: () => () => boolean
  earliestServiceTime: (localTime: number) => number
  info: LogEvent
  warn: LogEvent
}

/**
 * A false cancel_appointments is left out, but a start_after_seconds of 0 is kept: {
 * cancel_appointments: false, start_after_seconds: 0 } becomes { start_after_seconds: 0 }.
 */
function optionsBody({ moment, cancel_appointments, start_after_seconds }: BulkTextOptions = {}) {
  return {
    ...(moment && { moment }),
    ...(cancel_appointments && { cancel_appointments }),
    ...(start_after_seconds !== undefined && { start_after_seconds }),
  }
}

/**
 * The moment is part of the key because it can move the start of the audience's days. The other
 * options never reach audienceBody, so changing them keeps the count valid.
 */
const keyOf = (audience: BulkTextAudience, { moment }: BulkTextOptions = {}) => JSON.stringify([audience, moment])
const bulkTextIn = (data: unknown) => toBulkText(recordOf(data).bulk_text)
const pathOf = (id: string) => `/bulk-texts/${idInPath(id)}`

export function createBulkTextsService(deps: BulkTextsDeps) {
  const { request, unsettled, info, warn } = deps
  const audienceBody = createAudienceBody(deps)
  /** A create sends the audience exactly as it was counted: opening the numbers again might find more people. */
  let lastCounted: { audience: string; body: object } | null = null

  // An answer counts as usable only if a group text can be read from it, so a success with an
  // unreadable body isn't reported as done.
  const post = (path: string, body: object) =>
    request(path, { method: 'POST', body, refusals: BULK_ERROR_CODES, usable: (data) => bulkTextIn(data) !== null })

  // Logs the status and code but not the server's message. The code is passed on only with a real
  // HTTP status, and next_allowed_at only when the server gave one.
  function refusal(what: string, { status, data }: ServiceAnswer): BulkTextRefusal {
    const error = errorIn(data)
    const [code, next_allowed_at] = [textOrNull(error.code), textOrNull(error.next_allowed_at)]
    warn('bulk_texts_failed', { what, status, code })
    const sentence = bulkErrorFrom(status, code, textOrNull(error.message))
    return {
      ok: false,
      error: sentence,
      ...(code && status > 0 && { code }),
      ...(next_allowed_at && { next_allowed_at }),
    }
  }

  function writeRefusal(what: keyof typeof UNKNOWN_SENTENCES, answer: ServiceAnswer): BulkTextRefusal {
    // Runs for unknown outcomes too, so that they are logged, although their sentence is then
    // replaced.
    const refused = refusal(what, answer)
    return answer.outcome === 'unknown' ? { ok: false, code: 'UNKNOWN', error: UNKNOWN_SENTENCES[what] } : refused
  }

  /** The audience as the service gets it, or why there is none. */
  async function counted(
    audience: BulkTextAudience,
    { moment }: BulkTextOptions = {},
  ): Promise<{ body: object } | BulkTextRefusal> {
    try {
      const body = await audienceBody(audience, moment)
      // No body means that the days aren't real dates. It becomes a refusal here, before anything
      // is sent.
      return body ? { body } : PICK_BOTH_DATES
    } catch (error) {
      if (error instanceof AudienceUnreadError) return refusal('audience', error.answer)
      if (error instanceof NoTimeZoneError) return { ok: false, error: error.message }
      // Only the two expected errors become refusals. Anything else is thrown on, so that a
      // programming error isn't shown as a failed read.
      throw error
    }
  }

  /** Group texts are for owners and admins, and an older server has none. */
  async function list(): Promise<BulkTextList> {
    const answer = await request('/bulk-texts')
    if (answer.status === 403 || answer.status === 404) return { available: false }
    // refusal() is called for its log entry and sentence, and the caller gets a rejection.
    if (answer.outcome !== 'done') throw new Error(refusal('list', answer).error)
    return { available: true, items: toBulkTexts(recordOf(answer.data).bulk_texts) }
  }

  async function get(id: string): Promise<BulkTextAnswer> {
    const answer = await request(pathOf(id))
    const bulk_text = bulkTextIn(dataOf(answer))
    return bulk_text ? { ok: true, bulk_text } : refusal('get', answer)
  }

  async function preview(
    line_id: string,
    audience: BulkTextAudience,
    body?: string,
    opts?: BulkTextOptions,
  ): Promise<BulkPreviewAnswer> {
    // Taken before counting, which waits for other reads: the session may change meanwhile, and
    // numbers opened in the old one must not go out in the new one.
    const isCurrent = deps.epochGuard()
    const found = await counted(audience, opts)
    // Only a refusal has an ok field; a counted audience has just its body.
    if ('ok' in found) return found
    if (!isCurrent()) throw new Error('Not authenticated')
    const call = {
      method: 'POST',
      body: { line_id, audience: found.body, ...(body && { body }), ...optionsBody(opts) },
    }
    const answer = await request('/bulk-texts/preview', call)
    if (answer.outcome !== 'done') return refusal('preview', answer)
    // Checked again after the request, or a late answer could put back an audience that clear()
    // had already dropped.
    if (isCurrent()) lastCounted = { audience: keyOf(audience, opts), body: found.body }
    return { ok: true, ...toPreview(answer.data) }
  }

  async function create(
    line_id: string,
    audience: BulkTextAudience,
    body: string,
    sendAt?: string,
    opts?: BulkTextOptions,
  ): Promise<BulkCreateAnswer> {
    const isCurrent = deps.epochGuard()
    // With another audience or moment, it is counted afresh, and that count isn't remembered.
    const found = lastCounted?.audience === keyOf(audience, opts) ? lastCounted : await counted(audience, opts)
    if ('ok' in found) return found
    if (!isCurrent()) throw new Error('Not authenticated')

    // The attempt is described by the audience as it was picked, and only the POST swaps in the
    // counted one.
    const content = { line_id, audience, body, ...(sendAt && { send_at: sendAt }), ...optionsBody(opts) }
    let lookFor: CreateAttempt | undefined
    const answer = await unsettled.send(
      { operation: 'group_text', target: line_id, content, outlivesRestart: true },
      () => null,
      () => post('/bulk-texts', { ...content, audience: found.body }),
      async ({ at }) => {
        // Set before the list is read, so the caller learns what to look for even if that read
        // fails.
        lookFor = { lineId: line_id, kind: audience.kind, body, since: deps.earliestServiceTime(at) }
        const listed = await request('/bulk-texts')
        // Throwing means "can't tell", while null means that no such group text exists. After null
        // a repeat may post again; after a throw it must not.
        if (listed.outcome !== 'done') throw new Error('bulk_texts_unread')
        const rows = listOf(recordOf(listed.data).bulk_texts)
        const found = findCreated(toBulkTexts(rows), lookFor)
        // Puts the raw row where the POST's answer would have it, so both ways go through the same
        // reading below.
        return found ? { ...listed, data: { bulk_text: rows.find((row) => recordOf(row).id === found.id) } } : null
      },
    )
    const bulk_text = bulkTextIn(dataOf(answer))
    if (!bulk_text)
      return { ...writeRefusal('create', answer), ...(answer.outcome === 'unknown' && lookFor && { lookFor }) }

    info('bulk_text_created', { id: bulk_text.id, total: bulk_text.counts.total, moment: bulk_text.moment })
    // A create found through the list has neither field at the top level. It then counts as not
    // queued, and undo_until comes from the group text itself.
    const { queued_for_quiet_hours, undo_until } = recordOf(answer.data)
    return {
      ok: true,
      bulk_text,
      queued_for_quiet_hours: queued_for_quiet_hours === true,
      undo_until: textOrNull(undo_until) ?? bulk_text.undo_until,
    }
  }

  /** After a lost response, the group text's status shows whether the change was made. */
  async function change(
    what: 'cancel' | 'resume',
    id: string,
    isDone: (item: BulkText) => boolean,
  ): Promise<BulkTextAnswer> {
    const answer = await post(`${pathOf(id)}/${what}`, {})
    const bulk_text = bulkTextIn(dataOf(answer))
    if (bulk_text) return { ok: true, bulk_text }
    // Only a lost response is worth a second read; a refusal already says that nothing changed.
    const readBack = answer.outcome === 'unknown' ? await get(id) : null
    if (!readBack?.ok) return writeRefusal(what, answer)
    // The group text was read and is unchanged, so this is an ordinary failure and not UNKNOWN.
    return isDone(readBack.bulk_text) ? readBack : refusal(what, answer)
  }

  return {
    list,
    get,
    preview,
    create,
    cancel: (id: string) => change('cancel', id, ({ status }) => status === 'cancelled'),
    // Whatever follows paused counts as resumed, because the group text may have moved on before
    // it is read.
    resume: (id: string) => change('resume', id, ({ status }) => status !== 'paused'),
    // Forgets the counted audience, which can hold opened phone numbers. The next create counts
    // again.
    clear: () => void (lastCounted = null),
  }
}
