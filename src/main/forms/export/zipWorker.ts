// Runs in a worker thread, bundled as one script: compressing and encrypting 20 MB takes more than a second.
import { Uint8ArrayReader, Uint8ArrayWriter, ZipWriter } from '@zip.js/zip.js'

export interface ZipJob {
  entries: { name: string; data: Uint8Array }[]
  password: string
}

async function write({ entries, password }: ZipJob): Promise<Uint8Array> {
  const zip = new ZipWriter(new Uint8ArrayWriter(), {
    password,
    // AES-256
    encryptionStrength: 3,
    level: 9,
    zip64: false,
    dataDescriptor: false,
    extendedTimestamp: false,
    version: 51,
    // Unix, and a regular file that only its owner may read and write.
    versionMadeBy: 0x033f,
    externalFileAttributes: 0x81800000,
    useWebWorkers: false,
  })
  for (const { name, data } of entries) await zip.add(name, new Uint8ArrayReader(data))
  return zip.close()
}

const { parentPort, workerData } = process.getBuiltinModule('node:worker_threads')

// A rejection ends the thread with its "error" event.
void write(workerData as ZipJob).then((zip) => parentPort?.postMessage(zip, [zip.buffer as ArrayBuffer]))
