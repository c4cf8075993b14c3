/*
 * Reads and writes calls in the local database, and offers the same two reads, a page of calls and
 * the calls whose callers may still wait, for a line, a practice or a set of phone numbers. A
 * scope is a piece of SQL with one placeholder, which those reads build into their own queries.
 * Separate queries find the last call with each number and count calls for statistics. The writes
 * add calls rung on this computer, remove unanswered ones, keep local marks and drop recordings.
 * The database is asked for anew on each use, so no handle or prepared statement outlives a call.
 */
import type { Database } from 'better-sqlite3'

import { parseAiTransfer } from '#main/calls/feed/callColumns.ts'
import type { CallRow } from '#main/calls/feed/callsStore.ts'
import { SELECT_CALLS, type StoredCall } from '#main/calls/feed/storedCall.ts'
import { LAST_DIGITS } from '#main/core/database/callParty.ts'
import { forgetSettled, keepSettled } from '#main/lines/feed/settledStore.ts'
import type { HandedOn, LineCallSummary } from '#shared/calls/callHistory.ts'
import { AI_GREETING_S, kindOf, remoteNumber, type LatestCall } from '#shared/calls/callKind.ts'
import { parseScreeningColumn } from '#shared/calls/callScreening.ts'
import { phoneKey } from '#shared/clients/phone.ts'
import { GREETED_S } from '#shared/messages/waiting.ts'

/**
 * `removeUnanswered` finds a row by its `server_call_id` together with the line. A row where it is
 * null never matches there, because SQL's `=` is not true for null.
 */
export interface LocalCallRow extends CallRow {
  /** The service's id of an inbound call, when the ring carried one. */
  server_call_id: string | null
}

export interface Page {
  limit: number
  offset: number
}

/**
 * Clearing `crisis_handled_at` makes a call match again, which is how an undo brings it back. The
 * `one.` prefix ties this text to queries that give the calls table that alias. `mayWait` pins an
 * index for it, and SQLite refuses a query whose pinned index can't be used, so a change to this
 * condition has to keep fitting that index.
 */
const UNHANDLED_CRISIS = `one.outcome IN ('crisis_escalated', 'crisis_988') AND one.crisis_handled_at IS NULL`
/** Nobody answered, as far as is known, and nobody marked it. Whether the caller still waits follows from later calls. */
const UNMARKED = `one.direction <> 'outbound'
  AND ifnull(one.done_at, ifnull(one.seen_at, 0)) < one.created_at + (${GREETED_S} + ifnull(one.duration_s, 0)) * 1000
  AND (one.outcome IN ('missed', 'no_answer', 'voicemail', 'failed', 'ringing', 'screening')
    OR one.outcome = 'forwarded' AND one.duration_s = 0
    OR one.outcome = 'screened_out' AND json_extract(one.screening, '$.caller_left') = 1
    OR one.outcome = 'ai_handled' AND one.duration_s BETWEEN 1 AND ${AI_GREETING_S - 1}
    OR json_extract(one.ai_transfer, '$.status') IN ('missed', 'ringing'))`

/** The AI receptionist took a wish for a call back, and nobody marked it. */
const ASKED = 'EXISTS (SELECT 1 FROM callback_requests asked WHERE asked.call_id = one.id AND asked.done_at IS NULL)'

/** The last call with each number, and with each that passed on, before it did. The index on the numbers finds them. */
const LATEST = `WITH asked (party, until) AS (
    SELECT DISTINCT ${LAST_DIGITS}, 9e99 FROM calls
    UNION ALL SELECT value ->> 'party', value ->> 'until' FROM json_each(?)
  )
  SELECT direction, from_number, to_number, outcome, line_id, created_at, screening, ai_transfer,
    EXISTS (SELECT 1 FROM callback_requests WHERE call_id = calls.id) AS asked
  FROM asked JOIN calls ON calls.rowid = (
    SELECT rowid FROM calls WHERE ${LAST_DIGITS} = party AND created_at < until
      AND NOT (direction = 'outbound' AND outcome = 'failed')
    ORDER BY created_at DESC LIMIT 1
  )
  WHERE party <> ''`

interface LatestRow extends Pick<
  StoredCall,
  'direction' | 'from_number' | 'to_number' | 'outcome' | 'line_id' | 'created_at' | 'screening' | 'ai_transfer'
> {
  /**
   * 1 when the call has any callback request, including one that is done. `ASKED` above counts
   * only those still open.
   */
  asked: 0 | 1
}

/** For `IN (SELECT value FROM json_each(?))`. Numbers abroad with the same last digits are found too. */
export const partiesOf = (phones: readonly string[]): string =>
  JSON.stringify(phones.flatMap((phone) => phoneKey(phone) || []))
