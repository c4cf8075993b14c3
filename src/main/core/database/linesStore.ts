/*
 * Keeps lines and their members in two tables. A refresh enters through `save`, which writes a
 * whole batch in one transaction, while `mirror` changes a few settings of one stored line. Each
 * operation asks `getDb` for the handle and prepares its statements on it, so no statement is
 * carried over from one call to the next.
 */
import type { Database } from 'better-sqlite3'

import { DEMO_PRACTICE } from '#main/core/demo/demoTexts.ts'
import type { LineMemberRecord, LineRecord } from '#shared/lines/lines.ts'

/** What a refresh overwrites; a line keeps its practice and the time it was first seen with. */
const REFRESHED = [
  'telnyx_number',
  'display_name',
  'ai_enabled',
  'forwarding_rule',
  'timezone',
  'cnam',
  'campaign_status',
  'campaign_status_reason',
  'sms_enabled',
  'toll_free_verification_status',
  'toll_free_verification_reason',
] as const
/**
 * Supplies both the column names and the `@` parameters in `save`, so a name added here must exist
 * in the table and as a property of the line.
 */
const COLUMNS = ['id', 'practice_id', 'created_at', ...REFRESHED]

/** The settings that a change on this computer mirrors at once. */
export type MirroredLine = Partial<Pick<LineRecord, 'display_name' | 'forwarding_rule' | 'ai_enabled' | 'timezone'>>

/** It may long be gone: `callableLines` tells the lines that the practice still has. */
export type StoredLine = Omit<LineRecord, 'gone'> & { gone?: unknown }

export interface RefreshedLine {
  line: LineRecord
  /** Null leaves the stored ones alone. */
  members: LineMemberRecord[] | null
}

export function createLinesStore(getDb: () => Database) {
  // A member who is already stored keeps the first `invited_at`; a conflict only takes over the
  // role and the right to read.
  const saveMember = (db: Database) =>
    db.prepare<[LineMemberRecord]>(
      `INSERT INTO line_members (line_id, user_id, role, invited_at, can_read_messages)
       VALUES (@line_id, @user_id, @role, @invited_at, @can_read_messages)
       ON CONFLICT (line_id, user_id) DO UPDATE SET role = excluded.role, can_read_messages = excluded.can_read_messages`,
    )

  // An empty string counts as no practice, like null, and gives the lines of all practices.
  function list(practiceId?: string | null): StoredLine[] {
    const db = getDb()
    return practiceId
      ? db
          .prepare<[string], StoredLine>('SELECT * FROM lines WHERE practice_id = ? ORDER BY created_at DESC')
          .all(practiceId)
      : db.prepare<[], StoredLine>('SELECT * FROM lines ORDER BY created_at DESC').all()
  }

  function get(id: string): LineRecord | null {
    return getDb().prepare<[string], LineRecord>('SELECT * FROM lines WHERE id = ?').get(id) ?? null
  }

  // Lines that aren't in the batch stay stored; nothing here deletes a line.
  function save(lines: RefreshedLine[]): void {
    const db = getDb()
    const saveLine = db.prepare<[LineRecord]>(
      `INSERT INTO lines (${COLUMNS.join(', ')}) VALUES (${COLUMNS.map((name) => `@${name}`).join(', ')})
       ON CONFLICT (id) DO UPDATE SET ${REFRESHED.map((name) => `${name} = excluded.${name}`).join(', ')}`,
    )
    const member = saveMember(db)
    // The ids arrive as one JSON text, so a single statement serves lists of any length. For `[]`
    // the condition holds for each row, and the line loses all its members.
    const removeOthers = db.prepare(
      'DELETE FROM line_members WHERE line_id = ? AND user_id NOT IN (SELECT value FROM json_each(?))',
    )
    // If one line fails, the whole batch is taken back, so members never change without their
    // line.
    db.transaction(() => {
      for (const { line, members } of lines) {
        saveLine.run(line)
        if (!members) continue
        removeOthers.run(line.id, JSON.stringify(members.map((one) => one.user_id)))
        for (const one of members) member.run(one)
      }
    })()
  }

  function mirror(id: string, changes: MirroredLine): void {
    const now = get(id)
    if (!now) return
    // Settings that `changes` leaves out are written back as just read: `{ timezone }` alone keeps
    // the name, the rule and the AI switch.
    getDb()
      .prepare<[LineRecord]>(
        `UPDATE lines SET display_name = @display_name, forwarding_rule = @forwarding_rule, ai_enabled = @ai_enabled,
           timezone = @timezone
         WHERE id = @id`,
      )
      .run({ ...now, ...changes })
  }

  return {
    /** Without the lines of the development seed, which the service doesn't know. */
    ids: (): string[] =>
      getDb().prepare<[string], string>('SELECT id FROM lines WHERE practice_id <> ?').pluck().all(DEMO_PRACTICE),
    list,
    get,
    save,
    mirror,
    members: (lineId: string) =>
      getDb().prepare<[string], LineMemberRecord>('SELECT * FROM line_members WHERE line_id = ?').all(lineId),
    addMember: (member: LineMemberRecord) => void saveMember(getDb()).run(member),
    removeMember: (lineId: string, userId: string) =>
      void getDb().prepare('DELETE FROM line_members WHERE line_id = ? AND user_id = ?').run(lineId, userId),
  }
}

export type LinesStore = ReturnType<typeof createLinesStore>
