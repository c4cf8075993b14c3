/*
 * Turns encrypted rows of the database into list rows, details, contacts and failures. Lists and
 * details start a run for the current session, decrypt, and check that the session still lasts
 * before they give anything back. Contacts, once decrypted, are held by envelope and shared by all
 * who ask, so `reset` has to be called when they change. A part that will never open again is
 * handed to `repair`, and the reading goes on with null in its place.
 */
import { createBreather } from '#main/core/async/createBreather.ts'
import { quietly } from '#main/core/async/quietly.ts'
import {
  INBOX_ROWS,
  type FailureReason,
  type FormsInboxRow,
  type InboxFailure,
  type SubmissionContact,
  type SubmissionDetail,
} from '#shared/forms/formsInbox.ts'
import { cleanTags } from '#shared/forms/formsSubmissionStatus.ts'
import { recordOf, textOrNull } from '#shared/values/read.ts'

import type { WithFormWords } from './formWordsCore.ts'
import { openJson, openText, startRun, type InboxDeps, type InboxRun } from './inboxContext.ts'
import { answersFor } from './submissionAnswers.ts'
import { isSubmissionPayload, metaInfo, own, type StoredSubmission } from './submissionRecords.ts'
import { statusOf, type SubmissionRow } from './submissionsStore.ts'

/**
 * Looked up with `own`, so a stored reason that isn't listed here gets the text of `cannot_open`.
 */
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

/** `repair` fetches a submission again whose copy here no longer opens. */
export function createInboxReading(
  deps: InboxDeps,
  withFormWords: WithFormWords,
  repair: (run: InboxRun, envelopeId: string) => void,
) {
  const { submissions, syncStore } = deps
  // The list is read again after every change, and a submission's contact is completed once at most.
  const contacts = new Map<string, SubmissionContact>()

  async function contactOf(run: InboxRun, row: SubmissionRow): Promise<SubmissionContact> {
    const { practiceId, check } = run
    const known = contacts.get(row.envelope_id)
    if (known) return known
    const sealed = [row.contact_name_enc, row.contact_email_enc, row.contact_phone_enc]
    const damaged = () => repair(run, row.envelope_id)
    const parts = await Promise.all(sealed.map((part) => openText(deps, practiceId, part, damaged)))
    // Must come before the map is written, or a session that has ended could leave its contacts to
    // the next one.
    check()
    const [name, email, phone] = parts
    const contact = { name: name || null, email: email || null, phone: phone || null }
    // Held only if each part that was stored could be opened. A missing phone is fine, since
    // `sealed[2]` is null too. If the name is there but fails to open, the contact is given back
    // without it and not held, so the next reading tries again.
    if (parts.every((part, at) => part !== null || !sealed[at])) contacts.set(row.envelope_id, contact)
    return contact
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
    // Needed although `contactOf` checks as well: for a contact that is already held, it returns
    // before its own check.
    run.check()
    return rows
  }

  // Null means that there is no such row or nobody is signed in. A row whose answers can't be read
  // still comes back, with `stored` null.
  async function loadSubmission(submissionId: string): Promise<LoadedSubmission | null> {
    const run = await startRun(deps)
    const found = run && submissions.get(run.practiceId, submissionId)
    if (!run || !found) return null
    const stored = await openJson(deps, run.practiceId, found.payload_enc, () => repair(run, found.envelope_id))
    const row = await inboxRow(run, found)
    run.check()
    if (!isSubmissionPayload(recordOf(stored).payload)) return { row, stored: null }
    return { row, stored: await inWords(run, row, stored as StoredSubmission) }
  }

  /** For a submission whose form couldn't be read when it arrived. */
  async function inWords(run: InboxRun, row: FormsInboxRow, stored: StoredSubmission): Promise<StoredSubmission> {
    const labelled = await withFormWords(stored, row.form_id)
    run.check()
    // `withFormWords` gives back the same object when it has nothing to add. Comparing identity
    // therefore saves encrypting and writing at every opening.
    if (labelled === stored) return stored
    const sealed = await deps.fields.encryptFieldFor(run.practiceId, 'submissions', JSON.stringify(labelled))
    // The session may have ended during the encryption, and nothing may be written for it after
    // that.
    run.check()
    submissions.replacePayload(run.practiceId, row.submission_id, sealed)
    return labelled
  }

  async function detailOf({ row, stored }: LoadedSubmission): Promise<SubmissionDetail | null> {
    if (!stored) return null
    const { payload, labels, options } = stored
    // A booked time is recognised by its `slot_start`. Only then is the practice's time zone asked
    // for.
    const isBooking = Object.values(payload.fields).some((value) => 'slot_start' in recordOf(value))
    const zone = isBooking ? await deps.practiceTimeZone() : null
    return {
      ...row,
      submitted_at: textOrNull(payload.submitted_at),
      answers: answersFor(payload.fields, labels, options, zone),
    }
  }

  async function failures(): Promise<InboxFailure[]> {
    const run = await startRun(deps)
    if (!run) return []
    // Metadata that can't be decrypted costs only the form's title; the failure is still listed.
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
    // Null both for a submission that isn't there and for one whose answers can't be read at the
    // moment.
    get: async (submissionId: string) => {
      const loaded = await loadSubmission(submissionId)
      return loaded && detailOf(loaded)
    },
    // Decrypts only the contact, not the answers, and uses the one already held if there is one.
    localSubmissionContact: async (submissionId: string): Promise<SubmissionContact | null> => {
      const run = await startRun(deps)
      const row = run && submissions.get(run.practiceId, submissionId)
      return row && contactOf(run, row)
    },
    /** Whenever contacts were completed, too. */
    reset: () => contacts.clear(),
  }
}
