import type { Database } from 'better-sqlite3'

/** What a card says about a person, each sealed on its own; null where nothing is known. */
export const SEALED_COLUMNS = [
  'display_name_enc',
  'first_name_enc',
  'last_name_enc',
  'title_enc',
  'email_enc',
  'company_enc',
  'website_enc',
  'address_enc',
  'social_enc',
  'notes_enc',
] as const
export type SealedColumns = Record<(typeof SEALED_COLUMNS)[number], Buffer | null>

export interface CardRow extends SealedColumns {
  id: string
  phone_norm: string
  label: string | null
  photo_b64: string | null
  created_at: number
  updated_at: number
}

const CHANGED = [...SEALED_COLUMNS, 'label', 'photo_b64', 'updated_at']
const COLUMNS = ['id', 'phone_norm', 'created_at', ...CHANGED]

export function createCardsStore(getDb: () => Database) {
  return {
    get: (phone: string): CardRow | null =>
      getDb().prepare<[string], CardRow>('SELECT * FROM contacts WHERE phone_norm = ?').get(phone) ?? null,
    byId: (id: string): CardRow | null =>
      getDb().prepare<[string], CardRow>('SELECT * FROM contacts WHERE id = ?').get(id) ?? null,
    all: (): CardRow[] => getDb().prepare<[], CardRow>('SELECT * FROM contacts ORDER BY updated_at DESC').all(),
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
  }
}

export type CardsStore = ReturnType<typeof createCardsStore>
