import type { Database } from 'better-sqlite3'

import { quietly } from '#main/core/async/quietly.ts'
import { insertRow, quoted, tablesOf } from '#main/core/erasure/purgeStore.ts'

type Row = Record<string, unknown>

/**
 * What a new database takes from the damaged one that it replaces, for every table with the practice's data. "fetched": the
 * service gives all of it back. "unsent texts": rows that belong to a text which the service doesn't have.
 */
export const CARRIED_TABLES: Record<string, 'all' | 'unsent texts' | 'fetched'> = {
  call_transcripts: 'fetched',
  callback_requests: 'fetched',
  calls: 'fetched',
  channel_members: 'fetched',
  // Cards and the changes to them that wait to be sent.
  contact_changes: 'all',
  contact_notes: 'all',
  contacts: 'all',
  conversations: 'unsent texts',
  forms_deleted_envelopes: 'fetched',
  forms_envelope_failures: 'fetched',
  forms_inbox_sync_state: 'fetched',
  forms_submission_server_state: 'fetched',
  forms_submissions: 'fetched',
  intakes: 'fetched',
  line_feed_open_items: 'fetched',
  line_members: 'fetched',
  line_sync_state: 'fetched',
  lines: 'fetched',
  local_audit: 'all',
  messages: 'unsent texts',
  payment_requests: 'fetched',
  people: 'fetched',
  port_requests: 'fetched',
  // A computer's own, until it has moved them up to the practice.
  quick_replies: 'all',
  // The service drops photos after a while, and never had the client's number or what failed.
  secure_chat_images: 'all',
  secure_chat_messages: 'all',
  secure_chat_sessions: 'all',
  team_channels: 'fetched',
  team_chat_messages: 'fetched',
  team_messages: 'fetched',
  text_files: 'unsent texts',
  voicemails: 'fetched',
}

/** The same for the practice's keys in `meta`, by their prefixes. */
export const CARRIED_META_KEYS: Record<string, 'all' | 'fetched'> = {
  'callable_lines:': 'fetched',
  'calls_refused:': 'all',
  'contact_deleted:': 'all',
  'contact_lines:': 'fetched',
  'line_feed_history:': 'fetched',
  'line_feed_newest:': 'fetched',
  'payments_cache_owner:': 'fetched',
  'people_consent:': 'all',
  'people_cursor:': 'fetched',
  'people_merge:': 'all',
  'people_parser_version:': 'fetched',
  'people_skipped:': 'fetched',
  'team_feed_cursor:': 'fetched',
  'team_feed_passed_over:': 'fetched',
  'unsettled:': 'all',
}

const WRITTEN_HERE = `SELECT * FROM messages WHERE direction = 'outbound' AND automatic IS NULL`

export interface CarriedOver {
  /** How many rows there were to take. */
  found: number
  /** False when there may have been more, or when a text has lost its files. */
  isWhole: boolean
}

/** Reads what only this computer has from a damaged database, and writes it to another, if there is one. */
export function carryOver(from: Database, to: Database | null): CarriedOver {
  let found = 0
  let isWhole = true

  function insert(table: string, row: Row): void {
    found += 1
    if (to) insertRow(to, 'OR IGNORE', table, row)
  }

  /** False when it couldn't read all of them. */
  function read(take: (row: Row) => void, sql: string, ...values: unknown[]): boolean {
    const isRead = quietly(() => {
      for (const row of from.prepare<unknown[], Row>(sql).iterate(...values)) take(row)
      return true
    })
    return isRead === true
  }

  function collect(sql: string, ...values: unknown[]) {
    const rows: Row[] = []
    const isRead = read((row) => rows.push(row), sql, ...values)
    return { rows, isRead }
  }

  /** From both ends, so that a damaged page costs only its own rows. */
  function copy(table: string, condition: string, ...values: unknown[]): void {
    const copyFrom = (end: string) =>
      read(
        (row) => insert(table, row),
        `SELECT * FROM ${quoted(table)} WHERE ${condition} ORDER BY rowid ${end}`,
        ...values,
      )
    if (copyFrom('ASC')) return
    isWhole = false
    copyFrom('DESC')
  }

  function copyText(text: Row): void {
    const [conversation] = collect('SELECT * FROM conversations WHERE id = ?', text.conversation_id).rows
    const files = collect('SELECT * FROM text_files WHERE message_id = ?', text.id)
    if (!conversation || !files.isRead) isWhole = false
    if (!conversation) return
    // The client's texts are fetched again, and counted then.
    insert('conversations', { ...conversation, unread_count: 0 })
    // Without its pictures it must not go out by itself.
    insert('messages', files.isRead ? text : { ...text, status: 'rejected' })
    for (const file of files.rows) insert('text_files', file)
  }

  function copyAll(): void {
    // In the order of their indexes, through which they can be read although other texts are damaged.
    for (const status of ['pending', 'failed']) {
      const texts = collect(`${WRITTEN_HERE} AND status = '${status}' ORDER BY created_at`)
      if (!texts.isRead) isWhole = false
      texts.rows.forEach(copyText)
    }
    // Refused ones have no such index. Whoever wrote them has been told already.
    collect(`${WRITTEN_HERE} AND status = 'rejected' AND sender_id IS NULL ORDER BY created_at DESC`).rows.forEach(
      copyText,
    )
    // The version that wrote the file may not have had all of them yet.
    const present = new Set(tablesOf(from))
    for (const [table, carried] of Object.entries(CARRIED_TABLES))
      if (carried === 'all' && present.has(table)) copy(table, 'TRUE')
    for (const [prefix, carried] of Object.entries(CARRIED_META_KEYS))
      if (carried === 'all') copy('meta', 'substr(key, 1, length(?)) = ?', prefix, prefix)
  }

  const isDone = quietly(() => {
    if (to) to.transaction(copyAll)()
    else copyAll()
    return true
  })
  return { found, isWhole: isWhole && isDone === true }
}
