// Runs in a worker thread, bundled as one script. See `createJournalMover`.
import type Sqlite from 'better-sqlite3'

export interface MoveJournalJob {
  file: string
  /** One number, which is 0 again once the file is closed. */
  moving: Int32Array
}

const { parentPort, workerData } = process.getBuiltinModule('node:worker_threads')
// Native code can't be bundled; it is looked up from the address of the module that starts this thread.
const { from } = workerData as { from: string }
const Connection = process.getBuiltinModule('node:module').createRequire(from)('better-sqlite3') as typeof Sqlite

function moveJournal(file: string): void {
  const db = new Connection(file, { fileMustExist: true })
  try {
    db.pragma('wal_checkpoint(PASSIVE)')
  } finally {
    db.close()
  }
}

parentPort?.on('message', ({ file, moving }: MoveJournalJob) => {
  try {
    moveJournal(file)
  } catch {
    // The main process moves a journal that has grown too long.
  }
  Atomics.store(moving, 0, 0)
  Atomics.notify(moving, 0)
  parentPort.postMessage(null)
})
