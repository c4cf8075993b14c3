/*
 * Keeps on disk what device signing must remember between runs: the pins of each practice and one
 * signing root prepared under a new password. Callers see pins as a map, while the record file
 * holds a plain object. Both readers check the stored values before passing them on.
 */
import { readFile } from 'node:fs/promises'

import { removePrivateFile, writePrivateFile } from '#main/core/writePrivateFile.ts'
import type { RecordFile } from '#main/keys/recordFile.ts'
import { recordOf, textOrNull } from '#shared/values/read.ts'

import type { Pins } from './deviceTrust.ts'
import type { DeviceSigningDeps } from './signingContext.ts'
import type { PendingRewrap } from './signingContext.ts'

/**
 * An entry without usable text as its key is dropped, so it counts as not pinned.
 */
const pinsOf = (record: unknown): Pins =>
  new Map(Object.entries(recordOf(record)).flatMap(([sub, key]) => (textOrNull(key) ? [[sub, String(key)]] : [])))

/** The signing roots that this computer has pinned, by practice and person. */
export function createRootPins(file: RecordFile): DeviceSigningDeps['pins'] {
  return {
    read: async (practiceId) => pinsOf(await file.read(practiceId)),
    update: async (practiceId, change) => {
      // The change may return more than pins, such as a whole root evaluation, but only the pins
      // go into the file. The array carries the full result out of the callback.
      const results: ReturnType<typeof change>[] = []
      await file.update(practiceId, (record) => {
        const result = change(pinsOf(record))
        results.push(result)
        return Object.fromEntries(result.pins)
      })
      const [result] = results
      if (!result) throw new Error('pins_not_changed')
      return result
    },
  }
}

/** It outlives sign-out and erasing: without it a new password may leave the person without their signing root. */
export function createPendingRewrap(file: () => string): DeviceSigningDeps['pendingRewrap'] {
  return {
    read: async () => {
      const record = recordOf(JSON.parse(await readFile(file(), 'utf8')))
      const { nonce, ciphertext } = recordOf(record.wrapped_private)
      // One missing part makes the whole record null, since a root can't be unwrapped from half of
      // it.
      const sound = [record.sub, record.public_key_b64, nonce, ciphertext].every(textOrNull)
      return sound ? (record as unknown as PendingRewrap) : null
    },
    write: (record) => (record ? writePrivateFile(file(), JSON.stringify(record)) : removePrivateFile(file())),
  }
}
