import type { Database } from 'better-sqlite3'

/** What a card says about a person. Each is sealed on its own, in the column "…_enc". */
export const SEALED_TEXTS = [
  'display_name',
  'first_name',
  'last_name',
  'title',
  'email',
  'company',
  'website',
  'address',
  'social',
  'notes',
] as const
export type SealedText = (typeof SEALED_TEXTS)[number]

/** Null where nothing is known. */
export type SealedColumns = Record<`${SealedText}_enc`, Buffer | null>

export interface CardRow extends SealedColumns {
  id: string
  phone_norm: string
  label: string | null
  photo_b64: string | null
  /** The `EditTimes` as JSON. */
  edited_at: string | null
  created_at: number
  updated_at: number
}

const CHANGED = [...SEALED_TEXTS.map((text) => `${text}_enc`), 'label', 'photo_b64', 'edited_at', 'updated_at']
const COLUMNS = ['id', 'phone_norm', 'created_at', ...CHANGED]

/** A card was changed or deleted, which a line's other computers don't know yet. */
export interface CardChange {
  phone_norm: string
  line_id: string
  changed_at: number
}

/** The time of a card that was only noted for a new line: what has changed is sent before it. */
export const UNCHANGED = 0

export function createCardsStore(getDb: () => Database) {
  return {
    get: (phone: string): CardRow | null =>
      getDb().prepare<[string], CardRow>('SELECT * FROM contacts WHERE phone_norm = ?').get(phone) ?? null,
    byId: (id: string): CardRow | null =>
      getDb().prepare<[string], CardRow>('SELECT * FROM contacts WHERE id = ?').get(id) ?? null,
    all: (): CardRow[] => getDb().prepare<[], CardRow>('SELECT * FROM contacts ORDER BY updated_at DESC').all(),
    phones: (): string[] => getDb().prepare<[], string>('SELECT phone_norm FROM contacts').pluck().all(),
    names: (phones: string[]) =>
      getDb()
        .prepare<[string], Pick<CardRow, 'phone_norm' | 'display_name_enc'>>(
          'SELECT phone_norm, display_name_enc FROM contacts WHERE phone_norm IN (SELECT value FROM json_each(?))',
        )
        .all(JSON.stringify(phones)),
    /** A number has one card, which keeps its id and the time when it was made. */
    save: (row: CardRow): void => {
      getDb()
        .prepare<[CardRow]>(
          `INSERT INTO contacts (${COLUMNS.join(', ')}) VALUES (${COLUMNS.map((name) => `@${name}`).join(', ')})
           ON CONFLICT (phone_norm) DO UPDATE SET ${CHANGED.map((name) => `${name} = excluded.${name}`).join(', ')}`,
        )
        .run(row)
    },
    remove: (phone: string): void => {
      getDb().prepare('DELETE FROM contacts WHERE phone_norm = ?').run(phone)
    },
    noteChange: (change: CardChange): void => {
      getDb()
        .prepare<[CardChange]>('INSERT OR REPLACE INTO contact_changes VALUES (@phone_norm, @line_id, @changed_at)')
        .run(change)
    },
    /** Every card, for a line whose people may not have them. */
    noteAll: (lineId: string): void => {
      getDb()
        .prepare(`INSERT OR IGNORE INTO contact_changes SELECT phone_norm, ?, ${UNCHANGED} FROM contacts`)
        .run(lineId)
    },
    isOpen: ({ phone_norm, line_id }: CardChange): boolean =>
      getDb().prepare('SELECT 1 FROM contact_changes WHERE phone_norm = ? AND line_id = ?').get(phone_norm, line_id) !==
      undefined,
    /** What has changed, newest first. The rest in any order: the people on a new line share the work. */
    changes: (): CardChange[] =>
      getDb().prepare<[], CardChange>('SELECT * FROM contact_changes ORDER BY changed_at DESC, random()').all(),
    /** Unless the card has changed again meanwhile. */
    endChange: (change: CardChange): void => {
      getDb()
        .prepare<[CardChange]>(
          'DELETE FROM contact_changes WHERE phone_norm = @phone_norm AND line_id = @line_id AND changed_at = @changed_at',
        )
        .run(change)
    },
  }
}

export type CardsStore = ReturnType<typeof createCardsStore>
