/*
 * Downloads the signed agreement, checks it, writes it to a private folder and opens it. The order
 * carries the rules: the session guard is taken before the download, the document is checked
 * before the disk is touched, and the guard is asked again just before writing. A failure at one
 * of these steps throws a sentence meant for the reader and leaves no new file.
 */
import { createHash } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

import { succeeded } from '#main/core/api/succeeded.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { isPdf, type FileAnswer, type signedInDownload } from '#main/core/signedInDownload.ts'
import { removePrivateFile } from '#main/core/writePrivateFile.ts'
import { errorCodeIn, errorMessageIn } from '#shared/values/read.ts'

const SIGN_IN = 'Sign in to read the agreement.'

export interface BaaDocumentDeps {
  download: typeof signedInDownload
  /** Removed at sign-out. */
  folder: () => string
  epochGuard: () => () => boolean
  /** Rejects when no program can open the file. */
  open: (path: string) => Promise<void>
  info: LogEvent
  warn: LogEvent
}

/** The practice's Business Associate Agreement (BAA), as the service signed it. */
export function createBaaDocument({ download, folder, epochGuard, open, info, warn }: BaaDocumentDeps) {
  async function fetchBaa(version: string | null) {
    const wanted = version?.trim()
    const path = `/legal/baa/document${wanted ? `?version=${encodeURIComponent(wanted)}` : ''}`
    const answer = await download(path, 'application/pdf')
    // Comes before checkPdf, which would report the same answer as a failed request.
    if (errorCodeIn(answer.data) === 'NO_SESSION') throw new Error(SIGN_IN)
    checkPdf(answer)
    // The header becomes part of a file name, so only letters, digits, underscores, dots and
    // hyphens pass, 40 at most. 2.1 is kept, while 2/1 becomes current.
    const named = answer.headers['x-kivo-baa-version']
    return {
      bytes: answer.bytes,
      version: typeof named === 'string' && /^[\w.-]{1,40}$/.test(named) ? named : 'current',
    }
  }

  return async function openBaaDocument(wanted: string | null): Promise<void> {
    // Must be taken before the first await, or a change of session during the download would go
    // unnoticed.
    const isCurrent = epochGuard()
    const { bytes, version } = await fetchBaa(wanted)
    const place = folder()
    // Recreated each time, so that it is ours and holds only the latest agreement.
    await removePrivateFile(place)
    // Asked after the last slow step before writing, so that one person's agreement isn't put on
    // disk after they have signed out.
    if (!isCurrent()) throw new Error(SIGN_IN)
    // Without the recursive option this fails when the folder already exists, so a folder made by
    // somebody else in between is not used.
    await mkdir(place, { mode: 0o700 })
    const file = join(place, `Kivo-BAA-v${version}.pdf`)
    // With wx the write fails if the path exists, instead of following or overwriting what is
    // there.
    await writeFile(file, bytes, { mode: 0o600, flag: 'wx' })
    try {
      await open(file)
    } catch (error) {
      warn('baa_open_failed', { error: String(error) })
      throw new Error('Couldn’t open the agreement. Install a PDF viewer and try again.', { cause: error })
    }
    info('baa_opened', { version })
  }
}

/** Nothing is written before the document is known to be the one that the service holds. */
function checkPdf(answer: FileAnswer): void {
  const { status, headers, bytes, data } = answer
  // Status 0 stands for no response at all, so there is no service message to show.
  if (status === 0) throw new Error('Couldn’t open the agreement. Check your connection and try again.')
  if (!succeeded(answer)) throw new Error(errorMessageIn(data) ?? `Couldn’t open the agreement (HTTP ${status}).`)
  if (!isPdf(answer)) throw new Error('Couldn’t open the agreement: the server didn’t send a PDF.')
  const digest = createHash('sha256').update(bytes).digest('hex')
  // A missing header becomes the text undefined, which can't equal a digest, so a document without
  // one is refused too.
  if (String(headers['x-kivo-baa-sha256']).toLowerCase() !== digest)
    throw new Error('Couldn’t open the agreement: it failed its integrity check.')
}
