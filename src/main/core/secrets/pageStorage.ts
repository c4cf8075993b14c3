import { readFile } from 'node:fs/promises'
import { join } from 'node:path'

import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { PAGE_STORAGE_FILE, onFilePurged } from '#main/core/wipeClasses.ts'
import { removePrivateFile, writePrivateFile } from '#main/core/writePrivateFile.ts'
import { recordOf } from '#shared/values/read.ts'

const PREFIX = 'kivo.'

/** Choices about this computer's screen. They say nothing of a client, so a practice switch keeps them. */
const KEPT_ON_SWITCH = ['kivo.appearance', 'kivo.sidebarCollapsed']

let kept: Record<string, string> = {}
let writing = Promise.resolve()
let isPaused: (() => boolean) | null = null

const file = () => join(runtime().userData, PAGE_STORAGE_FILE)

async function write(): Promise<void> {
  const { stringEncryption } = runtime()
  if (!isPaused?.()) isPaused = null
  if (isPaused || Object.keys(kept).length === 0) return removePrivateFile(file())
  // What can't be sealed stays in memory.
  if (await stringEncryption.available())
    await writePrivateFile(file(), await stringEncryption.encrypt(JSON.stringify(kept)))
}

/** The browser keeps a page's local storage in memory. The few keys that outlive it are sealed on this computer. */
export const pageStorage = {
  load: async (): Promise<void> => {
    try {
      const { text } = await runtime().stringEncryption.decrypt(await readFile(file()))
      const stored = Object.entries(recordOf(JSON.parse(text)))
      kept = Object.fromEntries(stored.filter((entry): entry is [string, string] => typeof entry[1] === 'string'))
    } catch {
      kept = {}
    }
  },
  /** For an erase: the page may still store something, which would bring back the file and its key. */
  pauseWhile: (condition: () => boolean): Promise<void> => {
    isPaused = condition
    return writing
  },
  read: () => kept,
  write: (key: string, value: string | null): void => {
    if (!key.startsWith(PREFIX)) return
    const { [key]: _before, ...others } = kept
    kept = value === null ? others : { ...others, [key]: value }
    void writeNext()
  },
}

function writeNext(): Promise<void> {
  writing = writing
    .then(write)
    .catch((error: unknown) => logger.warn('page_storage_not_written', { error: String(error) }))
  return writing
}

// Sign-out and wipes also clear the page's storage, which removes the rest. Writing again covers a write under way.
onFilePurged(PAGE_STORAGE_FILE, () => {
  kept = Object.fromEntries(Object.entries(kept).filter(([key]) => KEPT_ON_SWITCH.includes(key)))
  return writeNext()
})
