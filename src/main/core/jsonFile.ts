import { readFileSync } from 'node:fs'
import { join } from 'node:path'

import { quietly } from './async/quietly.ts'
import { runtime } from './runtime.ts'
import { removePrivateFile, writePrivateFile } from './writePrivateFile.ts'

/** A small JSON file in the user-data folder. A missing or damaged one reads as null. */
export function jsonFile(name: string) {
  const path = () => join(runtime().userData, name)
  return {
    read: () => quietly((): unknown => JSON.parse(readFileSync(path(), 'utf8'))),
    /** Like `read`, but throws when the file is there and can't be read, so that nobody writes over it. */
    readOrThrow: (): unknown => {
      const text = textOrMissing(path())
      return text === null ? null : quietly((): unknown => JSON.parse(text))
    },
    write: (value: unknown) => writePrivateFile(path(), JSON.stringify(value)),
    remove: () => removePrivateFile(path()),
  }
}

function textOrMissing(path: string): string | null {
  try {
    return readFileSync(path, 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null
    throw error
  }
}

export type JsonFile = ReturnType<typeof jsonFile>
