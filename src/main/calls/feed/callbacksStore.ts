import type { Database } from 'better-sqlite3'

import { keepSettled, SETTLED_AT } from '#main/lines/feed/settledStore.ts'
import { digitsOf } from '#shared/clients/phone.ts'

const SLICE = 500

export interface CallbackRow {
  id: string
  lineId: string
  callId: string | null
  callerPhone: string | null
  /** Where the call itself came from; null for a withheld number. */
  calledFrom: string | null
  bestTime: string | null
  department: string | null
  /** The caller's e-mail address and reason, sealed. */
  detailsEnc: Buffer | null
  createdAt: number
  doneAt: number | null
}

export type NewCallback = Omit<CallbackRow, 'calledFrom' | 'doneAt'>

const COLUMNS = `callback_requests.id, line_id AS lineId, call_id AS callId, caller_phone AS callerPhone,
  (SELECT nullif(from_number, '') FROM calls WHERE calls.id = call_id) AS calledFrom,
  best_time AS bestTime, department, details_enc AS detailsEnc, callback_requests.created_at AS createdAt,
  done_at AS doneAt`

/** Whoever asks to be called at their own number often gives it without the area code, and nobody could call that. */
function withAreaCode(row: CallbackRow): CallbackRow {
  const given = digitsOf(row.callerPhone ?? '')
  return given.length === 7 && row.calledFrom?.endsWith(given) ? { ...row, callerPhone: row.calledFrom } : row
}

export function createCallbacksStore(getDb: () => Database) {
  return {
    /** Not one whose details have to be read again. */
    has: (id: string): boolean =>
      getDb().prepare("SELECT 1 FROM callback_requests WHERE id = ? AND details_enc IS NOT x''").get(id) !== undefined,
    /** What the caller said no longer decrypts. */
    dropDetails: (id: string): void =>
      void getDb().prepare("UPDATE callback_requests SET details_enc = x'' WHERE id = ?").run(id),
    /** False when it already existed. */
    add: (row: NewCallback): boolean =>
      getDb()
        .prepare(
          `INSERT INTO callback_requests
             (id, line_id, call_id, caller_phone, best_time, department, details_enc, created_at, done_at)
           VALUES (@id, @lineId, @callId, @callerPhone, @bestTime, @department, @detailsEnc, @createdAt, ${SETTLED_AT})
           ON CONFLICT (id) DO UPDATE SET details_enc = excluded.details_enc WHERE details_enc = x''`,
        )
        .run(row).changes > 0,
    /** True when it was open; the first completion time is kept. */
    markDone(id: string, at: number): boolean {
      keepSettled(getDb(), id, at)
      const done = getDb().prepare('UPDATE callback_requests SET done_at = ? WHERE id = ? AND done_at IS NULL')
      return done.run(at, id).changes > 0
    },
    listOpen: (practiceId: string): CallbackRow[] =>
      getDb()
        .prepare<[string], CallbackRow>(
          `SELECT ${COLUMNS} FROM callback_requests JOIN lines ON lines.id = line_id
           WHERE lines.practice_id = ? AND done_at IS NULL ORDER BY callback_requests.created_at DESC`,
        )
        .all(practiceId)
        .map(withAreaCode),
    get: (id: string): CallbackRow | null =>
      getDb().prepare<[string], CallbackRow>(`SELECT ${COLUMNS} FROM callback_requests WHERE id = ?`).get(id) ?? null,
    /** One for each call: the newest that is open, else the newest. */
    callbacksForCalls(callIds: string[]): Map<string, CallbackRow> {
      const found = new Map<string, CallbackRow>()
      for (let from = 0; from < callIds.length; from += SLICE) {
        const rows = getDb()
          .prepare<[string], CallbackRow>(
            `SELECT ${COLUMNS} FROM callback_requests WHERE call_id IN (SELECT value FROM json_each(?)) ORDER BY created_at DESC`,
          )
          .all(JSON.stringify(callIds.slice(from, from + SLICE)))
          .map(withAreaCode)
        for (const row of rows) {
          const kept = found.get(row.callId ?? '')
          if (row.callId && (!kept || (kept.doneAt !== null && row.doneAt === null))) found.set(row.callId, row)
        }
      }
      return found
    },
  }
}

export type CallbacksStore = ReturnType<typeof createCallbacksStore>
