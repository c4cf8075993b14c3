const IDLE_MS = 10_000

interface Waiting<Answer> {
  resolve: (answer: Answer) => void
  reject: (error: Error) => void
}

/**
 * A thread for a bundled script that answers each message with one of its own, in order. It starts with the first job, and
 * ends when there has been none for a while. The `moved` buffers of a job are handed over without a copy.
 */
export function createWorkerThread<Job extends object, Answer>(source: string, workerData: object) {
  let running: ReturnType<typeof start> | null = null
  let idle: NodeJS.Timeout | undefined

  function start() {
    // Not imported: few starts need it.
    const { Worker } = process.getBuiltinModule('node:worker_threads')
    const worker = new Worker(source, { eval: true, workerData })
    const waiting: Waiting<Answer>[] = []
    const end = (error: Error) => {
      if (running?.worker === worker) running = null
      for (const { reject } of waiting.splice(0)) reject(error)
    }
    worker.on('message', (answer: Answer) => {
      waiting.shift()?.resolve(answer)
      if (waiting.length > 0) return
      // At rest, it doesn't keep the process alive.
      worker.unref()
      idle = setTimeout(() => {
        // Until it has ended, it would still take a job, and never answer it.
        running = null
        void worker.terminate()
      }, IDLE_MS).unref()
    })
    worker.once('error', end)
    worker.once('exit', () => end(new Error('WORKER_ENDED')))
    return { worker, waiting }
  }

  /** Also rejects if the computer has no room for another thread. */
  return async function run(job: Job, moved: ArrayBuffer[]): Promise<Answer> {
    clearTimeout(idle)
    const { worker, waiting } = (running ??= start())
    worker.ref()
    worker.postMessage(job, moved)
    return new Promise<Answer>((resolve, reject) => waiting.push({ resolve, reject }))
  }
}
