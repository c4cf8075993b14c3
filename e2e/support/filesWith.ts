import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'

/** The files below a folder that contain the string, as UTF-8 or UTF-16, or are named so. */
export const filesWith = (text: string, folder: string): string[] => tracesOf([text], folder)[text] ?? []

/** For each of the texts that stands in a file below the folder, those files. */
export function tracesOf(texts: readonly string[], folder: string): Record<string, string[]> {
  const traces: Record<string, string[]> = {}
  for (const name of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
    const bytes = bytesOf(join(folder, name))
    if (!bytes) continue
    for (const text of texts) {
      const found = bytes.includes(text) || bytes.includes(text, 0, 'utf16le') || name.includes(text)
      if (found) (traces[text] ??= []).push(name)
    }
  }
  return traces
}

/** Null for what is no file, or is gone by now: the application runs on meanwhile. */
function bytesOf(path: string): Buffer | null {
  try {
    return statSync(path).isFile() ? readFileSync(path) : null
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null
    throw error
  }
}
