import { extname } from 'node:path'

import { runtime } from '#main/core/runtime.ts'
import { writePrivateFile } from '#main/core/writePrivateFile.ts'

export interface FileToSave {
  title: string
  name: string
  bytes: Uint8Array
  /** The dialog's name for the file type; by default the extension in capitals. */
  filterName?: string
}

export type Saved = { path: string } | { canceled: true } | { error: string }

/** Shows a save dialog, and writes a file that only its owner can read. */
export async function saveAs({ title, name, bytes, filterName }: FileToSave): Promise<Saved> {
  const extension = extname(name).slice(1) || name
  const filters = [{ name: filterName ?? extension.toUpperCase(), extensions: [extension] }]
  // The sender chooses the file name, so strip path separators.
  const path = await runtime().shell.chooseSavePath({ title, name: name.replace(/[\\/:]/g, '_'), filters })
  if (!path) return { canceled: true }
  try {
    await writePrivateFile(path, bytes)
    return { path }
  } catch (error) {
    // The error's message would contain the path.
    return { error: (error as NodeJS.ErrnoException).code ?? 'WRITE_FAILED' }
  }
}
