/*
 * Builds a complete call row for tests from the few fields a test cares about. The given fields
 * are spread last and so replace the defaults. `crisis_open` is worked out from them: an outcome
 * starting with "crisis_" opens it unless `crisis_handled_at` is set, and an explicit value still
 * wins.
 */
import type { CallHistoryRow } from '#shared/callHistory.ts'

export const TEST_CALLER = '+15035550142'

/** A missed call from `TEST_CALLER`, unless told otherwise. */
export const testCall = (fields: Partial<CallHistoryRow> = {}): CallHistoryRow => ({
  id: 'call',
  line_id: 'front',
  direction: 'inbound',
  from_number: TEST_CALLER,
  to_number: '',
  duration_s: null,
  outcome: 'missed',
  created_at: 1000,
  recording_deleted: false,
  merged_local_id: null,
  server_call_id: null,
  seen_at: null,
  answered_by_name: null,
  called_back_at: null,
  called_back_by_name: null,
  done_at: null,
  done_by_name: null,
  allowed_at: null,
  allowed_by_name: null,
  crisis_open: !!fields.outcome?.startsWith('crisis_') && !fields.crisis_handled_at,
  crisis_status: null,
  crisis_connected_to: null,
  crisis_steps: null,
  crisis_handled_at: null,
  crisis_handled_by_name: null,
  crisis_handled_reason: null,
  screening: null,
  ai_transfer: null,
  callback: null,
  ...fields,
})
