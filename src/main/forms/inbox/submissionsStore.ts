/*
 * Keeps the sealed submissions of the forms inbox in SQLite, along with what people did to them.
 * `insert` settles the first status of a row from an earlier mark or, failing that, from its age.
 * `setStatus` and `remove` write the row and the mark in one transaction, so that a later `insert`
 * of the same submission finds the mark. Rows belong to a practice, marks to one person within it.
 * Contacts can be filled in later, and statuses from the service are merged in from a second
 * table. `noteFirstRead` has to precede the `insert` that should take old submissions as done.
 */
import type { Database } from 'better-sqlite3'

import { perConnection } from '#main/core/database/perConnection.ts'
import { keepSettled, knownSince } from '#main/lines/feed/settledStore.ts'
import { SUBMISSION_STATUSES, type SubmissionStatus } from '#shared/forms/formsInbox.ts'
import { mergedStatus, type SubmissionStatusItem } from '#shared/forms/formsSubmissionStatus.ts'
import { FOUND_MS } from '#shared/messages/waiting.ts'
import { oneOf } from '#shared/values/read.ts'

/** Whose inbox it is. */
export interface InboxOwner {
  practiceId: string
  sub: string
}

/**
 * Null means that the part is still to be looked for. An empty buffer isn't null, so it counts as
 * filled.
 */
interface ContactColumns {
  contact_name_enc: Buffer | null
  contact_email_enc: Buffer | null
  contact_phone_enc: Buffer | null
}

interface Columns extends ContactColumns {
  submission_id: string
  envelope_id: string
  form_id: string | null
  form_title: string | null
  form_mode: string | null
  received_at: number
  packet_id: string | null
  packet_session_id: string | null
  packet_item_index: number | null
  packet_items_total: number | null
  packet_title: string | null
}

export type NewSubmission = Columns & { payload_enc: Buffer }
export type SubmissionRow = Columns & { status: string; tags: string | null }

/**
 * This order builds the column list, the placeholders and the values of the insert, so the three
 * can't drift apart. A new column also has to be added to `Columns`, as the cast in `insert` hides
 * a mismatch.
 */
const COLUMNS = `submission_id envelope_id form_id form_title form_mode received_at contact_name_enc contact_email_enc
  contact_phone_enc packet_id packet_session_id packet_item_index packet_items_total packet_title`.split(/\s+/)

/**
 * The left join keeps submissions that have no server state; their `tags` are null. `status` needs
 * its prefix because both tables have such a column, and the local one is meant here.
 */
const ROWS = `${COLUMNS.join()}, s.status, tags
  FROM forms_submissions s LEFT JOIN forms_submission_server_state USING (submission_id, practice_id)`

/**
 * A stored status that isn't in the list reads as 'new', so the submission stays in sight.
 */
export const statusOf = (stored: string): SubmissionStatus => oneOf(SUBMISSION_STATUSES, stored) ?? 'new'

export type SubmissionsStore = ReturnType<typeof createSubmissionsStore>

const ownerId = ({ practiceId, sub }: InboxOwner) => `${practiceId}:${sub}`

/**
 * The service doesn't know what a person marked or deleted. `forms_submission_marks` keeps that, as ids without content,
 * beyond a sign-out; otherwise the whole history would come back as new.
 */
