/*
 * Keeps in SQLite how far each practice's inbox and status feed have been read, the statuses
 * received, and the envelopes that failed together with their ciphertext. A sync run reads the
 * state first, asks which envelope ids of a page are known, and saves its progress as a partial
 * change that is merged into the practice's single row. The inbox pass and the status feed can
 * therefore share that row without wiping each other's columns.
 */
import type { Database } from 'better-sqlite3'

import { perConnection } from '#main/core/database/perConnection.ts'
import { writeFromFeed } from '#main/lines/feed/feedStore.ts'
import type { FailureReason } from '#shared/forms/formsInbox.ts'
import type { SubmissionStatusItem } from '#shared/forms/formsSubmissionStatus.ts'

/**
 * Holds enough to rebuild the envelope, so a retry needs no new download.
 */
export interface FailureRow {
  envelope_id: string
  reason: FailureReason
  key_version: number | null
  ciphertext_b64: string
  meta_enc: Buffer | null
  received_at: number
}

interface SyncState {
  /**
   * 1 or 0, since SQLite has no boolean type and better-sqlite3 refuses to bind one.
   */
  needs_full_pass: number
  last_full_pass_at: number | null
  /** Where the last pass stopped at its page limit. */
  resume_cursor: string | null
  status_since: string | null
}

/**
 * Stands in for a practice without a row, so its first pass is a full one.
 */
const FIRST: SyncState = { needs_full_pass: 1, last_full_pass_at: null, resume_cursor: null, status_since: null }

export type InboxSyncStore = ReturnType<typeof createInboxSyncStore>

/** How far the inbox and the status feed have been read, and the envelopes that didn't open. */
export function createInboxSyncStore(getDb: () => Database) {
  // The ids come as one JSON array, so a single prepared statement serves any number of them.
  // Failed and deleted envelopes count as known too; otherwise each pass would take them in again,
  // and deleted ones would come back.
  const known = perConnection(getDb, (db) =>
    db
      .prepare<[string], string>(`SELECT value FROM json_each(?)
      WHERE EXISTS (SELECT 1 FROM forms_submissions WHERE envelope_id = value)
        OR EXISTS (SELECT 1 FROM forms_envelope_failures WHERE envelope_id = value)
        OR EXISTS (SELECT 1 FROM forms_deleted_envelopes WHERE envelope_id = value)`)
      .pluck(),
  )

  // SELECT * also returns last_synced_at, which the type leaves out but writeState relies on to
  // carry it over.
  const state = (practiceId: string): SyncState =>
    getDb()
      .prepare<[string], SyncState>('SELECT * FROM forms_inbox_sync_state WHERE practice_id = ?')
      .get(practiceId) ?? FIRST

  type Change = Partial<SyncState> & { last_synced_at?: number }

  // REPLACE rewrites the whole row, so every column has to be supplied. Later spreads win: a null
  // for last_synced_at, which FIRST lacks, then the saved row, then the change. Saving only
  // status_since thus keeps the resume cursor.
  function writeState(practiceId: string, change: Change): void {
    getDb()
      .prepare(
        `INSERT OR REPLACE INTO forms_inbox_sync_state
        (practice_id, needs_full_pass, last_full_pass_at, last_synced_at, resume_cursor, status_since)
        VALUES (@practiceId, @needs_full_pass, @last_full_pass_at, @last_synced_at, @resume_cursor, @status_since)`,
      )
      .run({ last_synced_at: null, ...state(practiceId), ...change, practiceId })
  }

  function saveStatusPage(
    practiceId: string,
    items: SubmissionStatusItem[],
    nextSince: string | null,
    now: number,
  ): void {
    const upsert = getDb().prepare(`INSERT OR REPLACE INTO forms_submission_server_state
      (submission_id, practice_id, status, tags, status_updated_at, fetched_at)
      VALUES (@submission_id, @practiceId, @status, @tags, @status_updated_at, @now)`)
    // Items and position are committed together, so the position never moves past statuses that
    // weren't saved. A page without a next position leaves the saved one in place.
    getDb().transaction(() => {
      for (const item of items) upsert.run({ ...item, practiceId, tags: JSON.stringify(item.tags), now })
      if (nextSince && nextSince !== state(practiceId).status_since) writeState(practiceId, { status_since: nextSince })
    })()
  }

  function recordFailures(practiceId: string, failures: FailureRow[], now: number): void {
    // A repeated failure updates only the reason, the time of the last try and the count; the
    // ciphertext, received_at and first_failed_at stay as first recorded.
    const upsert = getDb().prepare(`INSERT INTO forms_envelope_failures
      (envelope_id, practice_id, reason, key_version, ciphertext_b64, meta_enc, received_at, first_failed_at, last_tried_at)
      VALUES (@envelope_id, @practiceId, @reason, @key_version, @ciphertext_b64, @meta_enc, @received_at, @now, @now)
      ON CONFLICT (envelope_id) DO UPDATE SET reason = @reason, last_tried_at = @now, attempts = attempts + 1`)
    getDb().transaction(() => failures.forEach((failure) => upsert.run({ ...failure, practiceId, now })))()
  }

  return {
    state,
    /** Without waiting for the disk: submissions that are stored later take it along. */
    saveState: (practiceId: string, change: Change): void =>
      writeFromFeed(getDb(), () => writeState(practiceId, change)),
    saveStatusPage,
    recordFailures,
    // An empty list becomes "[]", which yields no rows and so an empty set.
    knownAmong: (envelopeIds: string[]) => new Set(known().all(JSON.stringify(envelopeIds))),
    failures: (practiceId: string) =>
      getDb()
        .prepare<[string], FailureRow & { attempts: number }>(
          'SELECT * FROM forms_envelope_failures WHERE practice_id = ? ORDER BY received_at DESC',
        )
        .all(practiceId),
    failureCount: (practiceId: string) =>
      getDb()
        .prepare<[string], number>('SELECT COUNT(*) FROM forms_envelope_failures WHERE practice_id = ?')
        .pluck()
        .get(practiceId) ?? 0,
    /** Without what opened and was no form. */
    unopenedSince: (practiceId: string, since: number) =>
      getDb()
        .prepare<[string, number], number>(
          `SELECT COUNT(*) FROM forms_envelope_failures
          WHERE practice_id = ? AND received_at >= ? AND reason <> 'bad_payload'`,
        )
        .pluck()
        .get(practiceId, since) ?? 0,
  }
}
