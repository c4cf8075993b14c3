import type { Database } from 'better-sqlite3'

import { LAST_DIGITS } from '#main/core/database/callParty.ts'
import { perConnection } from '#main/core/database/perConnection.ts'
import { answersText, GROUP_TEXT_MS, PERSONAL, READING_MS } from '#main/lines/answeredStore.ts'
import { DAY_MS } from '#shared/day.ts'
import { phoneKey, samePhone } from '#shared/phone.ts'

/** Where nobody can tell, what is older doesn't bury what clients have just written. */
export const OLD_MS = 14 * DAY_MS

/** When a person here read, heard or finished an item before a sign-out. For the query that inserts it as `@id`. */
export const SETTLED_AT = '(SELECT settled_at FROM settled_items WHERE settled_items.id = @id)'

/** The id outlives a sign-out, so that the item isn't new again afterwards. False when it had been kept before. */
export function keepSettled(db: Database, id: string, at: number): boolean {
  return db.prepare('INSERT OR IGNORE INTO settled_items (id, settled_at) VALUES (?, ?)').run(id, at).changes > 0
}

/**
 * For what came before this computer knew the line: whether it is old, or a person dealt with something of the client on
 * this line after it. Of anything later, the computer knows itself what was dealt with.
 */
const isSettled = (
  phone: string,
  at: string,
) => `${at} < @knownSince AND (${at} < @now - ${OLD_MS} OR ${phone} <> '' AND (
  EXISTS (SELECT 1 FROM calls WHERE line_id = @lineId AND ${LAST_DIGITS} = substr(${phone}, -10) AND created_at > ${at}
    AND (outcome = 'answered' OR done_at IS NOT NULL OR crisis_handled_at IS NOT NULL OR called_back_at IS NOT NULL))
  OR EXISTS (SELECT 1 FROM messages answer WHERE conversation_id = @lineId || '::' || ${phone}
    AND created_at > ${at} + ${READING_MS} AND ${PERSONAL})))`

const UNREAD = `SELECT m.id FROM conversations c JOIN messages m ON m.conversation_id = c.id
  WHERE c.line_id = @lineId AND c.unread_count > 0 AND m.direction = 'inbound' AND m.status = 'new'`

export function settledAmong(db: Database, ids: string[]): Set<string> {
  const settled = db.prepare<[string], string>(
    'SELECT id FROM settled_items WHERE id IN (SELECT value FROM json_each(?))',
  )
  return new Set(settled.pluck().all(JSON.stringify(ids)))
}

/** The item waits again, also after a sign-out. */
export function forgetSettled(db: Database, id: string): void {
  db.prepare('DELETE FROM settled_items WHERE id = ?').run(id)
}

/** For a text that a person marked as done. Under its id alone stands that it was read. */
export const doneMark = (id: string): string => `done:${id}`

/** Whether a row of `messages` under the given name was marked as done. */
export const isMarkedDone = (text: string) =>
  `EXISTS (SELECT 1 FROM settled_items WHERE settled_items.id = '${doneMark('')}' || ${text}.id)`

export interface TimeSpan {
  from: number
  to: number
}

interface Settling extends TimeSpan {
  lineId: string
  now: number
  knownSince: number
}

