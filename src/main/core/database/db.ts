import { join } from 'node:path'

import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'

import { createDatabase } from './databaseStore.ts'
import { createMetaStore } from './metaStore.ts'

export const {
  getDb,
  closePracticeWrites,
  openPracticeWrites,
  practiceWritesAreClosed,
  purgeLineData,
  compactDatabase,
  snapshotDeviceRows,
  recreateDatabase,
} = createDatabase({
  file: () => join(runtime().userData, 'kivo-line.db'),
  info: logger.info,
  warn: logger.warn,
  error: logger.error,
})

export const meta = createMetaStore(getDb)
