import { LAST_DIGITS } from '#main/core/database/callParty.ts'

const voicemailIs = (state: 'heard' | 'unheard') =>
  `EXISTS (SELECT 1 FROM voicemails AS message
    WHERE message.call_id = one.id AND message.listened_at IS ${state === 'heard' ? 'NOT NULL' : 'NULL'})`

/**
 * Whether a caller whom nobody answered still waits, for a query of `calls AS one`. A call back that wasn't answered
 * settles a missed call, but no voicemail that nobody has heard. Neither does a call that was forwarded to a phone which
 * nobody picked up.
 */
export const CALLER_WAITS = `one.direction <> 'outbound' AND one.outcome IN ('missed', 'no_answer', 'voicemail')
  AND one.seen_at IS NULL AND one.done_at IS NULL AND NOT ${voicemailIs('heard')}
  AND (one.from_number = '' OR NOT EXISTS (
    SELECT 1 FROM calls WHERE ${LAST_DIGITS} = substr(one.from_number, -10) AND created_at > one.created_at
      AND (outcome = 'answered' OR outcome = 'forwarded' AND duration_s > 0
        OR direction = 'outbound' AND outcome <> 'failed' AND NOT ${voicemailIs('unheard')})))`

export function withOlder<Row extends { id: string }>(newest: Row[], older: readonly Row[]): Row[] {
  const listed = new Set(newest.map(({ id }) => id))
  return [...newest, ...older.filter(({ id }) => !listed.has(id))]
}
