/*
 * Binds the database functions to this program's file path, journal thread, logger and trouble
 * flags, and builds the key-value store on the same `getDb`.
 */
import { join } from 'node:path'

import { computerTroubles } from '#main/core/computerTroubles.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'

import { createDatabase } from './databaseStore.ts'
import { createJournalMover } from './journalMover.ts'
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
  reopenDatabase,
  replaceDamagedDatabase,
  checkpointDatabase,
} = createDatabase({
  // A function, so `createDatabase` decides when `runtime()` is asked for the folder.
  file: () => join(runtime().userData, 'kivo-line.db'),
  createMover: createJournalMover,
  onReplaced: (isWhole) => computerTroubles.set(isWhole ? 'database_replaced' : 'texts_lost', true),
  onNewer: () => computerTroubles.set('database_newer', true),
  info: logger.info,
  warn: logger.warn,
  error: logger.error,
})

/**
 * Gets the function, not a handle: each read or write asks `getDb` anew.
 */
export const meta = createMetaStore(getDb)
