/*
 * Creates the store over kivo-line.db and the meta store that reads through it.
 */
import { join } from 'node:path'

import { createDatabase } from './databaseStore.ts'
import { logger } from './logger.ts'
import { createMetaStore } from './metaStore.ts'
import { runtime } from './runtime.ts'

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

/**
 * Takes getDb, not a connection, since a reopened database has another one.
 */
export const meta = createMetaStore(getDb)