const prepareStatements = (db: Database) => ({
  answered: db.prepare<
    [Pick<Settling, 'lineId' | 'now'>]
  >(`UPDATE messages SET status = 'read' WHERE id IN (${UNREAD} AND EXISTS (
      SELECT 1 FROM messages answer WHERE conversation_id = c.id AND created_at < @now - ${GROUP_TEXT_MS}
        AND ${answersText('m')}))`),
  openCallbacks: db.prepare<[], { id: string; phone: string; at: number }>(
    `SELECT id, caller_phone AS phone, created_at AS at FROM callback_requests
     WHERE done_at IS NULL AND caller_phone IS NOT NULL`,
  ),
  spokenWith: db
    .prepare<[string, number], string>(
      `SELECT iif(direction = 'outbound', to_number, from_number) FROM calls
       WHERE ${LAST_DIGITS} = ? AND created_at > ? AND outcome = 'answered'`,
    )
    .pluck(),
  calledBack: db.prepare<[number, string]>('UPDATE callback_requests SET done_at = ? WHERE id = ?'),
  countUnread: db.prepare<[string]>(`UPDATE conversations SET unread_count = (
        SELECT COUNT(*) FROM messages WHERE conversation_id = conversations.id AND direction = 'inbound' AND status = 'new')
      WHERE line_id = ? AND unread_count > 0`),
  knownSince: db.prepare<[string], number>('SELECT settled_at FROM settled_items WHERE id = ?').pluck(),
  texts: db.prepare<[Settling]>(`UPDATE messages SET status = 'read' WHERE id IN (${UNREAD}
    AND m.created_at BETWEEN @from AND @to AND (${isSettled('c.contact_phone', 'm.created_at')}
      OR EXISTS (SELECT 1 FROM messages seen JOIN settled_items USING (id)
        WHERE conversation_id = c.id AND seen.created_at >= m.created_at)))`),
  others: [
    `UPDATE voicemails SET listened_at = @now WHERE listened_at IS NULL AND call_id IN (
         SELECT id FROM calls one WHERE line_id = @lineId AND one.created_at BETWEEN @from AND @to
           AND ${isSettled('one.from_number', 'one.created_at')})`,
    `UPDATE calls AS one SET seen_at = @now WHERE line_id = @lineId AND one.created_at BETWEEN @from AND @to
         AND outcome IN ('missed', 'no_answer', 'voicemail') AND seen_at IS NULL
         AND ${isSettled('one.from_number', 'one.created_at')}`,
    `UPDATE callback_requests AS one SET done_at = @now WHERE line_id = @lineId AND done_at IS NULL
         AND one.created_at BETWEEN @from AND @to AND ${isSettled('one.caller_phone', 'one.created_at')}`,
  ].map((sql) => db.prepare<[Settling]>(sql)),
})

/**
 * What a person at the practice has dealt with. The service doesn't know, so it is told from what they did later, and
 * from the ids of what they read, heard or finished here, which outlive a sign-out.
 */
export function createSettledStore(getDb: () => Database) {
  const statements = perConnection(getDb, prepareStatements)
  const run = (work: () => number): boolean => getDb().transaction(work)() > 0

  return {
    /** Texts that a person answered later count as read. True when any did. */
    settleAnswered: (lineId: string, now: number): boolean =>
      run(() => {
        const { answered, countUnread } = statements()
        const { changes } = answered.run({ lineId, now })
        if (changes > 0) countUnread.run(lineId)
        return changes
      }),
    /** Requests for a call back are done once somebody has spoken with the client, on whatever line. True when any are. */
    settleCallbacks: (now: number): boolean =>
      run(() => {
        const { openCallbacks, spokenWith, calledBack } = statements()
        const done = openCallbacks
          .all()
          .filter(({ phone, at }) => spokenWith.all(phoneKey(phone), at).some((number) => samePhone(number, phone)))
        for (const { id } of done) calledBack.run(now, id)
        return done.length
      }),
    /**
     * For a line whose history is fetched after a sign-in, a span of time after the other. On a new computer, what is older
     * than two weeks, or than the newest thing of that client that was dealt with, counts as dealt with too. An open crisis
     * never does.
     */
    settleHistory: (lineId: string, span: TimeSpan, now: number): boolean =>
      run(() => {
        const { texts, others, countUnread, knownSince } = statements()
        const known = `line:${lineId}`
        keepSettled(getDb(), known, now)
        const given = { lineId, now, knownSince: knownSince.get(known) ?? now, ...span }
        const read = texts.run(given).changes
        if (read > 0) countUnread.run(lineId)
        return others.reduce((changed, settle) => changed + settle.run(given).changes, read)
      }),
  }
}
