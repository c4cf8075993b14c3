/*
 * Sets out versions 1 to 9 of the schema as data: a step carries SQL in `statements` or a function
 * of the database handle in `run`. Importing it touches no database; the steps take effect when
 * something applies them. They have to be applied in order, since later ones build on earlier
 * tables: version 5 extends `lines` and version 6 `messages`, both from version 2, and version 9
 * extends `team_messages` from version 3. Each `CREATE TABLE` goes through `table` with a wipe
 * class beside it, while indexes, which hold no data of their own, are plain strings.
 */
import { table } from '#main/core/wipeClasses.ts'

import { add, type Migration } from './migration.ts'

/**
 * Kept in a constant of its own and exported, while version 1 uses it like any other statement.
 * `IF NOT EXISTS` makes it harmless to run again, but it also means that an edit to these columns
 * doesn't reach a database that already has the table. The primary key is what lets `INSERT OR
 * REPLACE` in `createMetaStore` overwrite a value instead of adding a second row. `value` may be
 * null, and the store's `get` returns null for that as well as for a missing key. The class
 * `device` covers the table as a whole, so a key with client data needs a class of its own.
 */
export const META_TABLE = table(
  'device',
  `CREATE TABLE IF NOT EXISTS meta (
    key TEXT PRIMARY KEY,
    value TEXT
  )`,
)

/**
 * A table that exists is skipped whatever its columns, so a new column belongs in a later step,
 * not in an old `CREATE TABLE`. Other code leans on the keys: `save` in the lines store needs the
 * primary key of `line_members` for its conflict clause, and `conversations` holds one row per
 * line and normalized number, so a number that writes to two lines has two conversations. Messages
 * refer to conversations, and voicemails and transcripts to calls, without a cascade: where
 * foreign keys are enforced, the dependent rows must be deleted first. Indexes stand after their
 * tables, as SQLite can't index a missing one.
 */
