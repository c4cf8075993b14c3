import { readlinkSync, rmSync } from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'

/**
 * After a power cut, the profile stays locked under the host name. If that name has changed, the browser assumes
 * another computer is using it and refuses to start. Call this only while holding the instance lock.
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
