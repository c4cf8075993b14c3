/** Single flight: callers during a run share that run's result. */
export function oneRun<Params extends unknown[], Result>(work: (...params: Params) => Promise<Result>) {
  let running: Promise<Result> | null = null
  return (...params: Params): Promise<Result> => {
    running ??= work(...params).finally(() => {
      running = null
    })
    return running
  }
}
