import type { Database } from 'better-sqlite3'

import { createWorkerThread } from '#main/core/async/workerThread.ts'

import { source } from './journalWorker.ts?script'
import type { MoveJournalJob } from './journalWorker.ts'

/** That many changed rows are some four megabytes. */
const WORTH_MOVING = 1_000
/** Eighty megabytes. The process only moves a journal itself if the thread can't. */
const TOO_MANY_PAGES = 20_000
const LONGEST_MOVE_MS = 10_000

const inThread = createWorkerThread<MoveJournalJob, null>(source, { from: import.meta.url })

/**
 * Moves a long journal into the database's file in a thread of its own: it waits for the disk, and a call or a text that
 * arrives shouldn't.
 */
export function createJournalMover(db: Database) {
  const moving = new Int32Array(new SharedArrayBuffer(4))
  const changes = db.prepare<[], number>('SELECT total_changes()').pluck()
  let moved = 0
  db.pragma(`wal_autocheckpoint = ${TOO_MANY_PAGES}`)

  return {
    moveIfLong(): void {
      const changed = changes.get() ?? 0
      if (changed - moved < WORTH_MOVING || Atomics.load(moving, 0)) return
      moved = changed
      Atomics.store(moving, 0, 1)
      inThread({ file: db.name, moving }, []).catch(() => Atomics.store(moving, 0, 0))
    },

    /**
     * Before the file is emptied, closed or deleted. Otherwise the thread would find no other connection to it, and delete
     * the journal of its successor.
     */
    finish(): void {
      Atomics.wait(moving, 0, 1, LONGEST_MOVE_MS)
    },
  }
}

export type JournalMover = ReturnType<typeof createJournalMover>
