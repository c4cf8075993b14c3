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

/** Asks the person where to keep a file, and writes it for their eyes alone. */
export async function saveAs({ title, name, bytes, filterName }: FileToSave): Promise<Saved> {
  const extension = extname(name).slice(1) || name
  const filters = [{ name: filterName ?? extension.toUpperCase(), extensions: [extension] }]
  // A received name may hold what a path is made of.
  const path = await runtime().shell.chooseSavePath({ title, name: name.replace(/[\\/:]/g, '_'), filters })
  if (!path) return { canceled: true }
  try {
    await writePrivateFile(path, bytes)
    return { path }
  } catch (error) {
    // Its text would quote the path.
    return { error: (error as NodeJS.ErrnoException).code ?? 'WRITE_FAILED' }
  }
}
