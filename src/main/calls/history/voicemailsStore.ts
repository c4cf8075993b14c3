/*
 * Reads and writes voicemails in SQLite, taking line, number and time from the call each one
 * belongs to. The lists and single lookups share one query builder that varies only the condition,
 * sorts newest first and leaves the audio out, so a recording is loaded by a separate read.
 * Marking a voicemail as listened also passes the voicemail and its call to the settled store.
 */
import type { Database } from 'better-sqlite3'

import type { VoicemailRow } from '#main/calls/feed/callsStore.ts'
import { keepSettled } from '#main/lines/feed/settledStore.ts'
import type { VoicemailRecord } from '#shared/calls/callHistory.ts'

import { IS_PARTY, partiesOf } from './callHistoryStore.ts'

const FROM = 'FROM voicemails JOIN calls ON calls.id = call_id'
// Without the index, SQLite reads through each row's audio to reach the columns behind it.
const SELECT = `SELECT voicemails.id, call_id, line_id, from_number, created_at, voicemails.duration_s, listened_at
  FROM voicemails INDEXED BY idx_voicemails_call JOIN calls AS one ON one.id = call_id`

export function createVoicemailsStore(getDb: () => Database) {
  // The condition becomes part of the SQL text, so it must be fixed text from this code with
  // exactly one placeholder. The value for it is bound first and the limit second.
  const select = (where: string, id: string, limit: number) =>
    getDb()
      .prepare<[string, number], VoicemailRecord>(`${SELECT} WHERE ${where} ORDER BY created_at DESC LIMIT ?`)
      .all(id, limit)

  return {
    ofLine: (lineId: string, limit: number) => select('line_id = ?', lineId, limit),
    withNumbers: (phones: readonly string[], limit: number) => select(IS_PARTY, partiesOf(phones), limit),
    /**
     * Without the recordings of answered calls, which would soon push older voicemails out of the limit. With a time, also
     * all since then that nobody has heard or marked.
     */
    ofPractice(practiceId: string, limit: number, waitingSince: number | null): VoicemailRecord[] {
      const ofLines = 'line_id IN (SELECT id FROM lines WHERE practice_id = ?)'
      const newest = select(`outcome IN ('voicemail', 'missed', 'no_answer') AND ${ofLines}`, practiceId, limit)
      const oldest = newest.at(-1)
      // A list shorter than the limit was not cut off. The check for a last row also covers a
      // limit of 0, where an empty list is not shorter than the limit.
      if (waitingSince === null || newest.length < limit || !oldest) return newest
      const unheard = getDb()
        .prepare<[string, number, number], VoicemailRecord>(
          `${SELECT} WHERE ${ofLines} AND created_at >= ? AND created_at < ? AND listened_at IS NULL AND done_at IS NULL
           ORDER BY created_at DESC`,
        )
        .all(practiceId, waitingSince, oldest.created_at)
      // The second query stops strictly before the oldest listed row, so nothing appears twice.
      // With the oldest at 1000 and a waiting time of 400, it adds unheard rows from 400 to 999.
      return [...newest, ...unheard]
    },
    get: (id: string) => select('voicemails.id = ?', id, 1)[0] ?? null,
    ofCall: (callId: string) => select('call_id = ?', callId, 1)[0] ?? null,
    markListened(id: string, at: number): void {
      keepSettled(getDb(), id, at)
      // The first listening time stays when this runs again. An id without a row returns no call,
      // so the call is then not settled.
      const callId = getDb()
        .prepare<[number, string], string>(
          'UPDATE voicemails SET listened_at = ifnull(listened_at, ?) WHERE id = ? RETURNING call_id',
        )
        .pluck()
        .get(at, id)
      if (callId) keepSettled(getDb(), callId, at, 'heard')
    },
    // Saving the same id again replaces the audio but keeps the listening time. A null duration
    // does not erase a known one: 12 stored and null given leaves 12.
    saveRecording: (row: VoicemailRow): void =>
      void getDb()
        .prepare(
          `INSERT INTO voicemails (id, call_id, audio_path_enc, audio_path_nonce, duration_s)
           VALUES (@id, @call_id, @audio, '', @duration_s)
           ON CONFLICT (id) DO UPDATE SET call_id = excluded.call_id, audio_path_enc = excluded.audio_path_enc,
             audio_path_nonce = '', duration_s = coalesce(excluded.duration_s, voicemails.duration_s)`,
        )
        .run(row),
    audio: (id: string) =>
      getDb()
        .prepare<[string], { line_id: string; audio: string; duration_s: number | null }>(
          `SELECT line_id, audio_path_enc AS audio, voicemails.duration_s ${FROM} WHERE voicemails.id = ?`,
        )
        .get(id) ?? null,
  }
}

export type VoicemailsStore = ReturnType<typeof createVoicemailsStore>
