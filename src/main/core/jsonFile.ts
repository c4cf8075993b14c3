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
    write: (value: unknown) => writePrivateFile(path(), JSON.stringify(value)),
    remove: () => removePrivateFile(path()),
  }
}

export type JsonFile = ReturnType<typeof jsonFile>
