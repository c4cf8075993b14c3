import { settledAt } from '#main/lines/feed/settledStore.ts'
import type { CallHistoryRow } from '#shared/calls/callHistory.ts'
import { isCrisisOutcome } from '#shared/calls/callKind.ts'
import { parseScreeningColumn } from '#shared/calls/callScreening.ts'

import { parseAiTransfer, parseCrisisSteps } from './callColumns.ts'

/** A call as it is stored, without what follows from other calls. */
export type ReadCall = Omit<CallHistoryRow, 'waits' | 'ended_by' | 'followed_by'>

type Parsed = 'recording_deleted' | 'caller_shut' | 'crisis_steps' | 'screening' | 'ai_transfer' | 'callback'

export interface StoredCall extends Omit<ReadCall, Parsed> {
  recording_deleted: number
  caller_shut: number
  crisis_steps: string | null
  screening: string | null
  ai_transfer: string | null
}

/** Reads calls as `one`. */
export const SELECT_CALLS = `SELECT one.*, iif(one.recording_deleted = 1, ${settledAt('heard', 'one.id')},
  (SELECT min(ifnull(listened_at, 0)) FROM voicemails WHERE call_id = one.id)) AS heard_at FROM calls AS one`

/** The row becomes the answer: copies of hundreds of wide rows take longer than reading them. */
export function readCall(row: StoredCall, callback: CallHistoryRow['callback']): ReadCall {
  const deleted = row.recording_deleted === 1
  const steps = row.crisis_steps ? parseCrisisSteps(row.crisis_steps) : null
  return Object.assign(row, {
    recording_deleted: deleted,
    caller_shut: row.caller_shut === 1,
    outcome: deleted && row.outcome === 'voicemail' ? 'missed' : row.outcome,
    crisis_steps: steps?.length ? steps : null,
    // Some marks hold on this computer alone.
    crisis_handled_at: row.crisis_handled_at ?? (isCrisisOutcome(row.outcome) ? row.seen_at : null),
    screening: parseScreeningColumn(row.screening),
    ai_transfer: parseAiTransfer(row.ai_transfer) ?? null,
    callback,
  })
}
