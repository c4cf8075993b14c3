import { readFile, rename } from 'node:fs/promises'

import type { LogEvent } from '#main/core/logEvent.ts'
import { writePrivateFile } from '#main/core/writePrivateFile.ts'
import { createInTurn } from '#shared/values/inTurn.ts'
import { isRecordObject } from '#shared/values/read.ts'

type Records = Record<string, unknown>

/**
 * A small JSON file of records by name. Changes are queued and replace the file atomically; a damaged file is kept as
 * ".bad". Rejects when the file exists but can't be read, so that nothing overwrites it.
 */
export function createRecordFile(file: () => string, logName: string, warn: LogEvent) {
  const inTurn = createInTurn()
  let damages = 0

  async function load(): Promise<Records> {
    const path = file()
    const text = await readFile(path, 'utf8').catch((error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT') return '{}'
      throw error
    })
    try {
      const records: unknown = JSON.parse(text)
      if (!isRecordObject(records)) throw new Error('not_records')
      return records
    } catch {
      damages += 1
      warn(`${logName}_damaged`, {})
      await rename(path, `${path}.bad`)
      return {}
    }
  }

  return {
    /** How often the file turned out to be damaged, since a reader then gets nothing. */
    damages: () => damages,
    read: async (name: string): Promise<unknown> => (await inTurn('file', load))[name],
    /** A failed write is logged, and the change is not kept in memory. */
    update: (name: string, change: (record: unknown) => unknown): Promise<void> =>
      inTurn('file', async () => {
        const records = await load()
        const before = JSON.stringify(records[name])
        const record = change(records[name])
        if (JSON.stringify(record) === before) return
        await writePrivateFile(file(), JSON.stringify({ ...records, [name]: record }, null, 2)).catch(
          (error: unknown) => warn(`${logName}_write_failed`, { error: String(error) }),
        )
      }),
  }
}

export type RecordFile = ReturnType<typeof createRecordFile>
