/*
 * Measures two costs of the local database: storing encrypted message bodies, and opening a file
 * that already holds many messages. Each is timed next to a plain counterpart in the same folder,
 * and the result is a ratio of the two times. Both sides of the first go through fillMessages, so
 * they differ in how the bodies are encrypted.
 */
import { createCipheriv, randomBytes } from 'node:crypto'
import { join } from 'node:path'

import { createDatabase } from '#main/core/database/databaseStore.ts'
import { createFieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'

import { type Ratio, sideBySide } from './measure.ts'
import { withFolder } from './withFolder.ts'

const ROWS = 10_000
const MESSAGES = 200_000
const silent = { info: () => {}, warn: () => {}, error: () => {} }

const databaseIn = (folder: string, name: string) =>
  createDatabase({ file: () => join(folder, `${name}.db`), ...silent })

/**
 * Empties the table first, so that repeated runs start alike and the ids, which begin at m1 again,
 * don't collide.
 */
function fillMessages(database: ReturnType<typeof createDatabase>, bodies: Iterable<Uint8Array>): void {
  const db = database.getDb()
  db.exec(`DELETE FROM messages; INSERT OR IGNORE INTO conversations (id, line_id, contact_phone, contact_phone_norm)
    VALUES ('c1', 'l1', '+15125550143', '15125550143')`)
  const insert = db.prepare(
    `INSERT INTO messages (id, conversation_id, direction, body_enc, status, created_at)
      VALUES (?, 'c1', 'inbound', ?, 'new', ?)`,
  )
  // One transaction for all rows, because a commit for each would outweigh the encryption that is
  // being compared.
  db.transaction(() => {
    let index = 0
    // The id is built before index is read again, so the first row is m1 with created_at 1.
    for (const body of bodies) insert.run(`m${++index}`, body, index)
  })()
}

/** The same stored form without anything around it. */
function sealBarely(key: Buffer, text: string): Buffer {
  // GCM needs a fresh nonce for each text under the same key.
  const nonce = randomBytes(12)
  const cipher = createCipheriv('aes-256-gcm', key, nonce)
  const ciphertext = Buffer.concat([cipher.update(text), cipher.final()]).toString('base64')
  // The tag exists only after final() has run.
  const tag = cipher.getAuthTag().toString('base64')
  return Buffer.from(`{"nonce":"${nonce.toString('base64')}","ciphertext":"${ciphertext}","tag":"${tag}"}`)
}

async function encryptedRows(): Promise<number> {
  const key = randomBytes(32)
  const { encryptField } = createFieldEncryption({
    keychain: { getSecret: async () => Buffer.from(key.toString('base64')), setSecret: async () => {} },
    practiceWritesAreClosed: () => false,
    info: silent.info,
  })
  // Padding gives all texts the same 120 characters, whatever the length of their index.
  const texts = Array.from({ length: ROWS }, (_, index) => `Can we move Tuesday's visit to 3 pm? ${index}`.padEnd(120))
  return withFolder(async (folder) => {
    const [ours, bare] = [databaseIn(folder, 'ours'), databaseIn(folder, 'bare')]
    const [oursMs, bareMs] = await sideBySide(
      9,
      async () => {
        // All bodies are ready before the transaction begins, since its function runs
        // synchronously and can't await encryptField.
        const bodies: Buffer[] = []
        for (const text of texts) bodies.push(await encryptField('p1', text))
        fillMessages(ours, bodies)
      },
      () =>
        fillMessages(
          bare,
          texts.map((text) => sealBarely(key, text)),
        ),
    )
    ours.close()
    bare.close()
    // Higher is better here: 60 ms bare against 100 ms for ours gives 0.6, which just passes.
    return bareMs / oursMs
  })
}

async function openingFull(): Promise<number> {
  return withFolder(async (folder) => {
    const [full, empty] = [databaseIn(folder, 'full'), databaseIn(folder, 'empty')]
    fillMessages(
      full,
      Array.from({ length: MESSAGES }, () => randomBytes(200)),
    )
    // The file has to be closed after filling, or the first timed getDb would find it open
    // already.
    full.close()
    const open = (database: typeof full) => () => {
      database.getDb()
      // Handing back close lets the next run open the file anew.
      return database.close
    }
    const [fullMs, emptyMs] = await sideBySide(200, open(full), open(empty))
    return fullMs / emptyMs
  })
}

export const ratios: Ratio[] = [
  { what: `${ROWS} encrypted rows, bare cost to ours`, atLeast: 0.6, measure: encryptedRows },
  { what: `opening with ${MESSAGES} messages to an empty one`, atMost: 1.2, measure: openingFull },
]
