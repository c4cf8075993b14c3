/*
 * Keeps a salted scrypt hash of one PIN in a single database row and checks typed PINs against it.
 * The methods all go through table(), which creates the table when it is absent, so they can be
 * called in any order.
 */
import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'

import type { Database } from 'better-sqlite3'

const TABLE = `CREATE TABLE IF NOT EXISTS pin_lock (
  id INTEGER PRIMARY KEY CHECK (id = 1),
  pin_hash TEXT NOT NULL,
  salt TEXT NOT NULL,
  created_at INTEGER NOT NULL
)`

/**
 * Changing the length or the cost numbers makes stored hashes unverifiable, as the row doesn't
 * record them. The call is synchronous and blocks the thread while it runs.
 */
const hashOf = (pin: string, salt: Buffer) => scryptSync(pin, salt, 32, { N: 16_384, r: 8, p: 1 })

/** One PIN a computer. It opens the idle lock and nothing else. */
export function createPinLock(getDb: () => Database, now: () => number) {
  function table(): Database {
    const db = getDb()
    db.exec(TABLE)
    return db
  }
  const stored = () =>
    table().prepare<[], { pin_hash: string; salt: string }>('SELECT pin_hash, salt FROM pin_lock WHERE id = 1').get()

  return {
    hasPin: () => stored() !== undefined,
    setPin(pin: string): void {
      if (!/^[0-9]{4,6}$/.test(pin)) throw new Error('PIN must be 4–6 digits')
      const salt = randomBytes(16)
      // The fixed id of 1 makes a new PIN replace the old row together with its salt.
      table()
        .prepare('INSERT OR REPLACE INTO pin_lock (id, pin_hash, salt, created_at) VALUES (1, ?, ?, ?)')
        .run(hashOf(pin, salt).toString('base64'), salt.toString('base64'), now())
    },
    verifyPin(pin: string): boolean {
      const row = stored()
      if (!row) throw new Error('No PIN configured')
      // timingSafeEqual throws on unequal lengths; both sides are 32 bytes as long as hashOf keeps
      // its output size.
      return timingSafeEqual(hashOf(pin, Buffer.from(row.salt, 'base64')), Buffer.from(row.pin_hash, 'base64'))
    },
    clearPin: () => void table().prepare('DELETE FROM pin_lock WHERE id = 1').run(),
  }
}
