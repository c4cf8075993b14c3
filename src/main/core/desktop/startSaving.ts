import { extname } from 'node:path'

import { untilUnlocked } from '#main/core/lateBound.ts'
import { runtime } from '#main/core/runtime.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { writePrivateFile } from '#main/core/writePrivateFile.ts'
import { receivedFileName } from '#shared/files/receivedFileName.ts'

export interface FileToSave {
  title: string
  name: string
  bytes: Uint8Array
  /** The name is Kivo's own and tells of nobody. Any other is left out where a lock can't close the dialog. */
  isNeutral?: true
  /** The dialog's name for the file type; by default the extension in capitals. */
  filterName?: string
}

export type Saved = { path: string } | { canceled: true } | { error: string }

export type SaveFile = (file: FileToSave) => Promise<Saved>

/**
 * Call before the content is fetched. The returned function shows a save dialog, and writes a file that only its owner can
 * read. Once the session has changed it saves nothing, and while the screens are locked it waits: whoever is at the computer
 * by then must not get the file.
 */
export function startSaving(): SaveFile {
  const isCurrent = sessionEpoch.guard()
  return async ({ title, name: givenName, isNeutral, bytes, filterName }) => {
    const name = receivedFileName(givenName)
    const extension = extname(name).slice(1) || name
    const filters = [{ name: filterName ?? extension.toUpperCase(), extensions: [extension] }]
    const neutralName = isNeutral ? name : `Kivo file${extname(name)}`
    let path: string | null
    do {
      await untilUnlocked.run()
      if (!isCurrent()) return { canceled: true }
      path = await runtime().shell.chooseSavePath({ title, name, neutralName, filters })
      // A lock closes the dialog, whose file name may be a client's.
    } while (!path && (await untilUnlocked.run()))
    if (!path) return { canceled: true }
    await untilUnlocked.run()
    if (!isCurrent()) return { canceled: true }
    try {
      await writePrivateFile(path, bytes)
      return { path }
    } catch (error) {
      // The error's message would contain the path.
      return { error: (error as NodeJS.ErrnoException).code ?? 'WRITE_FAILED' }
    }
  }
}
