import { lstatSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'

import { quietly } from '#main/core/async/quietly.ts'

/**
 * A temporary folder that only this account can enter. Where the system's is shared, another account could have made
 * our folder first, to read what is put there or to link it elsewhere; then one in the user-data folder is used.
 */
export function privateTempFolder(systemTemp: string, userData: string, uid = process.getuid?.()): string {
  // Windows has no uid, and gives each account a temporary folder of its own.
  if (uid === undefined) return systemTemp
  const isPrivate = (folder: string) => {
    const found = lstatSync(folder, { throwIfNoEntry: false })
    return found?.isDirectory() && found.uid === uid && (found.mode & 0o077) === 0
  }
  if (isPrivate(systemTemp)) return systemTemp

  const own = join(systemTemp, `kivo-${uid}`)
  quietly(() => mkdirSync(own, { mode: 0o700 }))
  if (isPrivate(own)) return own

  const fallback = join(userData, 'temp')
  quietly(() => mkdirSync(fallback, { mode: 0o700 }))
  return fallback
}
