import type { Database } from 'better-sqlite3'

import { perConnection } from '#main/core/database/perConnection.ts'
import { writeFromFeed } from '#main/lines/feed/feedStore.ts'
import { SETTLED_AT } from '#main/lines/feed/settledStore.ts'

import { SELECT_CALLS, type StoredCall } from './storedCall.ts'

export interface CallRow {
  id: string
  line_id: string
  direction: string
  from_number: string
  to_number: string
  duration_s: number | null
  outcome: string
  created_at: number
}

export interface VoicemailRow {
  id: string
  call_id: string
  /** The audio sealed to the line, or its location. */
  audio: string
  duration_s: number | null
}

/** What the service says of a call that isn't over. */
const UNFINISHED = `(calls.outcome IN ('ringing', 'screening')
  OR calls.outcome = 'forwarded' AND ifnull(calls.duration_s, 0) = 0)`

const isCrisis = (row: 'calls' | 'excluded') => `${row}.outcome LIKE 'crisis\\_%' ESCAPE '\\'`

/**
 * A possible crisis stays one, whatever became of the call. A later, plainer outcome doesn't take back what the AI
 * receptionist or screening did, nor who else had the call a voicemail.
 */
const KEEPS_OUTCOME = `(${isCrisis('calls')} AND NOT ${isCrisis('excluded')}
  OR calls.outcome IN ('ai_handled', 'screened_out') AND excluded.outcome IN ('missed', 'no_answer', 'ringing', 'answered')
  OR calls.outcome = 'voicemail'
    AND excluded.outcome IN ('ai_handled', 'screened_out', 'forwarded', 'ringing', 'answered'))`

const INSERT = `INSERT INTO calls (id, line_id, direction, from_number, to_number, duration_s, outcome, created_at, seen_at)
  VALUES (@id, @line_id, @direction, @from_number, @to_number, @duration_s, @outcome, @created_at, ${SETTLED_AT})
  ON CONFLICT (id) DO UPDATE SET
    from_number = CASE WHEN excluded.from_number <> '' THEN excluded.from_number ELSE calls.from_number END,
    to_number = CASE WHEN excluded.to_number <> '' THEN excluded.to_number ELSE calls.to_number END,`

/** The row may have been made by the call's recording, which doesn't tell the direction. */
const UPSERT_LOG = `${INSERT}
    direction = CASE WHEN @saysDirection THEN excluded.direction ELSE calls.direction END,
    duration_s = CASE WHEN calls.outcome = 'answered' AND excluded.outcome IN ('missed', 'no_answer')
      THEN calls.duration_s ELSE coalesce(excluded.duration_s, calls.duration_s) END,
    outcome = CASE
      WHEN ${KEEPS_OUTCOME} THEN calls.outcome
      WHEN ${UNFINISHED} THEN excluded.outcome
      WHEN excluded.outcome <> 'missed' AND NOT (calls.outcome = 'answered' AND excluded.outcome = 'no_answer')
        THEN excluded.outcome
      ELSE calls.outcome END`

/** The service's row can lag behind an answer on this computer. */
const STAYS_ANSWERED = `calls.outcome = 'answered' AND excluded.outcome IN ('missed', 'no_answer')`

const UPSERT_FETCHED = `${INSERT}
    duration_s = iif(${STAYS_ANSWERED}, calls.duration_s, excluded.duration_s),
    outcome = iif(${STAYS_ANSWERED} OR ${KEEPS_OUTCOME}, calls.outcome, excluded.outcome)`

