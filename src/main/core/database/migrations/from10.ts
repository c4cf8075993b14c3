/*
 * Continues the schema with versions 10 to 24, as a list of steps that does nothing until it is
 * applied to a database. The steps assume the tables of versions 1 to 9 and each other's results:
 * version 14 indexes the `channel_id` that version 10 adds, and version 13 extends the `contacts`
 * of version 12. Some steps undo earlier ones, so a new database creates `device_line_pairings` in
 * version 18 and drops it in 19, and loses `seen_message_ids` from version 2 in 24.
 */
import { table } from '#main/core/wipeClasses.ts'

import { add, type Migration } from './migration.ts'

/**
 * Versions 20 and 21 use a plain `ALTER TABLE`, which SQLite refuses if the column is there, so
 * they can only be applied once to a database. The lines store depends on versions 11 and 22: its
 * `save` names the columns they add to `lines`. `secure_chat_messages` declares no reference to
 * its sessions, so SQLite neither blocks nor cascades when a session is deleted.
 */
export const FROM_10: Migration[] = [
  {
    version: 10,
    statements: [
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS team_channels (
          id TEXT PRIMARY KEY,
          practice_id TEXT NOT NULL,
          name TEXT NOT NULL,
          line_id TEXT,
          visibility TEXT NOT NULL DEFAULT 'general',
          created_by TEXT,
          created_at INTEGER NOT NULL
        )`,
      ),
      'CREATE INDEX IF NOT EXISTS idx_team_channels_practice ON team_channels (practice_id)',
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS channel_members (
          channel_id TEXT NOT NULL,
          user_id TEXT NOT NULL,
          added_at INTEGER NOT NULL,
          PRIMARY KEY (channel_id, user_id)
        )`,
      ),
    ],
    run: add('team_messages', { channel_id: 'TEXT' }),
  },
  { version: 11, run: add('lines', { campaign_status_reason: 'TEXT' }) },
  {
    version: 12,
    statements: [
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS contacts (
          id TEXT PRIMARY KEY,
          phone_norm TEXT NOT NULL UNIQUE,
          display_name_enc BLOB,
          notes_enc BLOB,
          created_at INTEGER NOT NULL,
          updated_at INTEGER NOT NULL
        )`,
      ),
      'CREATE INDEX IF NOT EXISTS idx_contacts_phone ON contacts (phone_norm)',
    ],
  },
  { version: 13, run: add('contacts', { email_enc: 'BLOB', company_enc: 'BLOB', label: 'TEXT' }) },
  {
    version: 14,
    statements: [
      'CREATE INDEX IF NOT EXISTS idx_team_messages_channel ON team_messages (channel_id, created_at DESC)',
      'CREATE INDEX IF NOT EXISTS idx_team_messages_recipient ON team_messages (recipient_id, created_at DESC)',
    ],
  },
  {
    version: 15,
    // One function instead of `statements` beside `run`, because the order matters: the index
    // names a column that must exist by then.
    run: (db) => {
      // `add` returns a function, which is called here with the handle. SQLite accepts a new `NOT
      // NULL` column only with a default that isn't null, and conversations from before then read
      // as `sms`.
      add('conversations', { channel: "TEXT NOT NULL DEFAULT 'sms'" })(db)
      db.exec('CREATE INDEX IF NOT EXISTS idx_conversations_channel ON conversations (channel)')
    },
  },
  {
    version: 16,
    run: add('contacts', {
      first_name_enc: 'BLOB',
      last_name_enc: 'BLOB',
      title_enc: 'BLOB',
      website_enc: 'BLOB',
      address_enc: 'BLOB',
      social_enc: 'BLOB',
      photo_b64: 'TEXT',
    }),
  },
  {
    version: 17,
    statements: [
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS secure_chat_sessions (
          session_id TEXT PRIMARY KEY,
          line_id TEXT NOT NULL,
          patient_phone_display TEXT NOT NULL DEFAULT '***',
          status TEXT NOT NULL DEFAULT 'pending',
          created_at INTEGER NOT NULL,
          last_activity_at INTEGER NOT NULL,
          expires_at INTEGER NOT NULL,
          session_key_enc BLOB
        )`,
      ),
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS secure_chat_messages (
          message_id TEXT PRIMARY KEY,
          session_id TEXT NOT NULL,
          direction TEXT NOT NULL,
          body_enc BLOB NOT NULL,
          timestamp INTEGER NOT NULL,
          read_at INTEGER,
          status TEXT NOT NULL DEFAULT 'sent',
          kind TEXT NOT NULL DEFAULT 'text',
          meta_enc BLOB,
          image_state TEXT
        )`,
      ),
      'CREATE INDEX IF NOT EXISTS idx_sc_messages_session ON secure_chat_messages (session_id, timestamp ASC)',
      'CREATE INDEX IF NOT EXISTS idx_sc_sessions_line ON secure_chat_sessions (line_id, created_at DESC)',
    ],
  },
  {
    version: 18,
    statements: [
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS device_line_pairings (
          device_id TEXT NOT NULL,
          line_id TEXT NOT NULL,
          paired_at INTEGER NOT NULL,
          PRIMARY KEY (device_id, line_id)
        )`,
      ),
    ],
  },
  { version: 19, statements: ['DROP TABLE IF EXISTS device_line_pairings'] },
  { version: 20, statements: ['ALTER TABLE calls ADD COLUMN recording_deleted INTEGER NOT NULL DEFAULT 0'] },
  {
    version: 21,
    statements: [
      'ALTER TABLE calls ADD COLUMN crisis_status TEXT',
      'ALTER TABLE calls ADD COLUMN crisis_connected_to TEXT',
    ],
  },
  {
    version: 22,
    run: add('lines', { toll_free_verification_status: 'TEXT', toll_free_verification_reason: 'TEXT' }),
  },
  { version: 23, run: add('calls', { merged_local_id: 'TEXT' }) },
  { version: 24, statements: ['DROP TABLE IF EXISTS seen_message_ids'] },
]
