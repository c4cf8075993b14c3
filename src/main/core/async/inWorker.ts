import { Worker } from 'node:worker_threads'

/**
 * Runs a bundled script in a thread of its own, and gives its one message. The `moved` bytes of the job are handed over
 * without a copy, and can't be used afterwards.
 */
export async function inWorker<Result>(source: string, job: object, moved: Uint8Array[]): Promise<Result> {
  // Small buffers are slices of a pool, which must stay here.
  const transferList = moved
    .filter((bytes) => bytes.byteLength === bytes.buffer.byteLength)
    .map(({ buffer }) => buffer as ArrayBuffer)
  const worker = new Worker(source, { eval: true, workerData: job, transferList })
  try {
    return await new Promise<Result>((resolve, reject) => {
      worker.once('message', resolve).once('error', reject)
      worker.once('exit', () => reject(new Error('WORKER_ENDED')))
    })
  } finally {
    void worker.terminate()
  }
}