/**
 * Takes one bound value, the JSON list from `partiesOf`. Phones without a key are left out of that
 * list, so if none has one, the list is `[]` and no call matches.
 */
export const IS_PARTY = `${LAST_DIGITS} IN (SELECT value FROM json_each(?))`

export function createCallHistoryStore(getDb: () => Database) {
  // `where` must hold exactly one placeholder, and it has to come first in each query, because
  // `id` is bound ahead of the numbers. It is used both on the bare calls table and next to
  // `SELECT_CALLS`, so its column names have to be clear in both places.
  function scope(where: string, id: string) {
    const select = (condition: string, ...values: number[]) =>
      getDb()
        .prepare<[string, ...number[]], StoredCall>(`${SELECT_CALLS} ${condition}`)
        .all(id, ...values)
    // In `newestFirst`, a limit of 50 with an offset of 100 gives the 101st to the 150th newest
    // call. The outer query sorts again because `IN` keeps no order. `mayWait` joins two lists
    // with their own time limits, crises first, so its result is newest first within each part but
    // not as a whole.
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
          `WHERE ${where} AND (${UNMARKED} OR ${ASKED}) AND created_at <= ? AND created_at >= ? ORDER BY created_at DESC`,
          before,
          othersSince,
        ),
      ],
    }
  }

  return {
    ofLine: (lineId: string) => scope('line_id = ?', lineId),
    ofPractice: (practiceId: string) => scope('line_id IN (SELECT id FROM lines WHERE practice_id = ?)', practiceId),
    withNumbers: (phones: readonly string[]) => scope(IS_PARTY, partiesOf(phones)),
    // A number can come back twice: once with its very last call, and once with the last call
    // before it was handed on. The time limit is strict, so a call made exactly at `until` is not
    // found. A phone without a key matches nothing. Failed outbound calls are passed over, so an
    // earlier call stands for the number instead.
    latest: (handedOn: readonly HandedOn[]): LatestCall[] =>
      getDb()
        .prepare<[string], LatestRow>(LATEST)
        .all(JSON.stringify(handedOn.map(({ phone, until }) => ({ party: phoneKey(phone), until }))))
        .map(({ asked, ...row }) => {
          // The query returns `screening` and `ai_transfer` as stored text, and `kindOf` is given
          // the parsed values.
          const screening = parseScreeningColumn(row.screening)
          const call = {
            ...row,
            screening,
            ai_transfer: parseAiTransfer(row.ai_transfer) ?? null,
            callback: asked === 1,
          }
          return { phone: remoteNumber(row), at: row.created_at, kind: kindOf(call, false), line_id: row.line_id }
        }),
    // A row whose id is already in the table stays as it is, so adding the same call twice does no
    // harm and never overwrites what was stored since.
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
      // `UNMARKED` reads `seen_at` only while `done_at` is null, and compares it with the end of
      // the greeting and the call. For a call of 60 seconds, a mark earlier than `GREETED_S` + 60
      // seconds after `created_at` doesn't count.
      getDb().prepare('UPDATE calls SET seen_at = ? WHERE id = ?').run(at, id)
    },
    forgetRecording(callId: string): void {
      const db = getDb()
      // Both changes hold or neither does, so no call is flagged while its audio stays, or loses
      // its audio without the flag. Inside another transaction, better-sqlite3 runs this as a
      // savepoint.
      db.transaction(() => {
        db.prepare('DELETE FROM voicemails WHERE call_id = ?').run(callId)
        db.prepare('UPDATE calls SET recording_deleted = 1 WHERE id = ?').run(callId)
      })()
    },
    // Outcomes without calls are absent from the result rather than 0. `raw()` gives each row as a
    // pair, which `Object.fromEntries` needs.
    countByOutcome: (lineId: string, since: number): Record<string, number> =>
      Object.fromEntries(
        getDb()
          .prepare<[string, number], [string, number]>(
            'SELECT outcome, count(*) FROM calls WHERE line_id = ? AND created_at >= ? GROUP BY outcome',
          )
          .raw()
          .all(lineId, since),
      ),
    // Without calls there is still one row, with a total of 0 and an average of null. Calls
    // without a duration count in the total but not in the average: 30, null and 61 seconds give 3
    // calls and 46 seconds. An average that rounds to 0 becomes null too.
    summary: (lineId: string, since: number) =>
      getDb()
        .prepare(
          `SELECT count(*) AS total_calls, nullif(round(avg(duration_s)), 0) AS avg_duration_s
           FROM calls WHERE line_id = ? AND created_at >= ?`,
        )
        .get(lineId, since) as Pick<LineCallSummary, 'total_calls' | 'avg_duration_s'>,
  }
}

export type CallHistoryStore = ReturnType<typeof createCallHistoryStore>
