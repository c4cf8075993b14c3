/*
 * Checks which local call rows are folded into which service rows, and what the surviving row
 * takes over. Each case fills a fresh database, runs the merge once and compares the rows that
 * remain. The pairing rules are covered by a table of cases, and the adoption of fields and child
 * rows by a separate test.
 */
import { expect, test } from 'vitest'

import { createTestDatabase } from '#main/core/database/testDatabase.ts'

import { mergeLocalCallDuplicates } from './callMergeStore.ts'

type Row = Record<string, string | number | null>

/**
 * Local ids need thirteen digits after `call_` to be found by the merge. Ids such as `s` and `t`
 * therefore stand for the service's rows.
 */
const A = 'call_1700000000000_a'
const B = 'call_1700000000000_b'
const CLIENT = '+15035550142'

const inbound = (id: string, seconds: number, more: Row = {}): Row => ({
  id,
  line_id: 'front',
  direction: 'inbound',
  from_number: CLIENT,
  to_number: '',
  outcome: 'missed',
  created_at: seconds * 1000,
  ...more,
})
const outbound = (id: string, seconds: number, to_number = CLIENT) =>
  inbound(id, seconds, { direction: 'outbound', from_number: '', to_number })

function databaseWith(rows: Row[]) {
  const db = createTestDatabase().getDb()
  for (const row of rows) {
    const names = Object.keys(row)
    db.prepare(`INSERT INTO calls (${names.join()}) VALUES (@${names.join(', @')})`).run(row)
  }
  return db
}

// `left` maps each remaining id to its `merged_local_id`, so null means a row that took nobody in.
// In the nearest-first case the distances are B–s 10 s, A–s 20 s, B–t 20 s and A–t 50 s: B takes
// s, and only t is left for A. In the transfer case the span ends at 300 + 120 = 420 s, so the
// legs at 200 and 400 both fold, and s keeps the id of the nearer one.
test.each([
  {
    why: 'two minutes apart, spelled differently',
    rows: [outbound(A, 0, '(503) 555-0142'), outbound('s', 120)],
    left: { s: A },
  },
  {
    why: 'a millisecond more stays apart',
    rows: [outbound(A, 0), outbound('s', 120.001)],
    left: { [A]: null, s: null },
  },
  {
    why: 'nearest pairs first, one to one',
    rows: [outbound(A, 0), outbound(B, 30), outbound('s', 20), outbound('t', 50)],
    left: { s: B, t: A },
  },
  {
    why: 'short codes match nothing',
    rows: [outbound(A, 0, '988'), outbound('s', 0, '988')],
    left: { [A]: null, s: null },
  },
  {
    why: 'another line stays apart',
    rows: [inbound(A, 0), inbound('s', 0, { line_id: 'x' })],
    left: { [A]: null, s: null },
  },
  {
    why: 'a link needs neither time nor number, and keeps its row from others',
    rows: [inbound(A, 9000, { server_call_id: 's', from_number: '' }), inbound(B, 0), inbound('s', 0)],
    left: { [B]: null, s: A },
  },
  {
    why: 'a link waits for its own row',
    rows: [inbound(A, 0, { server_call_id: 'later' }), inbound('s', 0)],
    left: { [A]: null, s: null },
  },
  {
    why: 'a merged row takes no second one by time',
    rows: [inbound(A, 0), inbound('s', 0, { merged_local_id: B })],
    left: { [A]: null, s: B },
  },
  {
    why: 'every leg of an AI transfer, on any line',
    rows: [inbound(A, 200), inbound(B, 400), inbound('s', 0, { line_id: 'x', duration_s: 300, ai_transfer: '{}' })],
    left: { s: A },
  },
])('merging local calls: $why', ({ rows, left }) => {
  const db = databaseWith(rows)
  mergeLocalCallDuplicates(db)
  const remaining = db.prepare<[], [string, unknown]>('SELECT id, merged_local_id FROM calls').raw().all()
  expect(Object.fromEntries(remaining)).toEqual(left)
})

// The service's row has no number here, so only `server_call_id` can pair the two. "missed" gives
// way because inbound merges let the local answer win, while "ringing" would give way in either
// direction.
test.each(['missed', 'ringing'])('the service’s row that says “%s” takes over the answer and all else', (outcome) => {
  const db = databaseWith([
    inbound(A, 0, { server_call_id: 's', outcome: 'answered', duration_s: 75, seen_at: 5 }),
    inbound('s', 0, { from_number: '', duration_s: 0, outcome }),
  ])
  // Hung on the local row, to show that child rows move to the twin when that row is deleted.
  db.exec(`INSERT INTO voicemails (id, call_id, audio_path_enc, audio_path_nonce) VALUES ('v', '${A}', 'x', '')`)
  expect(mergeLocalCallDuplicates(db)).toEqual({ outbound: 0, inbound: 1 })
  expect(db.prepare('SELECT * FROM calls').all()).toMatchObject([
    { id: 's', outcome: 'answered', duration_s: 75, seen_at: 5, from_number: CLIENT },
  ])
  expect(db.prepare('SELECT call_id FROM voicemails').pluck().get()).toBe('s')
})
