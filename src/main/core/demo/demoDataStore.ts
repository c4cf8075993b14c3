/*
 * Fills a local database with demo lines, conversations and calls, and separately with a team
 * chat. Each builder turns one entry of the demo lists into rows, and put writes them under fixed
 * ids, so a repeated run finds them present. Entries carry an age instead of a date, and the
 * passed time minus that age gives the stored time. The team chat hangs on a line that is not a
 * demo line, so it needs one to be in the database first.
 */
import type { Database } from 'better-sqlite3'

import type { LogEvent } from '#main/core/logEvent.ts'
import { DEMO_USER } from '#shared/account/session.ts'
import { DAY_MS } from '#shared/time/day.ts'

import { CALLS } from './demoCalls.ts'
import { CHANNEL_MAKER, PRIVATE_MEMBERS, teamMessages } from './demoTeamChat.ts'
import { attachmentsJson, CONVERSATIONS, DEMO_PRACTICE, LINES } from './demoTexts.ts'

/**
 * The keys are column names. The SQLite driver does not bind booleans, so callers turn them into 1
 * or 0 first.
 */
type Row = Record<string, string | number | Buffer | null>

/** A row that exists stays as it is, so that every start may run this. */
function put(db: Database, table: string, row: Row): void {
  const columns = Object.keys(row)
  db.prepare(
    `INSERT OR IGNORE INTO ${table} (${columns.join(', ')}) VALUES (${columns.map((name) => `@${name}`).join(', ')})`,
  ).run(row)
}

/** Demo texts and transcripts are stored unencrypted. */
const plain = (text: string) => Buffer.from(text)

export function seedDemoData(db: Database, now: number): void {
  // One transaction holds all three lists, so an error in any row leaves none of them behind.
  // Lines go first because conversations and calls refer to them by id.
  db.transaction(() => {
    for (const line of LINES) putLine(db, line, now)
    for (const conversation of CONVERSATIONS) putConversation(db, conversation, now)
    for (const call of CALLS) putCall(db, call, now)
  })()
}

function putLine(db: Database, line: (typeof LINES)[number], now: number): void {
  // The line and its owner's membership share this moment. On a later start both rows exist, so
  // the newly computed time is dropped.
  const created = now - line.age
  put(db, 'lines', {
    id: line.id,
    practice_id: DEMO_PRACTICE,
    telnyx_number: line.number,
    display_name: line.name,
    ai_enabled: line.ai ? 1 : 0,
    cnam: line.name.toUpperCase(),
    campaign_status: 'VERIFIED',
    sms_enabled: 1,
    created_at: created,
    timezone: line.timezone,
  })
  put(db, 'line_members', {
    line_id: line.id,
    user_id: DEMO_USER,
    role: 'owner',
    invited_at: created,
    can_read_messages: 1,
  })
}

function putConversation(
  db: Database,
  { id, line, phone, unread, texts }: (typeof CONVERSATIONS)[number],
  now: number,
) {
  // The newest text has the smallest age: ages of 24, 2 and 1 hours put last_message_at one hour
  // before now. A conversation needs at least one text, since the minimum of an empty list is
  // Infinity. The normalised phone is the number without its leading plus, so +15125550131 becomes
  // 15125550131.
  put(db, 'conversations', {
    id,
    line_id: line.id,
    contact_phone: phone,
    contact_phone_norm: phone.slice(1),
    last_message_at: now - Math.min(...texts.map((text) => text.age)),
    unread_count: unread,
  })
  for (const { id: messageId, status, body, age, files } of texts) {
    // The status doubles as the direction: "new" marks a text that came in and has no sender id,
    // while the other two belong to the demo user.
    const inbound = status === 'new'
    put(db, 'messages', {
      id: messageId,
      conversation_id: id,
      direction: inbound ? 'inbound' : 'outbound',
      body_enc: plain(body),
      sender_id: inbound ? null : DEMO_USER,
      status,
      created_at: now - age,
      attachments_enc: files ? plain(attachmentsJson(files)) : null,
      attachments_count: files?.length ?? 0,
    })
  }
}

