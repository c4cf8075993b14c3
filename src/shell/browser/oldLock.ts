import { readlinkSync, rmSync } from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'

/**
 * After a power cut, the browser's folder stays locked in the name of its computer. If that has a new name by now, the
 * browser takes the folder for another computer's and doesn't start. Only who holds these data may call this.
 */
export function removeOldLock(profile: string): void {
  const lock = join(profile, 'SingletonLock')
  try {
    const owner = readlinkSync(lock)
    if (owner.slice(0, owner.lastIndexOf('-')) !== hostname()) rmSync(lock)
  } catch {
    // Nothing is locked.
  }
}
