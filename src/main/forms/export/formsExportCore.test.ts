/*
 * Runs the exports on a packet in a test inbox and reads back what they produce. `withPacket`
 * replaces the attachments, the PDF renderer and the saving, while the archive itself is really
 * built and encrypted. The first test reads the document's HTML, and the second unpacks the
 * archive with 7-Zip, which has to be installed.
 */
import { execFileSync, spawnSync } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, onTestFinished, test } from 'vitest'

import { createTestInbox } from '#main/forms/inbox/testInbox.ts'

import { createFormsExport } from './formsExportCore.ts'

/**
 * `spawnSync` reports an error when a program can't be started, so this takes the first name that
 * exists. If neither does, '7z' stays and the second test fails on it.
 */
const SEVEN_ZIP = ['7z', '7zz'].find((name) => !spawnSync(name).error) ?? '7z'
/**
 * The umlaut and the space show that the password is encoded the way 7-Zip expects.
 */
const PASSWORD = 'pässword 1'

const fileNamed = (file_name: string) => ({ __kivo_file: true, blob_id: file_name, file_name })

/** A packet of three forms that arrived out of order; the last one's answers are damaged on this computer. */
async function withPacket() {
  const folder = mkdtempSync(join(tmpdir(), 'kivo-export-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const { inbox, arrive, database, world } = createTestInbox()
  const inPacket = (bundle_item_index: number, form_title: string) => ({
    meta: { bundle_session_id: 'run', bundle_title: 'New client', bundle_item_index, form_title },
  })
  // Each name is a case of its own: a path out of the folder, a repeated name with and without an
  // extension, and a file that can't be opened.
  const scans = ['../x', 'card.png', 'card.png', 'scan', 'scan', 'gone.pdf'].map(fileNamed)
  arrive('second', { name: 'Dr. Zoë <b>', scans }, inPacket(1, 'Intake'))
  arrive('damaged', {}, inPacket(2, 'Consent'))
  arrive(
    'first',
    { note: '<script>alert(1)</script>\nnext', sign: { typed_name: 'Z', captured_at: '2026-03-04T18:00:00Z' } },
    inPacket(0, 'Intake'),
  )
  await inbox.sync()
  // A single zero byte can't be decrypted, but the row remains, so the form counts as existing and
  // unreadable.
  database.getDb().exec(`UPDATE forms_submissions SET payload_enc = x'00' WHERE submission_id = 'damaged'`)
  // Otherwise it would be fetched again.
  world.envelopes = []

  const formsExport = createFormsExport({
    inbox: {
      ...inbox,
      // The content tells the position, so a renamed duplicate can be traced to its reference:
      // index 2 holds 'file 2'.
      openAttachment: async (_stored, _field, index) => {
        const name = scans[index]?.file_name ?? ''
        return name === 'gone.pdf' ? null : { name, data: Buffer.from(`file ${index}`) }
      },
    },
    // In Tokyo, 18:00 UTC on March 4 is already 3:00 AM on March 5, so a time shown in the wrong
    // zone is noticed.
    practiceTimeZone: async () => 'Asia/Tokyo',
    recipientOf: async () => 'Leo',
    // The "PDF" is the HTML itself, which lets the tests read the document.
    htmlToPdf: async (html) => Buffer.from(html),
    startSaving:
      () =>
      async ({ name, bytes }) => {
        writeFileSync(join(folder, name), bytes)
        return { path: join(folder, name) }
      },
    now: Date.now,
    info: () => {},
    warn: () => {},
  })
  // Out of packet order, with one id that doesn't exist and one given twice.
  return { formsExport, folder, ids: ['damaged', 'second', 'deleted', 'first', 'second'] }
}

test('the document has the forms in packet order, prints markup as text and names a form that did not open', async () => {
  const { formsExport, ids } = await withPacket()
  const made = await formsExport.pdfBase64(ids)
  const html = Buffer.from(made.ok ? made.pdfB64 : '', 'base64').toString()
  expect(html).not.toMatch(/<script|<b>/)
  expect(html).toMatch(
    /Dr\. Zoë.* for Leo<.*New client · 3 forms.*<br>next.*Signed Mar 5, 2026, 3:00 AM GMT\+9.*card\.png.*Consent.*couldn’t be opened/s,
  )
  // One form is gone and the other doesn't open, so no answers are left to export.
  expect(await formsExport.exportPdf(['deleted', 'damaged'])).toEqual({ ok: false, error: 'Nothing to export.' })
})

test('7-Zip opens the archive with the password only, and no name leaves its folder or replaces another', async () => {
  const { formsExport, folder, ids } = await withPacket()
  // This password has seven characters, one too few.
  expect(await formsExport.exportZip(ids, 'seven 7')).toEqual({ ok: false, error: 'Use at least 8 characters.' })
  const base = 'Dr. Zoë _b_ for Leo - New client 2026-03-05'
  const path = join(folder, `${base}.zip`)
  // The two missing ones are gone.pdf and the answers of the damaged form.
  expect(await formsExport.exportZip(ids, PASSWORD)).toEqual({ ok: true, path, missing: 2 })

  const options = { env: { ...process.env, LC_ALL: 'C.UTF-8' }, encoding: 'utf8' } as const
  // 7-Zip ends with 2 on a fatal error, here the wrong password.
  expect(spawnSync(SEVEN_ZIP, ['t', '-pwrong password', path], options).status).toBe(2)
  expect(execFileSync(SEVEN_ZIP, ['l', '-slt', path], options)).toContain('AES-256 Deflate')
  execFileSync(SEVEN_ZIP, ['x', `-p${PASSWORD}`, `-o${folder}`, path], options)
  const read = (name: string) => readFileSync(join(folder, base, name), 'utf8')
  // Both intake forms want the same file name. The one that comes first in the packet keeps it and
  // the other gets the number.
  expect(readdirSync(join(folder, base), { recursive: true, encoding: 'utf8' }).toSorted()).toEqual([
    `${base}.pdf`,
    'Intake answers (2).json',
    'Intake answers.json',
    'files',
    ...['_x', 'card (2).png', 'card.png', 'scan', 'scan (2)'].map((name) => `files/${name}`),
    'not-included.txt',
  ])
  expect(read('files/card (2).png')).toBe('file 2')
  expect(read('not-included.txt')).toMatch(/:\n- gone\.pdf\n- Consent answers\.json\n$/)
  expect(JSON.parse(read('Intake answers.json')).answers[1]).toEqual({
    question: 'Sign',
    answer: 'Z',
    signed_date: null,
    signed_at: '2026-03-04T18:00:00Z',
  })
})
