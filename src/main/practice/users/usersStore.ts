/*
 * Derives a list of colleagues from the local database when the service gives none: ids and roles
 * come from line_members, names from team_messages.
 */
import type { Database } from 'better-sqlite3'

import type { PracticeUser } from '#shared/team/team.ts'

export function createUsersStore(getDb: () => Database) {
  /** The lines' members, with the names they wrote under. Someone with two roles is listed twice. */
  function colleagues(): PracticeUser[] {
    const db = getDb()
    // One name per sender: a later row replaces an earlier one.
    const names = new Map(
      db
        .prepare<[], { id: string; name: string }>(
          `SELECT DISTINCT sender_id AS id, sender_name AS name FROM team_messages
           WHERE sender_name IS NOT NULL AND sender_name <> ''`,
        )
        .all()
        .map(({ id, name }) => [id, name]),
    )
    // DISTINCT covers the pair, so an owner of two lines gives one entry.
    return db
      .prepare<[], { id: string; role: string }>('SELECT DISTINCT user_id AS id, role FROM line_members')
      .all()
      .map(({ id, role }) => ({ user_id: id, email: id, name: names.get(id) ?? null, role }))
  }

  return { colleagues }
}

export type UsersStore = ReturnType<typeof createUsersStore>
