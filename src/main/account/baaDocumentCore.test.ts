/*
 * Runs the opening of the agreement against a real temporary folder, with a fake download and a
 * fake open. The default answer is a valid PDF with a matching digest, and a test changes one part
 * of it. One test follows two openings in a row and looks at the files and their permissions; the
 * other goes through the failures and checks that none of them leaves a folder behind.
 */
import { createHash } from 'node:crypto'
import { mkdtemp, readdir, readFile, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import type { FileAnswer } from '#main/core/signedInDownload.ts'

import { createBaaDocument } from './baaDocumentCore.ts'

const bytes = Buffer.from('%PDF-1.7 agreement')
const sha256 = createHash('sha256').update(bytes).digest('hex')
/**
 * Mixed case and a parameter in the content type, and a digest in capitals, show that neither
 * comparison depends on the exact spelling.
 */
const pdf = { 'content-type': 'Application/PDF; x=1', 'x-kivo-baa-sha256': sha256.toUpperCase() }

let parent = ''
let folder = ''
beforeEach(async () => {
  parent = await mkdtemp(join(tmpdir(), 'kivo-test-'))
  // Named but not created, since openBaaDocument must make it itself.
  folder = join(parent, 'kivo-baa')
})
afterEach(() => rm(parent, { recursive: true }))

function play(answer: Partial<FileAnswer>, { sameSession = true } = {}) {
  const download = vi.fn<(path: string, accept: string) => Promise<FileAnswer>>(async () => ({
    status: 200,
    headers: pdf,
    bytes,
    data: null,
    ...answer,
  }))
  const open = vi.fn<(path: string) => Promise<void>>(async () => {})
  const openBaaDocument = createBaaDocument({
    download,
    folder: () => folder,
    // The inner function answers whether the session from the start is still the current one.
    epochGuard: () => () => sameSession,
    open,
    info: () => {},
    warn: () => {},
  })
  return { openBaaDocument, download, open }
}

test('only the most recently opened agreement is kept, in a private folder', async () => {
  // The slash in 2/1 isn't allowed in a version, so the file is named vcurrent and no path can
  // come out of the header.
  const first = play({ headers: { ...pdf, 'x-kivo-baa-version': '2/1' } })
  await first.openBaaDocument(' 2 1 ')
  // The spaces at the ends are trimmed and the inner one is encoded, so ' 2 1 ' is sent as 2%201.
  expect(first.download).toHaveBeenCalledWith('/legal/baa/document?version=2%201', 'application/pdf')
  expect(await readdir(folder)).toEqual(['Kivo-BAA-vcurrent.pdf'])

  const { openBaaDocument, open } = play({ headers: { ...pdf, 'x-kivo-baa-version': '2.1' } })
  await openBaaDocument(null)
  const file = join(folder, 'Kivo-BAA-v2.1.pdf')
  expect(open).toHaveBeenCalledWith(file)
  // The vcurrent file of the first opening is gone, because the folder was removed and made again.
  expect([await readdir(folder), await readFile(file)]).toEqual([['Kivo-BAA-v2.1.pdf'], bytes])
  // The mode also holds the file type; the mask leaves just the permission bits.
  expect([(await stat(folder)).mode & 0o777, (await stat(file)).mode & 0o777]).toEqual([0o700, 0o600])
})

const refusal = { error: { message: 'There is no agreement yet.' } }

test.each([
  {
    why: 'nobody is signed in',
    answer: { status: 401, data: { error: { code: 'NO_SESSION' } } },
    says: 'Sign in to read the agreement.',
  },
  { why: 'the session ended meanwhile', answer: {}, who: { sameSession: false }, says: 'Sign in to read' },
  { why: 'the service refuses', answer: { status: 404, data: refusal }, says: 'There is no agreement yet.' },
  { why: 'the connection breaks', answer: { status: 0 }, says: 'Check your connection' },
  { why: 'the service is down', answer: { status: 502 }, says: 'Couldn’t open the agreement (HTTP 502).' },
  { why: 'it is no PDF', answer: { headers: { ...pdf, 'content-type': 'text/html' } }, says: 'didn’t send a PDF' },
  { why: 'it was changed', answer: { bytes: Buffer.from('%PDF-1.7 other') }, says: 'failed its integrity check' },
  { why: 'it has no digest', answer: { headers: { 'content-type': 'application/pdf' } }, says: 'integrity check' },
])('nothing is written when $why', async ({ answer, who, says }) => {
  await expect(play(answer, who).openBaaDocument(null)).rejects.toThrow(says)
  // ENOENT proves that the folder was never made, which also covers the session that ends after
  // the download.
  await expect(stat(folder)).rejects.toThrow('ENOENT')
})
