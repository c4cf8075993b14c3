import type { ChildProcess } from 'node:child_process'

export type Operations = Record<string, (...values: never[]) => unknown>

/** The same operations, called in another process. */
export type Remote<T extends Operations> = {
  [K in keyof T]: (...values: Parameters<T[K]>) => Promise<Awaited<ReturnType<T[K]>>>
}

type Asked = { id: number; name: string; values: never[] }
type Answered = { id: number; value?: unknown; error?: string }

/** Runs in the child process, and executes the operations that the test sends. */
export function answerTest(operations: Operations, userData: string): void {
  process.on('message', ({ id, name, values }: Asked) => {
    const done = Promise.resolve().then(() => operations[name]?.(...values))
    done.then(
      (value) => process.connected && process.send?.({ id, value }),
      (error: unknown) => process.connected && process.send?.({ id, error: String(error) }),
    )
  })
  process.send?.({ userData })
}

export function remoteOf<T extends Operations>(child: ChildProcess): Remote<T> {
  const waiting = new Map<
    number,
    { resolve: (value: never) => void; reject: (error: Error) => void; end: () => void }
  >()
  let lastId = 0
  child.on('message', ({ id, value, error }: Answered) => {
    const asked = waiting.get(id)
    waiting.delete(id)
    if (error === undefined) asked?.resolve(value as never)
    else asked?.reject(new Error(error))
  })
  child.on('exit', () => {
    for (const { end } of waiting.values()) end()
    waiting.clear()
  })
  const operation = (name: string) => {
    return (...values: unknown[]) => {
      const id = (lastId += 1)
      const answer = new Promise((resolve, reject) => {
        function end() {
          // A test that has failed before it awaits the answer is tried again, and this must not fail the whole run.
          answer.catch(() => {})
          reject(new Error('The application has ended'))
        }
        waiting.set(id, { resolve, reject, end })
        // A process that is gone tells only this callback.
        child.send({ id, name, values }, (error) => error && reject(error))
      })
      return answer
    }
  }
  return new Proxy({} as Remote<T>, { get: (_, name) => (name === 'then' ? undefined : operation(String(name))) })
}