export function createSubmissionsStore(getDb: () => Database) {
  const statements = perConnection(getDb, (db) => ({
    insert: db.prepare(`INSERT INTO forms_submissions
      (${COLUMNS.join()}, payload_enc, practice_id, status, done_at, status_changed_at, created_at)
      VALUES (${COLUMNS.map(() => '?').join()}, ?, ?, ?, ?, ?, ?) ON CONFLICT DO NOTHING`),
    marksOf: db.prepare<[string, string, string], { submission_id: string; mark: string; marked_at: number }>(
      `SELECT submission_id, mark, marked_at FROM forms_submission_marks
      WHERE practice_id = ? AND sub = ? AND submission_id IN (SELECT value FROM json_each(?))`,
    ),
    mark: db.prepare(`INSERT OR REPLACE INTO forms_submission_marks (practice_id, sub, submission_id, mark, marked_at)
      VALUES (?, ?, ?, ?, ?)`),
    passOver: db.prepare(
      'INSERT OR IGNORE INTO forms_deleted_envelopes (envelope_id, practice_id, deleted_at) VALUES (?, ?, ?)',
    ),
    forgetFailures: db.prepare(
      'DELETE FROM forms_envelope_failures WHERE envelope_id IN (SELECT value FROM json_each(?))',
    ),
    setStatus: db.prepare(`UPDATE forms_submissions
      SET status = @status, done_at = IIF(@status = 'done', @now, NULL), status_changed_at = COALESCE(@changedAt, status_changed_at)
      WHERE submission_id = @id AND practice_id = @practiceId`),
  }))

  /** The first envelope of a submission wins. A later one is remembered, so that no pass opens it again. */
  function insert(inbox: InboxOwner, submissions: NewSubmission[], now: number): void {
    const { insert, marksOf, passOver, forgetFailures } = statements()
    const { practiceId, sub } = inbox
    getDb().transaction(() => {
      // Submissions received before this moment start as done. Were FOUND_MS 1,000 and the inbox
      // known since 50,000, one received at 48,999 would start as 'done' and one at 49,000 as
      // 'new'. With nothing noted yet, `knownSince` gives 0 and the limit lies before any real
      // date.
      const foundBefore = knownSince(getDb(), ownerId(inbox), 'inbox') - FOUND_MS
      const ids = JSON.stringify(submissions.map(({ submission_id }) => submission_id))
      const marks = new Map(marksOf.all(practiceId, sub, ids).map((one) => [one.submission_id, one]))
      for (const row of submissions) {
        const found = row.received_at < foundBefore ? 'done' : 'new'
        // A mark outweighs the age. Without one, `marked_at` is null, so a submission that is done
        // merely by age gets neither a `done_at` nor a `status_changed_at`.
        const { mark = found, marked_at = null } = marks.get(row.submission_id) ?? {}
        const values = COLUMNS.map((column) => row[column as keyof Columns])
        // A submission marked as deleted isn't inserted at all. Otherwise a conflict leaves
        // `changes` at 0, which tells that the submission was already there.
        const isStored =
          mark !== 'deleted' &&
          insert.run(values, row.payload_enc, practiceId, mark, mark === 'done' ? marked_at : null, marked_at, now)
            .changes > 0
        if (!isStored) passOver.run(row.envelope_id, practiceId, now)
      }
      // Failures are forgotten for the whole batch, including envelopes that were passed over. It
      // happens inside the transaction, so a rollback brings the failures back too.
      forgetFailures.run(JSON.stringify(submissions.map(({ envelope_id }) => envelope_id)))
    })()
  }

  /** For copies that no longer open. What people did with the submission stays. */
  function replaceSealed(practiceId: string, submissions: NewSubmission[]): void {
    // Matched by envelope, not by submission: a later envelope that lost to the first one finds no
    // row here and can't overwrite it. The contact columns are replaced even by null, which puts
    // the row back among those of `withoutContact`.
    const replace = getDb().prepare(`UPDATE forms_submissions SET payload_enc = @payload_enc,
      contact_name_enc = @contact_name_enc, contact_email_enc = @contact_email_enc, contact_phone_enc = @contact_phone_enc
      WHERE envelope_id = @envelope_id AND practice_id = @practiceId`)
    getDb().transaction(() => submissions.forEach((row) => replace.run({ ...row, practiceId })))()
  }

  /** An empty part was looked for in vain. */
  function completeContacts(practiceId: string, contacts: (ContactColumns & { submission_id: string })[]): void {
    // IFNULL keeps a part that is already there, so a search that finishes late can't replace a
    // known name. Writing an empty buffer takes the row off the list of `withoutContact`.
    const complete = getDb().prepare(`UPDATE forms_submissions
      SET contact_name_enc = IFNULL(contact_name_enc, @contact_name_enc),
        contact_email_enc = IFNULL(contact_email_enc, @contact_email_enc),
        contact_phone_enc = IFNULL(contact_phone_enc, @contact_phone_enc)
      WHERE submission_id = @submission_id AND practice_id = @practiceId`)
    getDb().transaction(() => contacts.forEach((row) => complete.run({ ...row, practiceId })))()
  }

  function setStatus({ practiceId, sub }: InboxOwner, ids: string[], status: SubmissionStatus, now: number): number {
    const { setStatus, mark } = statements()
    return getDb().transaction(() => {
      // Ids without a row in this practice drop out here and get no mark. SQLite counts a matched
      // row as changed even if it had that status before, so the result is the number of ids
      // found.
      const changed = ids.filter((id) => setStatus.run({ id, practiceId, status, now, changedAt: now }).changes > 0)
      for (const id of changed) mark.run(practiceId, sub, id, status, now)
      return changed.length
    })()
  }

  function remove({ practiceId, sub }: InboxOwner, ids: string[], now: number): number {
    const { passOver, mark } = statements()
    const removeOne = getDb()
      .prepare<[string, string], string>(
        'DELETE FROM forms_submissions WHERE submission_id = ? AND practice_id = ? RETURNING envelope_id',
      )
      .pluck()
    // The deletion, the envelope to pass over and the mark belong together. If the row went
    // without them, the next `insert` could bring the submission back.
    return getDb().transaction(() => {
      let deleted = 0
      for (const id of ids) {
        // RETURNING hands over the envelope id that is needed below and would be gone after the
        // delete. An id given twice finds no row the second time, so it counts once.
        const envelopeId = removeOne.get(id, practiceId)
        if (!envelopeId) continue
        passOver.run(envelopeId, practiceId, now)
        mark.run(practiceId, sub, id, 'deleted', now)
        deleted += 1
      }
      return deleted
    })()
  }

  /** Gives the number of rows that changed. */
  function applyServerStatuses(practiceId: string, now: number): number {
    type Pair = Pick<SubmissionStatusItem, 'status' | 'status_updated_at'> & {
      id: string
      local: string
      changedAt: number | null
    }
    const pairs = getDb()
      .prepare<[string], Pair>(
        `SELECT submission_id id, s.status local, status_changed_at changedAt, server.status, status_updated_at
        FROM forms_submission_server_state server JOIN forms_submissions s USING (submission_id, practice_id)
        WHERE practice_id = ? AND server.status IN ('closed', 'spam')`,
      )
      .all(practiceId)
    // Rows whose merged status equals the local one drop out, so the returned number covers real
    // changes. The null `changedAt` keeps the time at which a person last changed the status, and
    // no mark is written here.
    const changes = pairs.flatMap(({ id, local, changedAt, ...server }) => {
      const status = mergedStatus({ status: statusOf(local), changedAt }, server)
      return status === statusOf(local) ? [] : [{ id, status, practiceId, now, changedAt: null }]
    })
    getDb().transaction(() => changes.forEach((change) => statements().setStatus.run(change)))()
    return changes.length
  }

  /** The newest of each status, so that old new ones aren't buried under newer done ones. */
  function list(practiceId: string, most: number): SubmissionRow[] {
    // The condition goes into the SQL as text, so it must remain one of the fixed strings below.
    const newest = (condition: string) =>
      getDb()
        .prepare<[string, number], SubmissionRow>(
          `SELECT ${ROWS} WHERE practice_id = ? AND ${condition} ORDER BY received_at DESC LIMIT ?`,
        )
        .all(practiceId, most)
    // The limit applies to each group: with `most` at 50, up to 150 rows come back. The first
    // group also takes statuses that `statusOf` doesn't know, in line with reading them as new.
    // The sort then merges the groups by date.
    return [`s.status NOT IN ('done', 'spam')`, `s.status = 'done'`, `s.status = 'spam'`]
      .flatMap(newest)
      .sort((one, other) => other.received_at - one.received_at)
  }

  return {
    insert,
    // `insert` measures the age of submissions against the moment noted here, separately for each
    // person and practice.
    noteFirstRead: (inbox: InboxOwner, now: number) => void keepSettled(getDb(), ownerId(inbox), now, 'inbox'),
    /** When this computer first read the inbox; 0 if it hasn't. */
    knownSince: (inbox: InboxOwner) => knownSince(getDb(), ownerId(inbox), 'inbox'),
    replaceSealed,
    /** Those that don't say everything about who sent them, newest first. */
    withoutContact: (practiceId: string) =>
      getDb()
        .prepare<[string], Pick<Columns, 'submission_id' | 'received_at' | 'packet_session_id' | 'contact_name_enc'>>(
          `SELECT submission_id, received_at, packet_session_id, contact_name_enc FROM forms_submissions
          WHERE practice_id = ? AND (contact_name_enc IS NULL OR contact_email_enc IS NULL OR contact_phone_enc IS NULL)
          ORDER BY received_at DESC`,
        )
        .all(practiceId),
    completeContacts,
    setStatus,
    remove,
    applyServerStatuses,
    list,
    get: (practiceId: string, id: string) =>
      getDb()
        .prepare<[string, string], SubmissionRow & NewSubmission>(
          `SELECT payload_enc, ${ROWS} WHERE practice_id = ? AND submission_id = ?`,
        )
        .get(practiceId, id) ?? null,
    // Leaves the contact columns alone, unlike `replaceSealed`.
    replacePayload: (practiceId: string, id: string, payload: Buffer) =>
      getDb()
        .prepare('UPDATE forms_submissions SET payload_enc = ? WHERE practice_id = ? AND submission_id = ?')
        .run(payload, practiceId, id),
    // Asks for the mark of this person. The passed-over envelopes wouldn't do, as they are kept
    // per practice and also hold later copies of a submission.
    wasDeleted: ({ practiceId, sub }: InboxOwner, id: string) =>
      statements().marksOf.get(practiceId, sub, JSON.stringify([id]))?.mark === 'deleted',
    /** The forms of one run through a packet count once, as they are one row of the inbox. */
    newCount: (practiceId: string) =>
      getDb()
        .prepare<[string], number>(
          `SELECT COUNT(DISTINCT IFNULL(packet_session_id, submission_id)) FROM forms_submissions
          WHERE practice_id = ? AND status = 'new'`,
        )
        .pluck()
        .get(practiceId) ?? 0,
  }
}
