/*
 * Lends an async callback a fresh temporary folder and deletes it with its contents afterwards,
 * even when the callback rejects.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

export async function withFolder<T>(work: (folder: string) => Promise<T>): Promise<T> {
  const folder = mkdtempSync(join(tmpdir(), 'kivo-bench-'))
  try {
    // Without the await, the finally block would delete the folder while the work was still using
    // it.
    return await work(folder)
  } finally {
    rmSync(folder, { recursive: true })
  }
}
