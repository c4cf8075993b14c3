/*
 * Connects the preferences core to one file in the user data folder, to the `computer-prefs` push
 * and to the logger. When that file is purged, the core is told to forget as well.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

import { createComputerPrefs } from './computerPrefsCore.ts'
import { logger } from './logger.ts'
import { push } from './push.ts'
import { runtime } from './runtime.ts'
import { COMPUTER_PREFS_FILE, onFilePurged } from './wipeClasses.ts'
import { writePrivateFile } from './writePrivateFile.ts'

/**
 * Built at each use, so `runtime()` isn't asked while this module loads.
 */
const file = () => join(runtime().userData, COMPUTER_PREFS_FILE)

export const computerPrefs = createComputerPrefs({
  // Throws when there is no file, which is left to the core to handle.
  read: () => readFileSync(file(), 'utf8'),
  write: (text) => writePrivateFile(file(), text),
  push: (prefs) => push.toAll('computer-prefs', prefs),
  info: logger.info,
  warn: logger.warn,
})

onFilePurged(COMPUTER_PREFS_FILE, computerPrefs.forget)
