import { randomUUID } from 'node:crypto'

import type { Database } from 'better-sqlite3'

import { perConnection } from '#main/core/database/perConnection.ts'
import type { ConversationCursor } from '#shared/messages/messages.ts'

/** Temporary triggers hear every writer, present and future, and leave the stored schema alone. */
const TRIGGERS = [
  ['conversations', 'INSERT', 'NEW.id'],
  ['conversations', 'UPDATE', 'NEW.id'],
  ['conversations', 'DELETE', 'OLD.id'],
  ['messages', 'INSERT', 'NEW.conversation_id'],
  ['messages', 'UPDATE', 'NEW.conversation_id'],
  ['messages', 'DELETE', 'OLD.conversation_id'],
].map(
  ([table, change, id]) => `CREATE TEMP TRIGGER IF NOT EXISTS note_${table}_${change} AFTER ${change} ON main.${table}
    BEGIN SELECT conversation_changed(${id}); END`,
)

export interface ChangedIds {
  ids: string[]
  cursor: ConversationCursor
  reset: boolean
  more: boolean
}

/**
 * Remembers in memory which conversations changed, so that the Messages page reads only those. It starts with the first
 * query, and costs nothing before.
 */
export function createConversationChanges(getDb: () => Database) {
  /** The revision of each conversation's last change, oldest first. */
  const revisions = new Map<string, number>()
  let revision = 0
  let run = ''

  function note(id: string): null {
    revisions.delete(id)
    revisions.set(id, ++revision)
    return null
  }

  function forget(): void {
    revisions.clear()
    run = randomUUID()
  }

  const watched = perConnection(getDb, (db) => {
    forget()
    db.function('conversation_changed', (id) => note(String(id)))
    return db.exec(TRIGGERS.join(';'))
  })

  /** Up to `limit` conversations that changed after the cursor. Without a valid cursor, all of them count as changed. */
  function changedSince(practiceId: string, cursor: ConversationCursor | null, limit: number): ChangedIds {
    const column = (sql: string) => watched().prepare<[string], string>(sql).pluck().all(practiceId)
    // Conversations also come and go with their line.
    const lineIds = column('SELECT id FROM lines WHERE practice_id = ? ORDER BY id')
    const scope = [run, practiceId, ...lineIds].join()
    const reset = cursor?.scope !== scope
    const after = reset ? revision : cursor.revision
    if (reset)
      column('SELECT c.id FROM conversations c JOIN lines l ON l.id = c.line_id WHERE l.practice_id = ?').forEach(note)

    const ids: string[] = []
    let more = false
    let last = after
    for (const [id, at] of revisions) {
      if (at <= after) continue
      more = ids.length === limit
      if (more) break
      ids.push(id)
      last = at
    }
    return { ids, cursor: { scope, revision: last }, reset, more }
  }

  return { changedSince, forget }
}

export type ConversationChangesStore = ReturnType<typeof createConversationChanges>
