// Runs in a worker thread, bundled as one script. See `openAllSealed`.
import type Sodium from 'sodium-native'

import { fromB64 } from './base64.ts'

export interface OpenSealedJob {
  sealed: string[]
  /** One number for each, which is 1 once somebody opens it. */
  taken: Int32Array
  publicKey: Uint8Array
  privateKey: Uint8Array
}

const { parentPort, workerData } = process.getBuiltinModule('node:worker_threads')
// Native code can't be bundled; it is looked up from the address of the module that starts this thread.
const { from } = workerData as { from: string }
const sodium = process.getBuiltinModule('node:module').createRequire(from)('sodium-native') as typeof Sodium

const bufferOf = ({ buffer, byteOffset, length }: Uint8Array) => Buffer.from(buffer, byteOffset, length)

parentPort?.on('message', ({ sealed, taken, ...pair }: OpenSealedJob) => {
  const [publicKey, privateKey] = [bufferOf(pair.publicKey), bufferOf(pair.privateKey)]

  /** Null if the key doesn't fit, or the message is damaged. */
  function open(text: string): string | null {
    try {
      const message = fromB64(text)
      const plaintext = Buffer.alloc(message.length - sodium.crypto_box_SEALBYTES)
      return sodium.crypto_box_seal_open(plaintext, message, publicKey, privateKey) ? plaintext.toString() : null
    } catch {
      return null
    }
  }

  const opened = sealed.map((): string | null => null)
  for (let index = sealed.length - 1; index >= 0; index--)
    if (Atomics.exchange(taken, index, 1) === 0) opened[index] = open(sealed[index] ?? '')
  sodium.sodium_memzero(privateKey)
  parentPort.postMessage(opened)
})
