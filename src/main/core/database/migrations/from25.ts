/*
 * Takes a database from schema version 25 up to 58 through an ordered list of steps, each holding
 * SQL statements, a function, or both. Later steps build on earlier ones: 46 extends a table made
 * in 29, and 53 drops a column that 52 added, so the order can't change. Tables are created
 * through table() with a class, 'practice' or 'device'. The write guard looks at such classes:
 * while it is on, inserts and updates do nothing, except in tables of class 'device'. Columns
 * mostly come from add(), which skips those already there, while a plain ALTER TABLE statement
 * fails when it is repeated.
 */
import { table } from '#main/core/wipeClasses.ts'

import { assignDeviceKeyOwners } from './assignDeviceKeyOwners.ts'
import { add, type Migration } from './migration.ts'

export const FROM_25: Migration[] = [
  {
    version: 25,
    statements: [
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS secure_chat_images (
          message_id TEXT PRIMARY KEY,
          image_enc BLOB NOT NULL,
          stored_at INTEGER NOT NULL
        )`,
      ),
    ],
    run: add('secure_chat_messages', {
      kind: "TEXT NOT NULL DEFAULT 'text'",
      meta_enc: 'BLOB',
      image_state: 'TEXT',
    }),
  },
  {
    version: 26,
    statements: [
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS people (
          person_id TEXT PRIMARY KEY,
          practice_id TEXT NOT NULL,
          rev INTEGER NOT NULL,
          key_version INTEGER NOT NULL,
          updated_at TEXT NOT NULL,
          phone_keys TEXT NOT NULL DEFAULT '',
          payload_enc BLOB NOT NULL
        )`,
      ),
      'CREATE INDEX IF NOT EXISTS idx_people_practice ON people (practice_id)',
    ],
  },
  {
    version: 27,
    statements: [
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS team_chat_messages (
          id TEXT PRIMARY KEY,
          practice_id TEXT NOT NULL,
          thread TEXT NOT NULL,
          sender_id TEXT NOT NULL,
          mentions_me INTEGER NOT NULL DEFAULT 0,
          payload_enc BLOB NOT NULL,
          created_at INTEGER NOT NULL
        )`,
      ),
      'CREATE INDEX IF NOT EXISTS idx_team_chat_thread ON team_chat_messages (practice_id, thread, created_at)',
    ],
  },
  {
    version: 28,
    statements: [
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS callback_requests (
          id TEXT PRIMARY KEY,
          line_id TEXT NOT NULL,
          call_id TEXT,
          caller_phone TEXT,
          best_time TEXT,
          department TEXT,
          details_enc BLOB,
          created_at INTEGER NOT NULL,
          done_at INTEGER
        )`,
      ),
      'CREATE INDEX IF NOT EXISTS idx_callback_requests_call ON callback_requests (call_id)',
      'CREATE INDEX IF NOT EXISTS idx_callback_requests_open ON callback_requests (line_id, done_at)',
    ],
  },
  {
    version: 29,
    statements: [
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS forms_submissions (
          submission_id TEXT PRIMARY KEY,
          practice_id TEXT NOT NULL,
          envelope_id TEXT NOT NULL UNIQUE,
          form_id TEXT,
          form_title TEXT,
          form_mode TEXT,
          received_at INTEGER NOT NULL,
          status TEXT NOT NULL DEFAULT 'new',
          payload_enc BLOB NOT NULL,
          contact_name_enc BLOB,
          contact_email_enc BLOB,
          contact_phone_enc BLOB,
          packet_id TEXT,
          packet_session_id TEXT,
          packet_item_index INTEGER,
          packet_items_total INTEGER,
          packet_title TEXT,
          done_at INTEGER,
          created_at INTEGER NOT NULL
        )`,
      ),
      'CREATE INDEX IF NOT EXISTS idx_forms_submissions_list ON forms_submissions (practice_id, status, received_at)',
      'CREATE INDEX IF NOT EXISTS idx_forms_submissions_session ON forms_submissions (packet_session_id)',
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS forms_envelope_failures (
          envelope_id TEXT PRIMARY KEY,
          practice_id TEXT NOT NULL,
          reason TEXT NOT NULL,
          key_version INTEGER,
          ciphertext_b64 TEXT NOT NULL,
          meta_enc BLOB,
          received_at INTEGER NOT NULL,
          first_failed_at INTEGER NOT NULL,
          last_tried_at INTEGER NOT NULL,
          attempts INTEGER NOT NULL DEFAULT 1
        )`,
      ),
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS forms_deleted_envelopes (
          envelope_id TEXT PRIMARY KEY,
          practice_id TEXT NOT NULL,
          deleted_at INTEGER NOT NULL
        )`,
      ),
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS forms_inbox_sync_state (
          practice_id TEXT PRIMARY KEY,
          needs_full_pass INTEGER NOT NULL DEFAULT 1,
          last_full_pass_at INTEGER,
          last_synced_at INTEGER
        )`,
      ),
    ],
  },
  {
    version: 30,
    statements: [
      'ALTER TABLE calls ADD COLUMN answered_by_name TEXT',
      'ALTER TABLE calls ADD COLUMN called_back_at INTEGER',
      'ALTER TABLE calls ADD COLUMN called_back_by_name TEXT',
      'ALTER TABLE calls ADD COLUMN crisis_steps TEXT',
    ],
  },
  { version: 31, run: add('messages', { send_at: 'INTEGER', telnyx_message_id: 'TEXT' }) },
  { version: 32, run: add('calls', { server_call_id: 'TEXT', seen_at: 'INTEGER' }) },
  { version: 33, run: add('secure_chat_images', { rebuilt: 'INTEGER NOT NULL DEFAULT 0' }) },
  { version: 34, run: add('calls', { screening: 'TEXT' }) },
  { version: 35, run: add('calls', { ai_transfer: 'TEXT' }) },
  {
    version: 36,
    statements: [
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS forms_submission_server_state (
          submission_id TEXT PRIMARY KEY,
          practice_id TEXT NOT NULL,
          status TEXT,
          tags TEXT,
          status_updated_at INTEGER,
          fetched_at INTEGER NOT NULL
        )`,
      ),
    ],
    // Two tables gain a column in this step, while add() serves one table per call and a step has
    // room for a single function, hence the wrapper. Both tables were created in step 29, so they
    // exist by now in a new database as well as in an upgraded one. The table created in the
    // statements above is a third one and isn't touched here. add() merely builds a function:
    // without the trailing (db) the call would alter nothing and raise no error.
    run: (db) => {
      // The definition has no default, so rows stored before this step read NULL here, and code
      // that reads the column has to expect that. SQLite refuses to add a NOT NULL column without
      // a default other than NULL, which is why kind in step 25 and rebuilt in step 33 carry one.
      // The text 'INTEGER' goes into the ALTER TABLE as it stands. When table_info already lists
      // the column, nothing is executed, so a repeated run does no harm.
      add('forms_submissions', { status_changed_at: 'INTEGER' })(db)
      // The table has practice_id as its primary key, so there is one value for each practice,
      // NULL until something writes it. Existing rows keep their other values, such as
      // needs_full_pass: adding the column doesn't ask for a new full pass. Step 46 adds
      // resume_cursor to the same table, which then has six columns, four from step 29 and these
      // two.
      add('forms_inbox_sync_state', { status_since: 'TEXT' })(db)
    },
  },
  { version: 37, run: add('conversations', { contact_hash: 'TEXT' }) },
  {
    version: 38,
    run: add('calls', {
      crisis_handled_at: 'INTEGER',
      crisis_handled_by_name: 'TEXT',
      crisis_handled_reason: 'TEXT',
    }),
  },
  { version: 39, run: add('messages', { automatic: 'TEXT' }) },
  { version: 40, run: add('messages', { opt_out: 'TEXT', opt_out_handled_at: 'INTEGER' }) },
  { version: 41, run: add('calls', { done_at: 'INTEGER', done_by_name: 'TEXT' }) },
  { version: 42, run: add('calls', { allowed_at: 'INTEGER', allowed_by_name: 'TEXT' }) },
  {
    version: 43,
    statements: [
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS payment_requests (
          id TEXT PRIMARY KEY,
          practice_id TEXT NOT NULL,
          status TEXT NOT NULL,
          amount_cents INTEGER NOT NULL,
          created_at TEXT NOT NULL,
          updated_at TEXT NOT NULL,
          cached_for_sub TEXT NOT NULL,
          cached_at TEXT NOT NULL,
          payload_enc BLOB NOT NULL
        )`,
      ),
      `CREATE INDEX IF NOT EXISTS idx_payment_requests_owner
        ON payment_requests (practice_id, cached_for_sub, created_at DESC)`,
    ],
  },
  { version: 44, run: assignDeviceKeyOwners },
  {
    version: 45,
    statements: ['CREATE INDEX IF NOT EXISTS idx_voicemails_call ON voicemails (call_id, id, duration_s, listened_at)'],
  },
  {
    version: 46,
    statements: [
      table(
        'device',
        `CREATE TABLE IF NOT EXISTS forms_submission_marks (
          practice_id TEXT NOT NULL,
          sub TEXT NOT NULL,
          submission_id TEXT NOT NULL,
          mark TEXT NOT NULL,
          marked_at INTEGER NOT NULL,
          PRIMARY KEY (practice_id, sub, submission_id)
        )`,
      ),
    ],
    run: add('forms_inbox_sync_state', { resume_cursor: 'TEXT' }),
  },
  {
    version: 47,
    statements: [
      table(
        'device',
        'CREATE TABLE IF NOT EXISTS settled_items (id TEXT PRIMARY KEY, settled_at INTEGER NOT NULL) WITHOUT ROWID',
      ),
      `CREATE INDEX IF NOT EXISTS idx_messages_personal ON messages (created_at)
        WHERE direction = 'outbound' AND automatic IS NULL`,
      `CREATE INDEX IF NOT EXISTS idx_calls_party
        ON calls (substr(iif(direction = 'outbound', to_number, from_number), -10), created_at)`,
      `CREATE INDEX IF NOT EXISTS idx_calls_unhandled_crisis ON calls (created_at)
        WHERE outcome IN ('crisis_escalated', 'crisis_988') AND crisis_handled_at IS NULL`,
    ],
  },
  {
    version: 48,
    statements: [
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS text_files (
          id TEXT PRIMARY KEY,
          message_id TEXT,
          position INTEGER,
          file_enc BLOB NOT NULL
        )`,
      ),
      'CREATE INDEX IF NOT EXISTS idx_text_files_message ON text_files (message_id, position)',
    ],
  },
  { version: 49, run: add('secure_chat_sessions', { patient_phone_enc: 'BLOB' }) },
  {
    version: 50,
    statements: [
      // Holds all that counting unread messages takes.
      `CREATE INDEX IF NOT EXISTS idx_team_chat_counts
        ON team_chat_messages (practice_id, thread, created_at, sender_id, mentions_me)`,
      'DROP INDEX IF EXISTS idx_team_chat_thread',
    ],
  },
  { version: 51, run: add('calls', { caller_shut: 'INTEGER NOT NULL DEFAULT 0' }) },
  {
    version: 52,
    statements: [
      table(
        'practice',
        `CREATE TABLE IF NOT EXISTS contact_changes (
          phone_norm TEXT NOT NULL,
          line_id TEXT NOT NULL,
          changed_at INTEGER NOT NULL,
          PRIMARY KEY (phone_norm, line_id)
        )`,
      ),
    ],
    run: add('contacts', { is_first: 'INTEGER NOT NULL DEFAULT 0' }),
  },
  {
    version: 53,
    statements: ['ALTER TABLE contacts DROP COLUMN is_first'],
    run: add('contacts', { edited_at: 'TEXT' }),
  },
  {
    version: 54,
    statements: ["CREATE INDEX IF NOT EXISTS idx_messages_refused ON messages (created_at) WHERE status = 'rejected'"],
  },
  {
    version: 55,
    statements: [
      `CREATE INDEX IF NOT EXISTS idx_messages_unsent ON messages (created_at)
        WHERE status IN ('rejected', 'failed', 'scheduled')`,
      'DROP INDEX IF EXISTS idx_messages_refused',
    ],
  },
  {
    version: 56,
    statements: [
      'CREATE INDEX IF NOT EXISTS idx_settled_items_at ON settled_items (settled_at)',
      // Who had opened a text, which one was kept unread, and what was being written are no longer asked.
      `DELETE FROM settled_items WHERE id > 'opened:' AND id < 'opened:\uffff' AND instr(substr(id, 8), ':') > 0
        AND substr(id, 1, 6 + instr(substr(id, 8), ':')) IN (SELECT id FROM settled_items)`,
      `DELETE FROM settled_items WHERE id > 'unread:' AND id < 'unread:\uffff'`,
      `DELETE FROM meta WHERE key = 'answering_conversation'`,
    ],
  },
  // Which faxes were attempts at the same one.
  { version: 57, statements: ["DELETE FROM meta WHERE key = 'fax_resends'"] },
  {
    version: 58,
    statements: [
      // "Done" under "Still open" used to mark a client's newest text alone, for all that came before it.
      `INSERT OR IGNORE INTO settled_items (id, settled_at)
        SELECT 'done:' || older.id, mark.settled_at
        FROM settled_items AS mark CROSS JOIN messages AS newest ON newest.id = substr(mark.id, 6) AND newest.direction = 'inbound'
          CROSS JOIN messages AS older ON older.conversation_id = newest.conversation_id
            AND older.created_at < newest.created_at AND older.direction = 'inbound'
        WHERE mark.id > 'done:' AND mark.id < 'done:\uffff' AND 'opened:' || older.id IN (SELECT id FROM settled_items)`,
    ],
  },
]
