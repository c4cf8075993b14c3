import type { Database } from 'better-sqlite3'

import { ONBOARDING_PRACTICE } from '#shared/account/session.ts'

export interface SessionRow {
  practice_id: string | null
  encrypted_token: Buffer | null
  token_expiry: number | null
  last_login_at: number | null
  user_email: string | null
}

/** Every stored sign-in, of which at most one is active. The earlier ones let lines ring on after a session lapsed. */
export function createSessionRowsStore(getDb: () => Database) {
  const first = (condition: string, ...values: string[]): SessionRow | null =>
    getDb()
      .prepare<string[], SessionRow>(`SELECT * FROM session ${condition} LIMIT 1`)
      .get(...values) ?? null

  return {
    active: () => first('WHERE active = 1'),
    newest: () => first('ORDER BY id DESC'),
    /** Of those in a practice, an active one before a newer one that has ended. */
    newestInPractice: () =>
      first('WHERE practice_id IS NOT NULL AND practice_id <> ? ORDER BY active DESC, id DESC', ONBOARDING_PRACTICE),

    insertActive: (row: SessionRow): void => {
      const db = getDb()
      db.exec('UPDATE session SET active = 0')
      db.prepare(
        `INSERT INTO session (practice_id, encrypted_token, token_expiry, last_login_at, user_email, active)
          VALUES (@practice_id, @encrypted_token, @token_expiry, @last_login_at, @user_email, 1)`,
      ).run(row)
    },

    deactivateAll: (): void => {
      getDb().exec('UPDATE session SET active = 0')
    },

    setEmail: (practiceId: string, userEmail: string): void => {
      getDb()
        .prepare('UPDATE session SET user_email = ? WHERE active = 1 AND practice_id = ?')
        .run(userEmail, practiceId)
    },

    /** Runs the work in one transaction. */
    inTransaction: (work: () => void): void => {
      getDb().transaction(work)()
    },
  }
}

export type SessionRowsStore = ReturnType<typeof createSessionRowsStore>
