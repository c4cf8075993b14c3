import type { Database } from 'better-sqlite3'

// What somebody has read, heard or finished on this computer. It outlives a sign-out, after which the service delivers
// everything again as if it were new.

/** The keys under which a mark stands. An item's own id says that it was read, heard or finished. */
const SETTLED_KEYS = {
  item: (id: string): string => id,
  /** A reply that may have cancelled a visit was dealt with. */
  handled: (id: string): string => `done:${id}`,
  /** What a website visitor left was looked at, which deals with nothing. */
  looked: (id: string): string => `seen:${id}`,
  /** The sender of a text knows that it never went out. */
  unsent: (id: string): string => `unsent:${id}`,
  /** The text waits for nobody only because its number is blocked, perhaps by mistake. */
  blocked: (id: string): string => `blocked:${id}`,
  /** The call's voicemail was heard, which still holds when the recording is deleted. */
  heard: (id: string): string => `heard:${id}`,
  /** Somebody opened the client's message. */
  opened: (id: string): string => `opened:${id}`,
  /** One person has read the team message; on a shared computer, it is still new to the next. */
  readBy: (id: string): string => `readBy:${id}`,
  /** When this computer first read the line. */
  line: (id: string): string => `line:${id}`,
  /** When this computer first read the person's forms inbox. */
  inbox: (id: string): string => `inbox:${id}`,
}

type KeyKind = keyof typeof SETTLED_KEYS

/** When the item in that column got the mark, for a query. */
export const settledAt = (kind: KeyKind, column: string): string =>
  `(SELECT settled_at FROM settled_items WHERE settled_items.id = '${SETTLED_KEYS[kind]('')}' || ${column})`

/** The items that got the mark after `@since`, for a query. */
export const settledSince = (kind: Exclude<KeyKind, 'item'>): string => {
  const prefix = SETTLED_KEYS[kind]('')
  return `SELECT substr(id, ${prefix.length + 1}) AS item, settled_at FROM settled_items INDEXED BY idx_settled_items_at
    WHERE settled_at > @since AND id > '${prefix}' AND id < '${prefix}\uffff'`
}

/** When an item was settled here, for the query that inserts it as `@id`. */
export const SETTLED_AT = settledAt('item', '@id')

/** Whether the item in that column carries a mark, for a query. */
export const isSettled = (kind: KeyKind, column: string): string =>
  `EXISTS (SELECT 1 FROM settled_items WHERE settled_items.id = '${SETTLED_KEYS[kind]('')}' || ${column})`

/** False when it had been kept before. */
export function keepSettled(db: Database, id: string, at: number, kind: KeyKind = 'item'): boolean {
  const key = SETTLED_KEYS[kind](id)
  return db.prepare('INSERT OR IGNORE INTO settled_items (id, settled_at) VALUES (?, ?)').run(key, at).changes > 0
}

export function forgetSettled(db: Database, id: string, kind: KeyKind = 'item'): void {
  db.prepare('DELETE FROM settled_items WHERE id = ?').run(SETTLED_KEYS[kind](id))
}

/** Those of the ids that carry the mark. */
export function settledAmong(db: Database, ids: string[], kind: KeyKind = 'item'): Set<string> {
  const settled = db
    .prepare<[string], string>(`SELECT value FROM json_each(?) WHERE ${isSettled(kind, 'value')}`)
    .pluck()
  return new Set(settled.all(JSON.stringify(ids)))
}

/** The ids that carry a mark. */
export function settledIds(db: Database, kind: Exclude<KeyKind, 'item'>): string[] {
  const prefix = SETTLED_KEYS[kind]('')
  const select = db.prepare<[string, string], string>('SELECT id FROM settled_items WHERE id > ? AND id < ?').pluck()
  return select.all(prefix, `${prefix}\uffff`).map((key) => key.slice(prefix.length))
}

/** When this computer first read the line or the inbox; 0 if it hasn't. */
export const knownSince = (db: Database, id: string, kind: 'line' | 'inbox' = 'line'): number =>
  db
    .prepare<[string], number>('SELECT settled_at FROM settled_items WHERE id = ?')
    .pluck()
    .get(SETTLED_KEYS[kind](id)) ?? 0