function putCall(db: Database, call: (typeof CALLS)[number], now: number): void {
  const inbound = call.direction === 'inbound'
  // The line's own number is the receiving end of an inbound call and the calling end of an
  // outbound one.
  put(db, 'calls', {
    id: call.id,
    line_id: call.line.id,
    direction: call.direction,
    from_number: inbound ? call.phone : call.line.number,
    to_number: inbound ? call.line.number : call.phone,
    duration_s: call.seconds,
    outcome: call.outcome,
    created_at: now - call.age,
  })
  // The voicemail id is built from the call id, so a second run meets the same row. Comparing
  // heardAge with undefined, not by truthiness, lets an age of 0 count as heard just now.
  if (call.outcome === 'voicemail') {
    put(db, 'voicemails', {
      id: `vm_${call.id}`,
      call_id: call.id,
      audio_path_enc: '',
      audio_path_nonce: '',
      duration_s: call.seconds,
      listened_at: call.heardAge === undefined ? null : now - call.heardAge,
    })
  }
  // Calls without a transcript get no row here. A transcript without a summary stores an empty
  // buffer, not null.
  if (call.transcript) {
    put(db, 'call_transcripts', {
      id: call.id.replace('call_', 'ct_'),
      call_id: call.id,
      transcript_enc: plain(call.transcript),
      transcript_nonce: Buffer.alloc(12),
      summary_enc: plain(call.summary ?? ''),
      summary_nonce: Buffer.alloc(12),
    })
  }
}

/** Needs a line of a real practice, so it waits until someone has signed in once. */
export function seedTeamChatDevData(db: Database, now: number, info: LogEvent): void {
  // The first general message stands for the whole chat: once it exists, nothing below runs. Its
  // id comes from the prefix and index in teamMessages, so the two must change together.
  if (db.prepare("SELECT 1 FROM team_messages WHERE id = 'tm_general_0'").get()) {
    return info('team_chat_seed_skip', { reason: 'already_seeded' })
  }
  // Demo line ids start with "line_" and are passed over. In LIKE the underscore matches any one
  // character, so an id such as "lines1" is passed over as well.
  const line = db
    .prepare<[], { id: string; practice_id: string; display_name: string }>(
      "SELECT id, practice_id, display_name FROM lines WHERE id NOT LIKE 'line_%' LIMIT 1",
    )
    .get()
  if (!line) return info('team_chat_seed_skip', { reason: 'no_real_lines' })

  const general = `ch_general_${line.id}`
  // Billing and Hiring have fixed ids because their messages name them literally, while the
  // general channel's id contains the line's id and is handed to teamMessages.
  const channels = [
    { id: general, name: line.display_name || 'General', line_id: line.id, visibility: 'general', age: 7 * DAY_MS },
    { id: 'ch_billing_001', name: 'Billing', line_id: null, visibility: 'general', age: 5 * DAY_MS },
    { id: 'ch_private_001', name: 'Hiring', line_id: null, visibility: 'private', age: 3 * DAY_MS },
  ]
  // The age is taken out before the rest is spread, because put would treat it as a column.
  for (const { age, ...channel } of channels) {
    put(db, 'team_channels', {
      ...channel,
      practice_id: line.practice_id,
      created_by: CHANNEL_MAKER,
      created_at: now - age,
    })
  }
  for (const user of PRIVATE_MEMBERS) {
    put(db, 'channel_members', { channel_id: 'ch_private_001', user_id: user, added_at: now - 3 * DAY_MS })
  }
  const messages = teamMessages(general)
  for (const { id, sender, body, age, channel, recipient } of messages) {
    // Ages come from a division and may be fractions, so the time is rounded to whole
    // milliseconds.
    put(db, 'team_messages', {
      id,
      line_id: line.id,
      sender_id: sender.id,
      sender_name: sender.name,
      body_enc: plain(body),
      created_at: Math.round(now - age),
      recipient_id: recipient,
      channel_id: channel,
    })
  }
  // These are the lengths of the lists, not the number of rows that were really inserted.
  info('team_chat_dev_seed', { messages: messages.length, channels: channels.length })
}