export function createCallsStore(getDb: () => Database) {
  const upsert = (row: CallRow, outcome: string) =>
    getDb()
      .prepare(`${INSERT} duration_s = coalesce(excluded.duration_s, calls.duration_s), outcome = ${outcome}`)
      .run(row)

  const byId = perConnection(getDb, (db) => db.prepare<[string], StoredCall>(`${SELECT_CALLS} WHERE one.id = ?`))

  return {
    get: (id: string): StoredCall | null => byId().get(id) ?? null,
    /** Whoever talks on the line, or is being called from it. A call's length is known once it is over. */
    talksOn: (lineId: string, since: number): string[] =>
      getDb()
        .prepare<[string, number], string>(
          `SELECT id FROM calls WHERE line_id = ? AND created_at > ? AND ifnull(duration_s, 0) = 0
             AND (outcome = 'answered' OR outcome = 'ringing' AND direction = 'outbound')`,
        )
        .pluck()
        .all(lineId, since),
    /** Idempotent: the feed delivers the same item repeatedly. */
    storeItem: <T>(work: () => T): T => writeFromFeed(getDb(), getDb().transaction(work)),
    outcomeOf: (id: string): string | null =>
      getDb().prepare<[string], string>('SELECT outcome FROM calls WHERE id = ?').pluck().get(id) ?? null,
    saveLog: (row: CallRow, saysDirection: boolean): void =>
      void getDb()
        .prepare(UPSERT_LOG)
        .run({ ...row, saysDirection: Number(saysDirection) }),
    saveFetched: (row: CallRow): void => void getDb().prepare(UPSERT_FETCHED).run(row),
    saveVoicemailCall: (row: CallRow): void =>
      void upsert(row, `iif(${isCrisis('calls')}, calls.outcome, excluded.outcome)`),
    /** For a call's recording; the call's outcome arrives separately. */
    saveCall: (row: CallRow): void => void upsert(row, 'calls.outcome'),
    /** The call log may only say "answered". Nobody here has talked with the caller then. */
    saveAiCall: (row: CallRow): void =>
      void upsert(
        row,
        `iif(calls.outcome = 'answered' AND calls.answered_by_name IS NULL, excluded.outcome, calls.outcome)`,
      ),
    /** The columns come from the code's own builders, never from outside. */
    setColumns(id: string, columns: Readonly<Record<string, string | number | null>>): boolean {
      const names = Object.keys(columns).filter((name) => /^[a-z_]+$/.test(name))
      if (names.length === 0) return false
      const sets = names.map((name) => `${name} = @${name}`).join(', ')
      return (
        getDb()
          .prepare(`UPDATE calls SET ${sets} WHERE id = @id`)
          .run({ ...columns, id }).changes > 0
      )
    },
    recordingIsDeleted: (callId: string): boolean =>
      getDb().prepare<[string], number>('SELECT recording_deleted FROM calls WHERE id = ?').pluck().get(callId) === 1,
    hasVoicemail: (id: string): boolean =>
      getDb().prepare('SELECT 1 FROM voicemails WHERE id = ?').get(id) !== undefined,
    /** False when it already existed. */
    addVoicemail: (voicemail: VoicemailRow): boolean =>
      getDb()
        .prepare(
          `INSERT OR IGNORE INTO voicemails (id, call_id, audio_path_enc, audio_path_nonce, duration_s, listened_at)
           VALUES (@id, @call_id, @audio, '', @duration_s, ${SETTLED_AT})`,
        )
        .run(voicemail).changes > 0,
    setVoicemailTranscript: (callId: string, sealed: string, nonce: string | null): boolean =>
      getDb()
        .prepare(
          'UPDATE voicemails SET transcript_enc = @sealed, transcript_nonce = @nonce WHERE call_id = @callId AND transcript_enc IS NOT @sealed',
        )
        .run({ sealed, nonce, callId }).changes > 0,
    addTranscript: (id: string, callId: string, sealed: string, nonce: string): boolean =>
      getDb()
        .prepare(
          'INSERT OR IGNORE INTO call_transcripts (id, call_id, transcript_enc, transcript_nonce) VALUES (?, ?, ?, ?)',
        )
        .run(id, callId, sealed, nonce).changes > 0,
  }
}

export type CallsStore = ReturnType<typeof createCallsStore>
