/** Work of which one run at a time is enough: whoever asks during a run gets that one. */
export function oneRun<Params extends unknown[], Result>(work: (...params: Params) => Promise<Result>) {
  let running: Promise<Result> | null = null
  return (...params: Params): Promise<Result> => {
    running ??= work(...params).finally(() => {
      running = null
    })
    return running
  }
}
