import type { computerTroubles } from '#main/core/computerTroubles.ts'
import type { ComputerTrouble } from '#shared/account/computerTrouble.ts'

const DISK_FULL = /database or disk is full|ENOSPC|EDQUOT/
/** SQLite also says this when a full disk keeps its journal from growing. */
const DISK_MAYBE_FULL = /disk I\/O error|unable to open database file/
const DATABASE_READONLY = /attempt to write a readonly database/
const DATABASE_DAMAGED = /database disk image is malformed|file is not a database|malformed database schema/

/** What arrives meanwhile is fetched once the fault is over. */
const KEEPS_FROM_STORING: ReadonlySet<ComputerTrouble> = new Set(['disk_full', 'database_readonly', 'keychain_locked'])

const RECHECK_MS = 10_000
const CLOCK_TOLERANCE_MS = 5 * 60_000

export interface ComputerHealthDeps {
  troubles: typeof computerTroubles
  /** Each tells whether an attempt worked. */
  diskHasRoom: () => Promise<boolean>
  keychainAnswers: () => Promise<boolean>
  databaseIsWritable: () => boolean
  clockOffsetMs: () => number
  /** Reads what could not be stored meanwhile. */
  catchUp: () => void
}

/** Sorts failures into the faults of this computer, and notices when one is over. */
export function createComputerHealth({
  troubles,
  diskHasRoom,
  keychainAnswers,
  databaseIsWritable,
  clockOffsetMs,
  catchUp,
}: ComputerHealthDeps) {
  function noteFailure(error: string): void {
    if (DISK_FULL.test(error)) troubles.set('disk_full', true)
    else if (DATABASE_READONLY.test(error)) troubles.set('database_readonly', true)
    else if (DATABASE_DAMAGED.test(error)) troubles.set('database_damaged', true)
    else if (DISK_MAYBE_FULL.test(error) && !troubles.has('disk_full'))
      void diskHasRoom().then((hasRoom) => hasRoom || troubles.set('disk_full', true))
  }

  const checkClock = () => troubles.set('clock_wrong', Math.abs(clockOffsetMs()) > CLOCK_TOLERANCE_MS)

  async function recheckDisk(): Promise<void> {
    if (troubles.has('disk_full') && (await diskHasRoom())) troubles.set('disk_full', false)
  }

  /** On request only: asking a locked keychain can open the system's password prompt. */
  async function recheck(): Promise<void> {
    await recheckDisk()
    if (troubles.has('database_readonly')) troubles.set('database_readonly', !databaseIsWritable())
    if (troubles.has('keychain_locked')) troubles.set('keychain_locked', !(await keychainAnswers()))
  }

  /** Returns a function that stops watching. */
  function start(): () => void {
    const timer = setInterval(() => void recheckDisk(), RECHECK_MS).unref()
    const stopListening = troubles.onChange((trouble, isPresent) => {
      if (!isPresent && KEEPS_FROM_STORING.has(trouble)) catchUp()
    })
    return () => {
      clearInterval(timer)
      stopListening()
    }
  }

  return { noteFailure, checkClock, recheck, start }
}
