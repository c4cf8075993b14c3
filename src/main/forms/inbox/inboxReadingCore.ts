import { quietly } from '#main/core/async/quietly.ts'
import { within } from '#main/core/async/within.ts'
import { dataOf } from '#main/core/signedInRequest.ts'
import { MINUTE_MS } from '#shared/day.ts'
import {
  INBOX_ROWS,
  type FailureReason,
  type FormsInboxRow,
  type InboxFailure,
  type SubmissionContact,
  type SubmissionDetail,
} from '#shared/formsInbox.ts'
import { cleanTags } from '#shared/formsSubmissionStatus.ts'
import { recordOf, textOrNull } from '#shared/read.ts'

import { createBreather, openJson, openText, startRun, type InboxDeps, type InboxRun } from './inboxContext.ts'
import { answersFor } from './submissionAnswers.ts'
import {
  isSubmissionPayload,
  metaInfo,
  optionsFromSpec,
  own,
  type OptionMap,
  type StoredSubmission,
} from './submissionRecords.ts'
import { statusOf, type SubmissionRow } from './submissionsStore.ts'

const OPTIONS_KEPT_MS = 5 * MINUTE_MS
/** After this, choices show their raw values. */
const OPTIONS_WAIT_MS = 3000

const REASON_TEXT: Record<FailureReason, string> = {
  key_missing: 'Sealed to an inbox key this computer doesn’t have yet.',
  cannot_open: 'This computer’s inbox keys don’t open it.',
  bad_payload: 'It opened but isn’t a form submission.',
}

export interface LoadedSubmission {
  row: FormsInboxRow
  /** Null when the row is there but its answers can't be decrypted. */
  stored: StoredSubmission | null
}

export function createInboxReading(deps: InboxDeps) {
  const { submissions, syncStore, request, now, warn } = deps
  // The list is read again after every change, and a submission's contact never changes.
  const contacts = new Map<string, SubmissionContact>()
  const optionMaps = new Map<string, { at: number; options: Promise<OptionMap> }>()

  async function contactOf({ practiceId, check }: InboxRun, row: SubmissionRow): Promise<SubmissionContact> {
    const known = contacts.get(row.envelope_id)
    if (known) return known
    const sealed = [row.contact_name_enc, row.contact_email_enc, row.contact_phone_enc]
    const parts = await Promise.all(sealed.map((part) => openText(deps, practiceId, part)))
    check()
    const [name = null, email = null, phone = null] = parts
    if (parts.every((part, at) => part || !sealed[at])) contacts.set(row.envelope_id, { name, email, phone })
    return { name, email, phone }
  }

  const inboxRow = async (run: InboxRun, row: SubmissionRow): Promise<FormsInboxRow> => ({
    submission_id: row.submission_id,
    form_id: row.form_id,
    form_title: row.form_title,
    received_at: row.received_at,
    status: statusOf(row.status),
    tags: cleanTags(quietly((): unknown => JSON.parse(row.tags ?? '[]'))),
    ...(await contactOf(run, row)),
    packet: row.packet_session_id
      ? {
          id: row.packet_id,
          sessionId: row.packet_session_id,
          index: row.packet_item_index,
          total: row.packet_items_total,
          title: row.packet_title,
        }
      : null,
  })

  async function list(most = INBOX_ROWS): Promise<FormsInboxRow[]> {
    const run = await startRun(deps)
    if (!run) return []
    const breathe = createBreather()
    const rows: FormsInboxRow[] = []
    for (const row of submissions.list(run.practiceId, most)) {
      await breathe()
      rows.push(await inboxRow(run, row))
    }
    run.check()
    return rows
  }

  async function loadSubmission(submissionId: string): Promise<LoadedSubmission | null> {
    const run = await startRun(deps)
    const found = run && submissions.get(run.practiceId, submissionId)
    if (!run || !found) return null
    const stored = await openJson(deps, run.practiceId, found.payload_enc)
    const row = await inboxRow(run, found)
    run.check()
    return { row, stored: isSubmissionPayload(recordOf(stored).payload) ? (stored as StoredSubmission) : null }
  }

  async function fetchOptions(formId: string): Promise<OptionMap> {
    const answer = await request(`/forms/${encodeURIComponent(formId)}/config`)
    if (answer.outcome !== 'done') {
      warn('forms_inbox_options_failed', { status: answer.status })
      optionMaps.delete(formId)
    }
    const body = recordOf(dataOf(answer))
    return optionsFromSpec(recordOf(body.data).form_spec ?? body.form_spec)
  }

  /** Older envelopes came without the labels of their choices; the form's present ones serve then. */
  async function optionsFor(stored: StoredSubmission, formId: string | null): Promise<OptionMap> {
    if (stored.options || !formId) return stored.options ?? {}
    const kept = optionMaps.get(formId)
    const entry = kept && now() - kept.at < OPTIONS_KEPT_MS ? kept : { at: now(), options: fetchOptions(formId) }
    optionMaps.set(formId, entry)
    return (await within(OPTIONS_WAIT_MS, entry.options)) ?? {}
  }

  async function detailOf({ row, stored }: LoadedSubmission): Promise<SubmissionDetail | null> {
    if (!stored) return null
    const answers = answersFor(stored.payload.fields, stored.labels, await optionsFor(stored, row.form_id))
    return { ...row, submitted_at: textOrNull(stored.payload.submitted_at), answers }
  }

  async function failures(): Promise<InboxFailure[]> {
    const run = await startRun(deps)
    if (!run) return []
    return Promise.all(
      syncStore.failures(run.practiceId).map(async ({ envelope_id, reason, received_at, attempts, meta_enc }) => ({
        envelope_id,
        reason,
        reason_text: own(REASON_TEXT, reason) ?? REASON_TEXT.cannot_open,
        received_at,
        form_title: metaInfo(await openJson(deps, run.practiceId, meta_enc)).formTitle,
        attempts,
      })),
    )
  }

  return {
    list,
    loadSubmission,
    detailOf,
    failures,
    get: async (submissionId: string) => {
      const loaded = await loadSubmission(submissionId)
      return loaded && detailOf(loaded)
    },
    localSubmissionContact: async (submissionId: string): Promise<SubmissionContact | null> => {
      const run = await startRun(deps)
      const row = run && submissions.get(run.practiceId, submissionId)
      return row && contactOf(run, row)
    },
    reset: () => {
      contacts.clear()
      optionMaps.clear()
    },
  }
}
