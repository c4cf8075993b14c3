/*
 * Binds the single shared preference store to its file, to all screens and to the log, and drops
 * the held copy when that file is purged.
 */
import { jsonFile } from '#main/core/jsonFile.ts'
import { logger } from '#main/core/logger.ts'
import { push } from '#main/core/push.ts'
import { COMPUTER_PREFS_FILE, onFilePurged } from '#main/core/wipeClasses.ts'

import { createComputerPrefs } from './computerPrefsCore.ts'

export const computerPrefs = createComputerPrefs({
  file: jsonFile(COMPUTER_PREFS_FILE),
  push: (prefs) => push.toAll('computer-prefs', prefs),
  info: logger.info,
  warn: logger.warn,
})

onFilePurged(COMPUTER_PREFS_FILE, computerPrefs.forget)
