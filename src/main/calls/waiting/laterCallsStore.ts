/*
 * Reads the calls exchanged with one number in a window of time and turns each row into what it
 * means as a follow-up. SQL matches on the last digits only, so callers must compare the full
 * numbers themselves.
 */
import type { Database } from 'better-sqlite3'

import { parseAiTransfer } from '#main/calls/feed/callColumns.ts'
import { LAST_DIGITS } from '#main/core/database/callParty.ts'
import { perConnection } from '#main/core/database/perConnection.ts'
import type { FollowUp } from '#shared/calls/callHistory.ts'
import { phoneKey } from '#shared/clients/phone.ts'
import { followUpOf } from '#shared/messages/waiting.ts'

/** A call with a number after its owner had turned to the practice. */
export interface LaterCall {
  lineId: string
  phone: string
  at: number
  was: FollowUp
  outbound: boolean
  seconds: number | null
}

interface Row {
  line_id: string
  direction: string
  phone: string
  outcome: string
  duration_s: number | null
  created_at: number
  ai_transfer: string | null
  asked: 0 | 1
}

export function createLaterCallsStore(getDb: () => Database) {
  // The window leaves out its start and includes its end, so windows that meet neither overlap nor
  // leave a gap: after a read from 100 on, a read from 50 to 100 adds the call made at exactly
  // 100.
  const select = perConnection(getDb, (db) =>
    db.prepare<[string, number, number], Row>(
      `SELECT line_id, direction, iif(direction = 'outbound', to_number, from_number) AS phone, outcome, duration_s, created_at, ai_transfer,
         EXISTS (SELECT 1 FROM callback_requests WHERE call_id = calls.id) AS asked
       FROM calls WHERE ${LAST_DIGITS} = ? AND created_at > ? AND created_at <= ?
       ORDER BY created_at DESC`,
    ),
  )

  /** On any line, newest first. Numbers abroad with the same last digits are among them. */
  return (phone: string, since: number, until: number): LaterCall[] => {
    // A phone that yields no key has no calls, and the query is skipped.
    const key = phoneKey(phone)
    if (!key) return []
    return select()
      .all(key, since, until)
      .flatMap(({ line_id: lineId, created_at: at, ai_transfer, asked, phone: number, ...call }) => {
        const was = followUpOf({ ...call, ai_transfer: parseAiTransfer(ai_transfer) ?? null, callback: asked === 1 })
        const outbound = call.direction === 'outbound'
        // Calls that don't count as a follow-up drop out here, so fewer may come back than were
        // read.
        return was ? [{ lineId, phone: number, at, was, outbound, seconds: call.duration_s }] : []
      })
  }
}

export type LaterCallsStore = ReturnType<typeof createLaterCallsStore>
