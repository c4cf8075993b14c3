/** Wakes whoever waits for the call client's state to change. */
export function createWatch() {
  const waiting = new Set<() => void>()
  return {
    changed() {
      for (const check of waiting) check()
    },
    /** Resolves true as soon as the condition holds, or with its value when the time is up. */
    until: (holds: () => unknown, ms: number) =>
      new Promise<boolean>((resolve) => {
        const finish = () => {
          clearTimeout(timer)
          waiting.delete(check)
          resolve(Boolean(holds()))
        }
        const check = () => void (holds() && finish())
        const timer = setTimeout(finish, ms)
        waiting.add(check)
        check()
      }),
  }
}

export type Watch = ReturnType<typeof createWatch>

/** At most one pending run: `start` can bring it forward, but never postpones it. */
export function createTimer(run: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let dueAt = Infinity
  const cancel = () => {
    clearTimeout(timer)
    dueAt = Infinity
  }
  const fire = () => {
    cancel()
    run()
  }
  return {
    cancel,
    isPending: () => dueAt < Infinity,
    start: (ms: number) => {
      if (dueAt <= performance.now() + ms) return
      cancel()
      dueAt = performance.now() + ms
      timer = setTimeout(fire, ms)
    },
  }
}

export type Timer = ReturnType<typeof createTimer>

/** Runs tasks one after the other; a failed one doesn't stop the next. */
export function createQueue() {
  let last: Promise<unknown> = Promise.resolve()
  return function serially<Result>(task: () => Promise<Result>): Promise<Result> {
    const result = last.then(task)
    last = result.catch(() => {})
    return result
  }
}