export const FROM_01: Migration[] = [
  {
    version: 1,
    statements: [
      META_TABLE,
      table(
        'session',
        `CREATE TABLE IF NOT EXISTS session (
          id INTEGER PRIMARY KEY,
          practice_id TEXT,
          encrypted_token BLOB,
          token_expiry INTEGER,
          last_login_at INTEGER,
          user_email TEXT,
          active INTEGER
        )`,
      ),
      table(
        'device',
        `CREATE TABLE IF NOT EXISTS device_keys (
          device_id TEXT PRIMARY KEY,
          practice_id TEXT,
          key_id TEXT,
          public_key_b64 TEXT,
          created_at INTEGER,
          status TEXT
        )`,
      ),
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS local_audit (
          id INTEGER PRIMARY KEY,
          ts INTEGER,
          event TEXT,
          meta_json TEXT
        )`,
      ),
    ],
  },
  {
    version: 2,
    statements: [
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS lines (
          id TEXT PRIMARY KEY,
          practice_id TEXT NOT NULL,
          telnyx_number TEXT NOT NULL,
          display_name TEXT NOT NULL,
          ai_enabled INTEGER NOT NULL DEFAULT 0,
          forwarding_rule TEXT,
          cnam TEXT,
          campaign_status TEXT,
          sms_enabled INTEGER NOT NULL DEFAULT 0,
          created_at INTEGER NOT NULL
        )`,
      ),
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS line_members (
          line_id TEXT NOT NULL,
          user_id TEXT NOT NULL,
          role TEXT NOT NULL,
          invited_at INTEGER NOT NULL,
          can_read_messages INTEGER NOT NULL DEFAULT 1,
          PRIMARY KEY (line_id, user_id)
        )`,
      ),
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS conversations (
          id TEXT PRIMARY KEY,
          line_id TEXT NOT NULL,
          contact_phone TEXT NOT NULL,
          contact_phone_norm TEXT NOT NULL,
          last_message_at INTEGER,
          unread_count INTEGER NOT NULL DEFAULT 0,
          UNIQUE (line_id, contact_phone_norm)
        )`,
      ),
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS messages (
          id TEXT PRIMARY KEY,
          conversation_id TEXT NOT NULL REFERENCES conversations (id),
          direction TEXT NOT NULL,
          body_enc BLOB NOT NULL,
          sender_id TEXT,
          sender_verified INTEGER NOT NULL DEFAULT 0,
          status TEXT NOT NULL,
          created_at INTEGER NOT NULL
        )`,
      ),
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS calls (
          id TEXT PRIMARY KEY,
          line_id TEXT NOT NULL,
          direction TEXT NOT NULL,
          from_number TEXT NOT NULL,
          to_number TEXT NOT NULL,
          duration_s INTEGER,
          outcome TEXT NOT NULL,
          created_at INTEGER NOT NULL
        )`,
      ),
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS voicemails (
          id TEXT PRIMARY KEY,
          call_id TEXT NOT NULL REFERENCES calls (id),
          audio_path_enc TEXT NOT NULL,
          audio_path_nonce TEXT NOT NULL,
          transcript_enc BLOB,
          transcript_nonce BLOB,
          duration_s INTEGER,
          listened_at INTEGER
        )`,
      ),
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS call_transcripts (
          id TEXT PRIMARY KEY,
          call_id TEXT NOT NULL REFERENCES calls (id),
          transcript_enc BLOB NOT NULL,
          transcript_nonce BLOB NOT NULL,
          summary_enc BLOB,
          summary_nonce BLOB,
          intake_data_enc BLOB,
          intake_data_nonce BLOB
        )`,
      ),
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS line_sync_state (
          line_id TEXT PRIMARY KEY,
          mailbox_cursor TEXT,
          last_synced_at INTEGER
        )`,
      ),
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS seen_message_ids (
          msg_id TEXT PRIMARY KEY,
          seen_at INTEGER NOT NULL DEFAULT (unixepoch())
        )`,
      ),
      'CREATE INDEX IF NOT EXISTS idx_messages_conversation ON messages (conversation_id, created_at)',
      'CREATE INDEX IF NOT EXISTS idx_calls_line ON calls (line_id, created_at)',
      'CREATE INDEX IF NOT EXISTS idx_conversations_line ON conversations (line_id, last_message_at DESC)',
      'CREATE INDEX IF NOT EXISTS idx_conversations_phone ON conversations (contact_phone_norm)',
    ],
  },
  {
    version: 3,
    statements: [
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS team_messages (
          id TEXT PRIMARY KEY,
          line_id TEXT NOT NULL,
          sender_id TEXT NOT NULL,
          sender_name TEXT,
          body_enc BLOB NOT NULL,
          created_at INTEGER NOT NULL
        )`,
      ),
      'CREATE INDEX IF NOT EXISTS idx_team_messages_line ON team_messages (line_id, created_at DESC)',
    ],
  },
  {
    version: 4,
    statements: [
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS port_requests (
          id TEXT PRIMARY KEY,
          phone_number TEXT NOT NULL,
          display_name TEXT NOT NULL,
          carrier_name TEXT,
          account_number TEXT,
          status TEXT NOT NULL DEFAULT 'draft',
          foc_date TEXT,
          telnyx_order_id TEXT,
          submitted_at INTEGER,
          updated_at INTEGER,
          created_at INTEGER NOT NULL
        )`,
      ),
    ],
  },
  { version: 5, run: add('lines', { timezone: "TEXT DEFAULT 'America/Chicago'" }) },
  { version: 6, run: add('messages', { attachments_enc: 'BLOB', attachments_count: 'INTEGER DEFAULT 0' }) },
  {
    version: 7,
    statements: [
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS quick_replies (
          id TEXT PRIMARY KEY,
          label TEXT NOT NULL,
          body TEXT NOT NULL,
          sort_order INTEGER NOT NULL DEFAULT 0,
          created_at INTEGER NOT NULL
        )`,
      ),
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS contact_notes (
          id TEXT PRIMARY KEY,
          phone_norm TEXT NOT NULL,
          note_enc BLOB NOT NULL,
          created_at INTEGER NOT NULL,
          updated_at INTEGER NOT NULL
        )`,
      ),
      'CREATE INDEX IF NOT EXISTS idx_contact_notes_phone ON contact_notes (phone_norm)',
    ],
  },
  {
    version: 8,
    statements: [
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS intakes (
          id TEXT PRIMARY KEY,
          line_id TEXT NOT NULL,
          call_id TEXT,
          from_number TEXT,
          field_count INTEGER NOT NULL DEFAULT 0,
          fields_enc BLOB,
          fields_nonce BLOB,
          ai_summary_enc BLOB,
          ai_summary_nonce BLOB,
          status TEXT NOT NULL DEFAULT 'new',
          created_at INTEGER NOT NULL
        )`,
      ),
      'CREATE INDEX IF NOT EXISTS idx_intakes_line ON intakes (line_id, created_at DESC)',
    ],
  },
  { version: 9, run: add('team_messages', { recipient_id: 'TEXT' }) },
]
