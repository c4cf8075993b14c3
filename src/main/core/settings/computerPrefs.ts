import { readFileSync } from 'node:fs'
import { join } from 'node:path'

import { logger } from '#main/core/logger.ts'
import { push } from '#main/core/push.ts'
import { runtime } from '#main/core/runtime.ts'
import { COMPUTER_PREFS_FILE, onFilePurged } from '#main/core/wipeClasses.ts'
import { writePrivateFile } from '#main/core/writePrivateFile.ts'

import { createComputerPrefs } from './computerPrefsCore.ts'

const file = () => join(runtime().userData, COMPUTER_PREFS_FILE)

export const computerPrefs = createComputerPrefs({
  read: () => readFileSync(file(), 'utf8'),
  write: (text) => writePrivateFile(file(), text),
  push: (prefs) => push.toAll('computer-prefs', prefs),
  info: logger.info,
  warn: logger.warn,
})

onFilePurged(COMPUTER_PREFS_FILE, computerPrefs.forget)
