import { createWorkerThread } from '#main/core/async/workerThread.ts'
import type { SealedPayload } from '#shared/account/keyApi.ts'

import type { BoxKeyPair } from './lineSealedBox.ts'
import { source } from './openSealedWorker.ts?script'
import type { OpenSealedJob } from './openSealedWorker.ts'
import { copyOf, readJson } from './secretBytes.ts'

const THREADS = 2
/** Fewer are open sooner than a thread hears of them. */
const WORTH_A_THREAD = 10

const threads = Array.from({ length: THREADS }, () =>
  createWorkerThread<OpenSealedJob, (string | null)[]>(source, { from: import.meta.url }),
)

/**
 * For many payloads, most of them sealed to the same key. Gives what reads each of them. Other threads begin with the last
 * one while the caller reads the first, and whoever gets to a payload first opens it. `openAlone` does so for the caller,
 * also where this key doesn't fit.
 */
export function openAllSealed<Item extends SealedPayload>(
  items: Item[],
  pair: BoxKeyPair | undefined,
  openAlone: (item: Item) => unknown,
): (item: Item) => Promise<unknown> {
  const shared = new Map<Item, () => Promise<string | null | undefined>>()
  if (pair && items.length >= WORTH_A_THREAD)
    for (const [thread, open] of threads.entries()) {
      const share = items.filter((_, index) => index % THREADS === thread)
      const sealed = share.map(({ ciphertext_b64 }) => ciphertext_b64)
      const taken = new Int32Array(new SharedArrayBuffer(4 * share.length))
      const privateKey = copyOf(pair.privateKey)
      const job = { sealed, taken, publicKey: pair.publicKey, privateKey }
      const opened = open(job, [privateKey.buffer]).catch(() => [])
      for (const [index, item] of share.entries())
        shared.set(item, async () => (Atomics.exchange(taken, index, 1) === 0 ? null : (await opened)[index]))
    }
  return async (item) => {
    const plaintext = await shared.get(item)?.()
    return plaintext ? readJson(plaintext) : openAlone(item)
  }
}
