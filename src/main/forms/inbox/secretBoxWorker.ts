// Runs in a worker thread, bundled as one script: opening 20 MB would hold up the main process for 50 ms.
import type Sodium from 'sodium-native'

export interface SecretBoxJob {
  box: Uint8Array
  /** Each is a key followed by a nonce. The first that fits opens the box. */
  secrets: Uint8Array[]
  /** Native code can't be bundled; it is looked up from this module's address. */
  from: string
}

const { parentPort, workerData } = process.getBuiltinModule('node:worker_threads')
const { box, secrets, from } = workerData as SecretBoxJob
const sodium = process.getBuiltinModule('node:module').createRequire(from)('sodium-native') as typeof Sodium

const sealed = Buffer.from(box.buffer, box.byteOffset, box.length)
const data = Buffer.alloc(box.length - sodium.crypto_secretbox_MACBYTES)
const opens = secrets.some((secret) => {
  const [key, nonce] = [Buffer.from(secret.subarray(0, 32)), Buffer.from(secret.subarray(32))]
  return sodium.crypto_secretbox_open_easy(data, sealed, nonce, key)
})
parentPort?.postMessage(opens ? data : null, [data.buffer])
