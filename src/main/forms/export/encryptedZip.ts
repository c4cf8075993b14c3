import { inWorker } from '#main/core/async/inWorker.ts'

import type { ZipJob } from './zipWorker.ts'
import { source } from './zipWorker.ts?script'

export type ZipEntry = ZipJob['entries'][number]

const safeEntryName = (name: string): string =>
  name
    .split(/[\\/]/)
    .map((part) => part.replace(/[\p{Cc}<>:"|?*]/gu, '_').trim())
    .filter((part) => !['', '.', '..'].includes(part))
    .join('/') || 'file'

/** Names that differ only in case would overwrite each other when unpacked on Windows or a Mac. */
function withOwnNames(entries: ZipEntry[]): ZipEntry[] {
  const used = new Set<string>()
  return entries.map(({ name: wanted, data }) => {
    const clean = safeEntryName(wanted)
    let name = clean
    for (let counter = 2; used.has(name.toLowerCase()); counter++)
      name = clean.replace(/(\.[^./]*)?$/, ` (${counter})$1`)
    used.add(name.toLowerCase())
    return { name, data }
  })
}

/** A WinZip AES-256 archive. The entries' bytes are handed to the worker and can't be used afterwards. */
export async function buildEncryptedZip(entries: ZipEntry[], password: string): Promise<Uint8Array> {
  if (!password) throw new Error('A password is required')
  const job: ZipJob = { entries: withOwnNames(entries), password }
  return inWorker(
    source,
    job,
    entries.map(({ data }) => data),
  )
}
