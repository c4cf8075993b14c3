import type { Database } from 'better-sqlite3'

import { createMetaStore } from '#main/core/database/metaStore.ts'
import { perConnection } from '#main/core/database/perConnection.ts'
import { writeFromFeed } from '#main/lines/feed/feedStore.ts'

export interface PeopleRow {
  person_id: string
  practice_id: string
  rev: number
  key_version: number
  updated_at: string
  /** The last ten digits of each number. */
  phone_keys: string
  payload_enc: Buffer
}

export function createPeopleRowsStore(getDb: () => Database) {
  const save = perConnection(getDb, (db) =>
    db.prepare<[PeopleRow]>(
      `INSERT INTO people (person_id, practice_id, rev, key_version, updated_at, phone_keys, payload_enc)
       VALUES (@person_id, @practice_id, @rev, @key_version, @updated_at, @phone_keys, @payload_enc)
       ON CONFLICT (person_id) DO UPDATE SET rev = excluded.rev, key_version = excluded.key_version,
         updated_at = excluded.updated_at, phone_keys = excluded.phone_keys, payload_enc = excluded.payload_enc
       WHERE excluded.rev >= people.rev`,
    ),
  )

  const meta = createMetaStore(getDb)

  return {
    payloads: (practiceId: string): Pick<PeopleRow, 'person_id' | 'payload_enc'>[] =>
      getDb()
        .prepare<[string], PeopleRow>('SELECT person_id, payload_enc FROM people WHERE practice_id = ? ORDER BY rowid')
        .all(practiceId),
    /** The service has the contact too, so a write that a power cut loses is read again. */
    save: (rows: PeopleRow[]): void => {
      writeFromFeed(
        getDb(),
        getDb().transaction(() => rows.forEach((row) => save().run(row))),
      )
    },
    /** Each page of the sync would otherwise wait for the disk. After a power cut, the pages since are read again. */
    saveCursor: (key: string, cursor: string): void => writeFromFeed(getDb(), () => meta.set(key, cursor)),
    remove: (personId: string): void => {
      getDb().prepare('DELETE FROM people WHERE person_id = ?').run(personId)
    },
    /** The values of all meta keys with this prefix. */
    notes: (prefix: string): string[] =>
      getDb()
        .prepare<[number, string], string>('SELECT value FROM meta WHERE substr(key, 1, ?) = ? ORDER BY rowid')
        .pluck()
        .all(prefix.length, prefix),
  }
}

export type PeopleRowsStore = ReturnType<typeof createPeopleRowsStore>
