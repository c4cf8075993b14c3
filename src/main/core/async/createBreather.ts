import { setImmediate as nextTurn } from 'node:timers/promises'

const LONGEST_TURN_MS = 15

/** For long loops of cryptography: awaiting the result now and then lets calls and clicks through. */
export function createBreather(): () => Promise<void> | undefined {
  let since = performance.now()
  return () =>
    performance.now() - since < LONGEST_TURN_MS ? undefined : nextTurn().then(() => void (since = performance.now()))
}
