import { open, rename, rm } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'

import { createInTurn } from '#shared/values/inTurn.ts'

// Writes and removals of one path are queued, so the last one wins.
const inTurn = createInTurn()

const besideOf = (path: string) => `${path}.tmp`

/**
 * Replaces the whole file, readable by its owner alone. Whenever the computer stops, the old content or the new one is
 * there; after a failure the old one still is.
 */
export function writePrivateFile(file: string, content: string | Uint8Array): Promise<void> {
  const path = resolve(file)
  return inTurn(path, async () => {
    const beside = besideOf(path)
    await rm(beside, { force: true })
    try {
      const handle = await open(beside, 'wx', 0o600)
      try {
        await handle.writeFile(content)
        await handle.sync()
      } finally {
        await handle.close()
      }
      await rename(beside, path)
    } catch (error) {
      await rm(beside, { force: true })
      throw error
    }
    await syncFolder(dirname(path))
  })
}

/** Removes the file or folder, and what a write that was cut short left beside it; none being there is no error. */
export function removePrivateFile(file: string): Promise<void> {
  const path = resolve(file)
  return inTurn(path, async () => {
    await rm(besideOf(path), { force: true })
    await rm(path, { force: true, recursive: true })
  })
}

/** Makes the rename durable. Windows can't open folders and needs no such call. */
async function syncFolder(folder: string): Promise<void> {
  const handle = await open(folder).catch(() => null)
  await handle?.sync().catch(() => {})
  await handle?.close()
}
