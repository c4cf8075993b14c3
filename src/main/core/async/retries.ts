import { keepTrying } from './keepTrying.ts'

/**
 * Returns a function that starts the work in the background, and repeats it until an attempt returns true that began
 * after the last start. A start ends the pause between two attempts, and a new session doesn't wait for the attempts of the
 * one before.
 */
export function createRetries(work: () => Promise<boolean>, epochGuard: () => () => boolean): () => void {
  let starts = 0
  let isRunning = () => false
  let goOn = () => {}
  return () => {
    starts += 1
    if (isRunning()) return goOn()
    const isCurrent = epochGuard()
    let isDone = false
    isRunning = () => !isDone && isCurrent()
    void keepTrying(
      async () => {
        const before = starts
        isDone = (await work()) && before === starts
        return isDone
      },
      isCurrent,
      (end) => (goOn = end),
    )
  }
}
