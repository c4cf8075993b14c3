/*
 * Removes the files registered for the given wipe classes one after another, running each file's
 * hooks right after its removal. A step that throws is logged and the next one still runs, so a
 * caller learns of failures from the log, not from the returned number.
 */
import { join } from 'node:path'

import type { LogEvent } from './logEvent.ts'
import type { WipeClass } from './purgeRegistry.ts'
import { filesOf } from './wipeClasses.ts'
import { removePrivateFile } from './writePrivateFile.ts'

export interface PurgeFilesOptions {
  classes: WipeClass[]
  folders: { userData: string; temp: string }
  warn: LogEvent
}

/** Gives the number of registered files of the classes, whether they existed or not. */
export async function purgeFiles({ classes, folders, warn }: PurgeFilesOptions): Promise<number> {
  const files = filesOf(classes)
  for (const { name, base, hooks } of files) {
    const attempt = async (event: string, step: () => void | Promise<void>) => {
      try {
        await step()
      } catch (error) {
        warn(event, { file: name, error: String(error).slice(0, 120) })
      }
    }
    await attempt('purge_file_failed', () => removePrivateFile(join(folders[base], name)))
    // Reached even when the removal failed.
    for (const hook of hooks) await attempt('purge_file_hook_failed', hook)
  }
  return files.length
}
