import type { Database } from 'better-sqlite3'

import type { CallRow } from '#main/calls/feed/callsStore.ts'
import { SELECT_CALLS, type StoredCall } from '#main/calls/feed/storedCall.ts'
import { forgetSettled, keepSettled } from '#main/lines/feed/settledStore.ts'
import type { LineCallSummary } from '#shared/callHistory.ts'

export interface LocalCallRow extends CallRow {
  /** The service's id of an inbound call, when the ring carried one. */
  server_call_id: string | null
}

export interface Page {
  limit: number
  offset: number
}

const UNHANDLED_CRISIS = `one.outcome IN ('crisis_escalated', 'crisis_988') AND one.crisis_handled_at IS NULL`
/** Nobody answered, and nobody marked it. Whether the caller still waits follows from later calls. */
const UNMARKED = `one.direction <> 'outbound' AND one.done_at IS NULL AND one.seen_at IS NULL
  AND (one.outcome IN ('missed', 'no_answer', 'voicemail') OR json_extract(one.ai_transfer, '$.status') = 'missed')`

export function createCallHistoryStore(getDb: () => Database) {
  function scope(where: string, id: string) {
    const select = (condition: string, ...values: number[]) =>
      getDb()
        .prepare<[string, ...number[]], StoredCall>(`${SELECT_CALLS} ${condition}`)
        .all(id, ...values)
    return {
      newestFirst: ({ limit, offset }: Page): StoredCall[] =>
        select(
          // The index alone finds the page; only its rows are read whole.
          `WHERE one.rowid IN (SELECT rowid FROM calls WHERE ${where} ORDER BY created_at DESC LIMIT ? OFFSET ?)
             ORDER BY created_at DESC`,
          limit,
          offset,
        ),
      /** The calls up to a moment whose callers may still wait. */
      mayWait: (before: number, { crisesSince, othersSince }: { crisesSince: number; othersSince: number }) => [
        ...select(
          `INDEXED BY idx_calls_unhandled_crisis
             WHERE ${where} AND ${UNHANDLED_CRISIS} AND created_at <= ? AND created_at >= ? ORDER BY created_at DESC`,
          before,
          crisesSince,
        ),
        ...select(
          `WHERE ${where} AND ${UNMARKED} AND created_at <= ? AND created_at >= ? ORDER BY created_at DESC`,
          before,
          othersSince,
        ),
      ],
    }
  }

  return {
    ofLine: (lineId: string) => scope('line_id = ?', lineId),
    ofPractice: (practiceId: string) => scope('line_id IN (SELECT id FROM lines WHERE practice_id = ?)', practiceId),
    addLocal: (row: LocalCallRow): void =>
      void getDb()
        .prepare(
          `INSERT OR IGNORE INTO calls
             (id, line_id, direction, from_number, to_number, duration_s, outcome, created_at, server_call_id)
           VALUES (@id, @line_id, @direction, @from_number, @to_number, @duration_s, @outcome, @created_at, @server_call_id)`,
        )
        .run(row),
    /** The rows of rings that ended here without an answer. Answers how many there were. */
    removeUnanswered: (lineId: string, serverCallId: string): number =>
      getDb()
        .prepare(`DELETE FROM calls WHERE line_id = ? AND server_call_id = ? AND outcome IN ('missed', 'failed')`)
        .run(lineId, serverCallId).changes,
    /** A mark that only this computer keeps. Null takes it back. */
    markDoneHere(id: string, at: number | null): void {
      if (at === null) forgetSettled(getDb(), id)
      else keepSettled(getDb(), id, at)
      getDb().prepare('UPDATE calls SET seen_at = ? WHERE id = ?').run(at, id)
    },
    forgetRecording(callId: string): void {
      const db = getDb()
      db.transaction(() => {
        db.prepare('DELETE FROM voicemails WHERE call_id = ?').run(callId)
        db.prepare('UPDATE calls SET recording_deleted = 1 WHERE id = ?').run(callId)
      })()
    },
    countByOutcome: (lineId: string, since: number): Record<string, number> =>
      Object.fromEntries(
        getDb()
          .prepare<[string, number], [string, number]>(
            'SELECT outcome, count(*) FROM calls WHERE line_id = ? AND created_at >= ? GROUP BY outcome',
          )
          .raw()
          .all(lineId, since),
      ),
    summary: (lineId: string, since: number) =>
      getDb()
        .prepare(
          `SELECT count(*) AS total_calls, nullif(round(avg(duration_s)), 0) AS avg_duration_s,
             (SELECT count(*) FROM voicemails JOIN calls ON calls.id = call_id
              WHERE line_id = @lineId AND listened_at IS NULL AND outcome IN ('voicemail', 'missed', 'no_answer')
             ) AS unlistened_voicemails
           FROM calls WHERE line_id = @lineId AND created_at >= @since`,
        )
        .get({ lineId, since }) as LineCallSummary,
  }
}

export type CallHistoryStore = ReturnType<typeof createCallHistoryStore>
