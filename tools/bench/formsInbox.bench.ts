/*
 * Measures two costs of form submissions inside this process, without starting the application.
 * The first is taking 1,000 waiting submissions into a database on disk, compared with merely
 * opening the same envelopes and inserting the same rows. The second is how long exporting one
 * submission with a 20 MB file keeps the event loop from anything else. Both use a test inbox in
 * place of the service, in a folder handed to them.
 */
import { randomBytes } from 'node:crypto'
import { join } from 'node:path'

import sodium from 'sodium-native'

import { gives } from '#main/core/api/testRequest.ts'
import { openSealedPayload, sealMessage } from '#main/core/crypto/lineSealedBox.ts'
import { createDatabase } from '#main/core/database/databaseStore.ts'
import { writePrivateFile } from '#main/core/writePrivateFile.ts'
import { createFormsExport } from '#main/forms/export/formsExportCore.ts'
import { createTestInbox } from '#main/forms/inbox/testInbox.ts'

import { sideBySide, type Ratio } from './measure.ts'
import { withFolder } from './withFolder.ts'

const SUBMISSIONS = 1000
const FILE_BYTES = 20 * 1024 * 1024
const silent = () => {}
const logs = { info: silent, warn: silent, error: silent }

/** An empty database on disk, and a service on which the submissions wait. */
function computer(folder: string) {
  // A random name, so that every renewed computer starts with a file of its own in the shared
  // folder.
  const file = join(folder, `${randomBytes(8).toString('hex')}.db`)
  const made = createTestInbox(createDatabase({ file: () => file, ...logs }))
  const field_labels = { name: 'Your name', email: 'Email', phone: 'Mobile number', story: 'What brings you in?' }
  for (let at = 0; at < SUBMISSIONS; at++) {
    const fields = {
      name: { first: 'Ana', last: `Ruiz ${at}` },
      email: `ana${at}@example.com`,
      phone: '+15035550142',
      story: 'Words. '.repeat(60),
    }
    made.arrive(`s${at}`, fields, { meta: { form_snapshot: { field_labels } } })
  }
  // Whatever the first use of the database costs is paid here and not in the measured job.
  made.database.getDb()
  return made
}

const takingIn = () =>
  withFolder(async (folder) => {
    let current = computer(folder)
    await current.inbox.sync()
    // This first sync supplies the rows for the bare side. Their values stand in the order of the
    // table's columns, which the INSERT without a column list depends on.
    const rows = current.database
      .getDb()
      .prepare<[], object>('SELECT * FROM forms_submissions')
      .all()
      .map(Object.values)
    if (rows.length !== SUBMISSIONS) throw new Error('The submissions were not stored')
    // Both jobs hand this back, so each run finds an empty database and 1,000 waiting submissions.
    // Without it a second sync would have nothing new to take in.
    const renew = () => {
      current.database.close()
      current = computer(folder)
    }
    renew()
    const [oursMs, bareMs] = await sideBySide(
      25,
      () => current.inbox.sync().then(() => renew),
      () => {
        // The opened contents are dropped: the bare cost is the decryption plus one transaction
        // with the rows stored earlier.
        for (const envelope of current.world.envelopes) openSealedPayload(envelope, current.pair)
        const db = current.database.getDb()
        const insert = db.prepare(`INSERT INTO forms_submissions VALUES (${rows[0]?.map(() => '?').join()})`)
        db.transaction(() => rows.forEach((row) => insert.run(row)))()
        return renew
      },
    )
    current.database.close()
    // Bare over ours, so higher is better and the limit is a lower one: 65 ms bare against 100 ms
    // gives 0.65, which just passes.
    return bareMs / oursMs
  })

/** The median of several exports of one submission with one large file. The PDF is another process's work. */
const exporting = () =>
  withFolder(async (folder) => {
    const secret = randomBytes(56)
    const box = Buffer.alloc(FILE_BYTES + sodium.crypto_secretbox_MACBYTES)
    // The secret holds both parts: bytes 0 to 31 are the key and the 24 after them the nonce. The
    // box is longer than the file by the authentication tag.
    sodium.crypto_secretbox_easy(box, randomBytes(FILE_BYTES), secret.subarray(32), secret.subarray(0, 32))
    let download = box
    const { inbox, arrive, world, pair } = createTestInbox(undefined, {
      download: async () => ({ status: 200, bytes: download }),
    })
    const sealed_keys = [{ sealed_key_b64: sealMessage(secret, pair.publicKey).ciphertext_b64 }]
    arrive('s', { scan: [{ __kivo_file: true, blob_id: 'b', sealed_keys }] })
    await inbox.sync()
    // Set only after the sync, so that the inbox's own requests do not get this answer.
    world.intercept = () => gives({ download_url: 'https://storage.example/b' })
    const { exportZip } = createFormsExport({
      ...logs,
      inbox,
      practiceTimeZone: async () => null,
      recipientOf: async () => undefined,
      htmlToPdf: async (html) => Buffer.from(html),
      startSaving:
        () =>
        async ({ name, bytes }) => {
          // Random bytes do not compress, so an archive smaller than the file cannot contain it.
          if (bytes.length < FILE_BYTES) return { error: 'FILE_MISSING' }
          await writePrivateFile(join(folder, name), bytes)
          return { path: name }
        },
      now: Date.now,
    })

    const longest: number[] = []
    for (let round = 0; round < 5; round++) {
      // The export takes these bytes for itself.
      download = Buffer.from(box)
      let [last, worst] = [performance.now(), 0]
      // The timer can fire only when the event loop is free, so the gap between two ticks shows
      // the wait. The right side is worked out before either variable changes: ticks at 10 and 45
      // ms give 35.
      const timer = setInterval(
        () => ([worst, last] = [Math.max(worst, performance.now() - last), performance.now()]),
        1,
      )
      const { ok } = await exportZip(['s'], 'long enough')
      clearInterval(timer)
      if (!ok) throw new Error('The export failed')
      longest.push(worst)
    }
    return longest.toSorted((a, b) => a - b)[2] ?? Infinity
  })

export const ratios: Ratio[] = [
  { what: `${SUBMISSIONS} submissions from inbox to stored, bare cost to ours`, atLeast: 0.65, measure: takingIn },
  { what: 'longest wait of another call during a 20 MB export, in ms', atMost: 50, measure: exporting },
]
