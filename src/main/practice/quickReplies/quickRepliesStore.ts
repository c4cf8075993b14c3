/*
 * Keeps an ordered copy of the quick replies in the local SQLite database, with a mark that says
 * whether this computer's own replies were migrated. Reading can write: an empty, unmarked table
 * is seeded first, and rows with a template's old wording are updated before the list is returned.
 * Writing replaces the whole list.
 */
import { randomUUID } from 'node:crypto'

import type { Database } from 'better-sqlite3'

import { createMetaStore } from '#main/core/database/metaStore.ts'
import type { QuickReply } from '#shared/messages/quickReplies.ts'

import { TEMPLATES } from './templates.ts'

/** Outlives sign-out on purpose: a computer moves its own replies up only once. */
const MIGRATED_KEY = 'quick_replies_migrated_at'

export type CachedReply = Omit<QuickReply, 'sort_order'>

/** This computer's copy of the practice's quick replies. */
export function createQuickRepliesStore(getDb: () => Database, now: () => number) {
  const meta = createMetaStore(getDb)
  const rows = () =>
    getDb()
      .prepare<[], CachedReply>('SELECT id, label, body FROM quick_replies ORDER BY sort_order ASC, created_at ASC')
      .all()

  function migrated(): boolean {
    try {
      return Boolean(meta.get(MIGRATED_KEY))
    } catch {
      // An unreadable mark counts as not migrated, so the failure doesn't spread to the caller.
      return false
    }
  }

  function writeCache(items: CachedReply[]): void {
    const db = getDb()
    const insert = db.prepare(
      'INSERT OR REPLACE INTO quick_replies (id, label, body, sort_order, created_at) VALUES (?, ?, ?, ?, ?)',
    )
    const at = now()
    // Clearing and refilling share one transaction: if an insert fails, the former list comes
    // back.
    db.transaction(() => {
      db.exec('DELETE FROM quick_replies')
      // The position becomes sort_order, so the first reply gets 0 and the second 1.
      for (const [index, { id, label, body }] of items.entries()) insert.run(id, label, body, index, at)
    })()
  }

  /** Seeds a computer that never heard from a practice, and gives untouched old templates their current wording. */
  function readCache(): CachedReply[] {
    if (rows().length === 0 && !migrated())
      writeCache(TEMPLATES.map(({ label, body }) => ({ id: randomUUID(), label, body })))
    const db = getDb()
    // Label and body must both match the old wording, so a reply edited in either keeps its text.
    const reword = db.prepare('UPDATE quick_replies SET label = ?, body = ? WHERE label = ? AND body = ?')
    db.transaction(() => {
      for (const { label, body, old } of TEMPLATES) reword.run(label, body, old.label, old.body)
    })()
    return rows()
  }

  return { readCache, writeCache, migrated, markMigrated: () => meta.set(MIGRATED_KEY, new Date(now()).toISOString()) }
}

export type QuickRepliesStore = ReturnType<typeof createQuickRepliesStore>
