import type { Database } from 'better-sqlite3'

import type { CallRow } from '#main/calls/feed/callsStore.ts'
import { CRISIS_OPEN } from '#main/calls/feed/openCrisis.ts'
import { keepSettled } from '#main/lines/feed/settledStore.ts'
import type { CallHistoryRow, LineCallSummary } from '#shared/callHistory.ts'

import { CALLER_WAITS, withOlder } from './waitingCalls.ts'

type Parsed = 'recording_deleted' | 'crisis_open' | 'crisis_steps' | 'screening' | 'ai_transfer' | 'callback'

export interface StoredCall extends Omit<CallHistoryRow, Parsed> {
  recording_deleted: number
  crisis_open: 0 | 1
  crisis_steps: string | null
  screening: string | null
  ai_transfer: string | null
}

export interface LocalCallRow extends CallRow {
  /** The service's id of an inbound call, when the ring carried one. */
  server_call_id: string | null
}

export interface Page {
  limit: number
  offset: number
  /** Adds the older calls since this moment whose callers still wait. */
  waitingSince: number | null
}

const SELECT = `SELECT one.*, ${CRISIS_OPEN} AS crisis_open FROM calls AS one`

export function createCallHistoryStore(getDb: () => Database) {
  /** The first page also holds every older crisis that is still open. */
  function newestFirst(where: string, id: string, { limit, offset, waitingSince }: Page): StoredCall[] {
    const page = getDb()
      .prepare<[string, number, number], StoredCall>(
        // The index alone finds the page; only its rows are read whole.
        `${SELECT} WHERE one.rowid IN (SELECT rowid FROM calls WHERE ${where} ORDER BY created_at DESC LIMIT ? OFFSET ?)
           ORDER BY created_at DESC`,
      )
      .all(id, limit, offset)
    if (offset > 0 || page.length < limit) return page
    const open = getDb()
      .prepare<[string], StoredCall>(
        `${SELECT} INDEXED BY idx_calls_unhandled_crisis WHERE ${where} AND ${CRISIS_OPEN} ORDER BY created_at DESC`,
      )
      .all(id)
    if (waitingSince === null) return withOlder(page, open)
    const waiting = getDb()
      .prepare<[string, number], StoredCall>(
        `${SELECT} WHERE ${where} AND created_at >= ? AND ${CALLER_WAITS} ORDER BY created_at DESC`,
      )
      .all(id, waitingSince)
    return withOlder(page, [...open, ...waiting])
  }

  return {
    ofLine: (lineId: string, page: Page) => newestFirst('line_id = ?', lineId, page),
    ofPractice: (practiceId: string, page: Page) =>
      newestFirst('line_id IN (SELECT id FROM lines WHERE practice_id = ?)', practiceId, page),
    get: (id: string): StoredCall | null =>
      getDb().prepare<[string], StoredCall>(`${SELECT} WHERE id = ?`).get(id) ?? null,
    /** When the oldest call came that nobody has dealt with: a possible crisis, or one missed since that moment. */
    oldestWaiting: (lineId: string, missedSince: number): number | null =>
      getDb()
        .prepare<[string, number], number | null>(
          `SELECT min(created_at) FROM calls AS one WHERE line_id = ? AND (${CRISIS_OPEN}
             OR created_at >= ? AND outcome IN ('missed', 'no_answer', 'voicemail') AND done_at IS NULL)`,
        )
        .pluck()
        .get(lineId, missedSince) ?? null,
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
    markSeen(id: string, at: number): void {
      keepSettled(getDb(), id, at)
      getDb().prepare('UPDATE calls SET seen_at = ? WHERE id = ? AND seen_at IS NULL').run(at, id)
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
