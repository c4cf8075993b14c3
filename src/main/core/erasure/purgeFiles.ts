import { join } from 'node:path'

import { attempt } from '#main/core/async/attempt.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import { filesOf } from '#main/core/wipeClasses.ts'
import { removePrivateFile } from '#main/core/writePrivateFile.ts'

import type { WipeClass } from './purgeRegistry.ts'

export interface PurgeFilesOptions {
  classes: WipeClass[]
  folders: { userData: string; temp: string }
  warn: LogEvent
}

/** Returns the number of registered files of the classes, whether they existed or not. */
export async function purgeFiles({ classes, folders, warn }: PurgeFilesOptions): Promise<number> {
  const files = filesOf(classes)
  for (const { name, base, hooks } of files) {
    await attempt(() => removePrivateFile(join(folders[base], name)), warnOf(warn, 'purge_file_failed', { file: name }))
    for (const hook of hooks) await attempt(hook, warnOf(warn, 'purge_file_hook_failed', { file: name }))
  }
  return files.length
}
